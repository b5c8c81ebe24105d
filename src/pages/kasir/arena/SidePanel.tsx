import { X } from 'lucide-react';
import { useState, type ReactNode } from 'react';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { ResultLine } from '@/components/ui/ResultLine';
import { formatPlayDuration } from '@/lib/arena/play-time';
import { formatArenaRupiah } from '@/lib/arena/rate-texts';
import type { ArenaAnswer, ArenaMap, ArenaQueueEntry, ArenaUnit, QrStartEntry } from '@/lib/arena/records';
import { nounInSentence } from '@/lib/arena/unit-names';
import { unitForGuest } from '@/lib/arena/unit-state';
import { formatWibClock } from '@/lib/time';
import { currentUserId } from '@/stores/auth.store';
import type { Hall } from './hall-clock';
import { SectionHead } from './SectionHead';
import { Ticking } from './Ticking';
import { useArenaCommand } from './use-arena-command';

const MINUTE_MS = 60_000;

/** Who waits for a table, who has chosen one by phone, and what the day has brought so far. */
export function SidePanel({
  answer: { peta: map, qr },
  free,
  hall,
  onStart,
  onBill,
}: {
  answer: ArenaAnswer;
  free: readonly ArenaUnit[];
  hall: Hall;
  onStart: (unit: ArenaUnit, guest: ArenaQueueEntry) => void;
  onBill: (orderId: string) => void;
}) {
  const noun = nounInSentence(map.sebutan_unit) || 'meja';
  const remove = useArenaCommand(async (id: string) => {
    const { removeArenaQueueEntry } = await import('@/arena/games');
    await removeArenaQueueEntry(id);
  });
  const choices = qr.filter(
    ({ status, menahan_unit }) => menahan_unit || status === 'siap' || status === 'bentrok',
  );
  return (
    <div className="flex flex-col gap-3 *:not-first:border-t *:not-first:border-garis *:not-first:pt-3">
      <Section title="ANTREAN TAMU" aside={`${map.antrean.length} menunggu`}>
        {map.antrean.length === 0 && <p className="text-label text-tinta-2">Tidak ada tamu yang menunggu.</p>}
        {map.antrean.map((guest, place) => {
          const target = unitForGuest(guest, free);
          const leave = (
            <IconButton
              label={`Hapus ${guest.nama} dari antrean`}
              icon={<X />}
              disabled={remove.busy}
              onClick={() => remove.save(guest.id)}
            />
          );
          return (
            <div key={guest.id} className="flex flex-col gap-1">
              <div className="flex items-center gap-2">
                <Entry
                  title={`${place + 1} · ${guest.nama}`}
                  aside={<Ticking hall={hall} textAt={({ now }) => waited(guest, now)} />}
                  detail={`${guest.jumlah_orang} orang · ${wish(guest, map, noun)}`}
                />
                {!target && leave}
              </div>
              {target && (
                <div className="flex gap-2">
                  <Button
                    kind="lanjut"
                    size="sedang"
                    className="min-w-0 flex-1"
                    onClick={() => onStart(target, guest)}
                  >
                    Arahkan ke {target.unit.nama}
                  </Button>
                  {leave}
                </div>
              )}
            </div>
          );
        })}
        <ResultLine error={remove.error} />
      </Section>
      {choices.length > 0 && <PhoneStarts entries={choices} free={free} onBill={onBill} />}
      {map.hari && (
        <Section title="HARI INI">
          <dl className="flex flex-col gap-1">
            <LabelValueRow
              label={`Pendapatan ${noun}`}
              value={<Amount size="baris" value={map.hari.pendapatan_sewa} />}
            />
            <LabelValueRow
              label="Pendapatan cafe"
              value={<Amount size="baris" value={map.hari.pendapatan_lain} />}
            />
            <LabelValueRow label="Jam terpakai" value={formatPlayDuration(map.hari.menit_terpakai, true)} />
          </dl>
        </Section>
      )}
    </div>
  );
}

function PhoneStarts({
  entries,
  free,
  onBill,
}: {
  entries: readonly QrStartEntry[];
  free: readonly ArenaUnit[];
  onBill: (orderId: string) => void;
}) {
  const [movingId, setMovingId] = useState<string | null>(null);
  const mark = useArenaCommand(
    async ({ entry, unitId }: { entry: QrStartEntry; unitId?: string }) => {
      const { markQrStartOccupied } = await import('@/arena/games');
      await markQrStartOccupied(entry, currentUserId(), unitId);
    },
    { onDone: () => setMovingId(null) },
  );
  return (
    <Section title="QR MAIN MASUK">
      {entries.map((entry) => (
        <div key={entry.id} className="flex flex-col gap-1">
          <Entry title={entry.unit_nama} aside={paidBy(entry)} detail={chosen(entry)} />
          {entry.menahan_unit ? (
            <Button kind="lanjut" size="sedang" onClick={() => entry.order_id && onBill(entry.order_id)}>
              Terima Bayar Nota {entry.nota_nomor}
            </Button>
          ) : (
            <div className="flex gap-2">
              {entry.status === 'siap' && (
                <Button
                  kind="lanjut"
                  size="sedang"
                  className="min-w-0 flex-1 px-2!"
                  disabled={mark.busy}
                  onClick={() => mark.save({ entry })}
                >
                  Tandai {entry.unit_nama} Terisi
                </Button>
              )}
              <Button
                kind={entry.status === 'siap' ? 'polos' : 'lanjut'}
                size="sedang"
                className={entry.status === 'siap' ? 'px-3!' : 'flex-1'}
                aria-expanded={movingId === entry.id}
                disabled={free.length === 0}
                onClick={() => setMovingId(movingId === entry.id ? null : entry.id)}
              >
                Pindah
              </Button>
            </div>
          )}
          {movingId === entry.id && (
            <div className="grid grid-cols-2 gap-2 pt-1">
              {free.map(({ unit }) => (
                <Button
                  key={unit.id}
                  size="sedang"
                  className="px-2!"
                  disabled={mark.busy}
                  onClick={() => mark.save({ entry, unitId: unit.id })}
                >
                  {unit.nama}
                </Button>
              ))}
            </div>
          )}
        </div>
      ))}
      <ResultLine error={mark.error} />
      <p className="text-kecil text-tinta-2">Catat lunas dan batal pembayaran QR dilakukan di dashboard.</p>
    </Section>
  );
}

function Section({ title, aside, children }: { title: string; aside?: ReactNode; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-2">
      <SectionHead aside={aside}>{title}</SectionHead>
      {children}
    </section>
  );
}

function Entry({ title, aside, detail }: { title: string; aside: ReactNode; detail: string }) {
  return (
    <div className="min-w-0 flex-1 text-label">
      <p className="flex justify-between gap-2">
        <b className="min-w-0 font-tebal wrap-anywhere">{title}</b>
        <span className="shrink-0">{aside}</span>
      </p>
      <p className="text-kecil text-tinta-2">{detail}</p>
    </div>
  );
}

function waited({ dibuat_pada }: ArenaQueueEntry, now: number): string {
  return formatPlayDuration(Math.max(0, Math.floor((now - Date.parse(dibuat_pada)) / MINUTE_MS)));
}

function wish({ unit_id: wanted }: ArenaQueueEntry, { unit: units }: ArenaMap, noun: string): string {
  const found = wanted && units.find(({ unit }) => unit.id === wanted);
  return found ? `tunggu ${found.unit.nama}` : `${noun} mana saja`;
}

function paidBy({ menahan_unit, metode, lunas_pada }: QrStartEntry): string {
  if (menahan_unit) return 'Bayar di kasir';
  const way = metode === 'kasir' ? 'di kasir' : metode === 'saldo' ? 'saldo' : 'QRIS';
  return `Lunas ${way}${lunas_pada ? ` ${formatWibClock(lunas_pada)}` : ''}`;
}

function chosen({
  pilihan_nama,
  total,
  status,
  menahan_unit,
  nota_nomor,
  dibuat_pada,
}: QrStartEntry): string {
  const choice = `${pilihan_nama} · ${formatArenaRupiah(total)}`;
  if (menahan_unit) {
    return `${choice} · nota ${nota_nomor}, dipesan ${formatWibClock(dibuat_pada)}. Terima pembayarannya, lalu tandai terisi.`;
  }
  return status === 'bentrok' ? `${choice} · unitnya sudah dipakai, pindahkan tamu` : choice;
}
