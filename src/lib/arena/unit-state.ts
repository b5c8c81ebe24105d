import type { OpenBillCard } from '@/lib/order/open-bill';
import type { ArenaAnswer, ArenaQueueEntry, ArenaUnit, QrStartEntry } from './records';

export type UnitState = 'turnamen' | 'paket' | 'main' | 'tunggu' | 'selesai' | 'kosong';

/** What a unit shows. The first that fits counts. */
export function arenaUnitState(unit: ArenaUnit, ready: ReadonlySet<string>): UnitState {
  if (unit.laga) return 'turnamen';
  if (unit.sesi) return unit.sesi.cara === 'paket' ? 'paket' : 'main';
  if (ready.has(unit.unit.id)) return 'tunggu';
  return unit.menunggu_bayar ? 'selesai' : 'kosong';
}

/** A guest has chosen a game by phone, and may begin or will pay at the counter. */
export function isReadyStart({ jenis, status, menahan_unit }: QrStartEntry): boolean {
  return jenis === 'mulai' && (status === 'siap' || menahan_unit === true);
}

export function readyUnits(entries: readonly QrStartEntry[]): Set<string> {
  return new Set(entries.filter(isReadyStart).map(({ unit_id }) => unit_id));
}

/** Kept for whoever will pay at the counter. */
export function heldUnits(entries: readonly QrStartEntry[]): Set<string> {
  return new Set(entries.filter(({ menahan_unit }) => menahan_unit).map(({ unit_id }) => unit_id));
}

export function freeUnits({ peta, qr }: ArenaAnswer): ArenaUnit[] {
  const ready = readyUnits(qr);
  return peta.unit.filter((unit) => arenaUnitState(unit, ready) === 'kosong');
}

/** Whether somebody is about to pay or to begin elsewhere. */
export function needsFastArenaPoll(answer: ArenaAnswer | undefined): boolean {
  if (!answer) return false;
  return answer.qr.some(isReadyStart) || answer.peta.unit.some((unit) => !unit.sesi && unit.menunggu_bayar);
}

/** Where a waiting guest can go: to the unit they asked for, or to the first that is free. */
export function unitForGuest(
  { unit_id: wanted }: ArenaQueueEntry,
  free: readonly ArenaUnit[],
): ArenaUnit | undefined {
  return wanted ? free.find(({ unit }) => unit.id === wanted) : free[0];
}

/** Bills of games that no unit shows any more: somebody else plays there, or is about to. */
export function leftArenaBills(cards: readonly OpenBillCard[], { peta, qr }: ArenaAnswer): OpenBillCard[] {
  const ready = readyUnits(qr);
  const sessions = new Set(peta.unit.map(({ sesi }) => sesi?.id));
  const awaited = new Set(
    peta.unit.flatMap((unit) =>
      arenaUnitState(unit, ready) === 'selesai' ? [unit.menunggu_bayar!.order_id] : [],
    ),
  );
  return cards.filter(
    ({ arenaSesiId, orderIds }) =>
      arenaSesiId && !sessions.has(arenaSesiId) && !orderIds.some((id) => awaited.has(id)),
  );
}

/** The page that a unit's code opens. With the session's code, what the guests order there joins its bill. */
export function unitQrUrl(
  origin: string | null,
  { kode_qr, kode_akses, sesi }: ArenaUnit,
  mayOrder = true,
): string | null {
  const base = origin?.trim().replace(/\/+$/, '');
  if (!base || !kode_qr) return null;
  const page = `${base}/main/${kode_qr}`;
  return sesi && kode_akses && mayOrder ? `${page}/pesan#akses=${kode_akses}` : page;
}
