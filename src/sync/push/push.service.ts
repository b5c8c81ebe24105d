import { getFirst, query, runBatch, tellTogether } from '@/db/background';
import { readDataEpoch, readPreviousDataEpoch } from '@/db/data-epoch';
import { BATAS_TOLAK } from '@/db/refused-rows';
import { messageOf } from '@/lib/message-of';
import { recordOf, textOf } from '@/lib/parse-object';
import { masihDiJalan } from '@/lib/web/ambil-berbatas';
import { askServer, serverRefusalText } from '@/services/central/ask-server';
import { getTokenPerangkat } from '@/services/central/server-connection';
import { isRegistered } from '@/sync/ground/registration';
import { leavingBillStatements } from '@/sync/bills/unanswered-bills';
import { leavingRowStatements } from '@/sync/rows/told-rows';
import { logDirection } from '@/sync/ground/sync-log';
import { pushIdempotencyKey } from './batch-key';
import { pendingMoneyHeaders } from '@/sync/ground/pending-money';
import { firstSentAt } from './proposals';
import { GalatServerGagal, PatientSender } from './patient-sender';
import { PushPlace } from './push-place';
import { collectPushRecords, readKnownRecord } from './records';
import { noteCountedRefusals, paceRefusals } from './refusals';
import { applyPushResults, type PushAnswer, type PushResultItem } from './results';
import { batchPushRecords, tablesOf, type PushRecord } from './units';

export const PESAN_BELUM_TERDAFTAR =
  'Perangkat ini belum didaftarkan ke server. Buka Pengaturan → Koneksi Sync → Daftarkan Perangkat sebelum menyalakan sinkronisasi.';
const PESAN_MASIH_DI_JALAN =
  'Kiriman transaksi sebelumnya masih berjalan di jaringan. Transaksi tetap aman di perangkat ini dan dikirim lagi sesudah kiriman itu selesai, paling lama 5 menit.';
const PESAN_DATA_BERUBAH =
  'Data perangkat berubah selama kiriman, misalnya cadangan dipulihkan. Sinkron diulang.';
const PESAN_JAWABAN_ANEH =
  'Jawaban server atas kiriman tidak bisa dibaca. Transaksi tetap aman di perangkat ini dan dikirim lagi.';
export const PUSH_LANE = 'push';
/** What was sent is wrong or too much. Other refusals speak of the tablet or the moment: good sales must stay ready. */
const OVER_CONTENT = [400, 413, 422];
/** Told after every batch, in words that say how far it is. */
export const SENDING_STEP = 'sending';

/** The share, from 0 to 1, tells how much of a long step is done. */
export type SyncProgress = (step: string, label: string, count: number, share?: number) => void;

export interface PushOutcome {
  success: boolean;
  recordsPushed: number;
  conflictCount: number;
  error?: string;
  /** More was still to be sent. It goes on from here. */
  rest?: PushPlace;
}

/** Sends what the central server doesn't have yet, portion by portion, and notes what it says to each row. */
export async function pushChanges(
  outletId: string,
  onProgress?: SyncProgress,
  place = new PushPlace(),
  /** Asked after each portion: others may have to come first. */
  mayGoOn = () => true,
): Promise<PushOutcome> {
  const outcome: PushOutcome = { success: true, recordsPushed: 0, conflictCount: 0 };
  if (!(await isRegistered())) {
    console.info('[sync] sync_server_ready=0 — skipping push');
    return outcome;
  }
  if (!(await getTokenPerangkat(query))) throw new Error(PESAN_BELUM_TERDAFTAR);
  const epoch = await readDataEpoch(query);
  let records = await collectPushRecords(outletId, place);
  onProgress?.('collect', 'Data lokal siap dikirim', records.length);
  if (records.length === 0 && place.isAtEnd) {
    onProgress?.('push', 'Tidak ada data baru', 0);
    return outcome;
  }
  if (masihDiJalan(PUSH_LANE)) return { ...outcome, success: false, error: PESAN_MASIH_DI_JALAN };
  const expected = place.orders + (await countUnsentOrders(outletId));
  // What a run offers in several goes counts alike.
  if (!place.goesOn) paceRefusals();
  const note = async (batch: readonly PushRecord[], answer: PushAnswer) => {
    const { accepted, refused } = await applyPushResults(batch, answer);
    outcome.recordsPushed += accepted;
    outcome.conflictCount += refused;
    if (refused > 0) noteCountedRefusals();
    place.accepted += accepted;
    place.orders += batch.filter(({ table }) => table === 'orders').length;
    // Cashiers go on selling meanwhile: there may be more in the end than at the start.
    const all = Math.max(place.orders, expected);
    if (all > 0)
      onProgress?.(SENDING_STEP, progressText(place.orders, all), place.orders, place.orders / all);
  };
  const sender = new PatientSender((batch) => send(outletId, batch, epoch), note, readKnownRecord);
  const sendPortions = async () => {
    for (;;) {
      for (const batch of batchPushRecords(records)) await sender.send(batch);
      if (place.isAtEnd) return;
      if (!mayGoOn()) {
        outcome.rest = place;
        return;
      }
      records = await collectPushRecords(outletId, place);
    }
  };
  try {
    // After every portion, the screens would read more than the sending itself.
    await tellTogether(sendPortions);
    await sender.end();
  } catch (error) {
    const message = messageOf(error);
    await logDirection(outletId, 'push', outcome.recordsPushed, message).catch(() => undefined);
    return { ...outcome, success: false, error: message, ...(!place.isAtEnd && { rest: place }) };
  }
  if (!outcome.rest) onProgress?.('push', 'Transaksi terkirim ke server', place.accepted);
  await logDirection(outletId, 'push', outcome.recordsPushed);
  return outcome;
}

async function countUnsentOrders(outletId: string): Promise<number> {
  const found = await getFirst<{ jumlah: number }>(
    `SELECT COUNT(*) AS jumlah FROM orders
     WHERE is_dirty = 1 AND outlet_id = ? AND push_gagal < ${BATAS_TOLAK}`,
    [outletId],
  );
  return found?.jumlah ?? 0;
}

function progressText(sent: number, all: number): string {
  return `Mengirim nota: ${sent.toLocaleString('id-ID')} dari ${all.toLocaleString('id-ID')}`;
}

async function send(outletId: string, records: readonly PushRecord[], epoch: string): Promise<PushAnswer> {
  const key = await pushIdempotencyKey(outletId, records);
  await assertSameData(epoch);
  const sentAt = await firstSentAt(key, records);
  await runBatch([
    ...records.flatMap(({ table, data }) => leavingRowStatements(table, data)),
    ...(await leavingBillStatements(tablesOf(records))),
  ]);
  const answer = await askServer({
    method: 'POST',
    path: '/api/v1/mobile/sync/push',
    headers: { 'Idempotency-Key': key, ...(await pendingMoneyHeaders(outletId)) },
    withEmptiedCount: true,
    read: query,
    body: {
      outlet_id: outletId,
      idempotency_key: key,
      batch_id: key,
      epoch_versi: epoch,
      epoch_sebelum: await readPreviousDataEpoch(query),
      records,
    },
    limitMs: 60_000,
    lane: PUSH_LANE,
    label: 'kiriman',
  });
  if (answer.kind === 'unreachable') throw answer.error;
  if (answer.kind === 'refused') {
    const message = serverRefusalText(answer);
    const isRefusal = OVER_CONTENT.includes(answer.status);
    throw isRefusal || answer.status >= 500 ? new GalatServerGagal(message, isRefusal) : new Error(message);
  }
  await assertSameData(epoch);
  const { results, replayed } = readAnswer(answer.reply);
  return { results, repeatedSince: replayed ? sentAt : undefined };
}

/** What was sent, or what the answer is about, may belong to data that has been replaced since. */
async function assertSameData(epoch: string): Promise<void> {
  if ((await readDataEpoch(query)) !== epoch) throw new Error(PESAN_DATA_BERUBAH);
}

function readAnswer(reply: unknown): { results: PushResultItem[]; replayed: boolean } {
  // A page for people, for instance: nobody knows whether anything was stored.
  if (reply === undefined) throw new Error(PESAN_JAWABAN_ANEH);
  const { results, data, replayed } = recordOf(reply);
  const inner = recordOf(data);
  const list: unknown[] = [reply, results, data, inner.results].find(Array.isArray) ?? [];
  return { results: list.map(readResult), replayed: replayed === true || inner.replayed === true };
}

function readResult(result: unknown): PushResultItem {
  const { id, table, status, kode, error, server_data: copy } = recordOf(result);
  return {
    id: textOf(id),
    table: textOf(table),
    status: textOf(status),
    kode: textOf(kode),
    error: textOf(error),
    server_data: copy ? recordOf(copy) : undefined,
  };
}
