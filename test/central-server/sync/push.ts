/*
 * Takes in a batch of rows from a tablet and answers with a verdict for each. The batch is first
 * tidied and grouped into wholes, and whatever can be refused without looking at stored rows is
 * decided. Orders are then judged together with their children, and after them the remaining rows
 * one by one, which may store them, hand them over as proposals, or report a conflict. Epochs and
 * versions tell late or restored copies from new ones. Fully accepted batches are remembered by
 * their key, and refusals are counted for the owner.
 */
import type { Business, ServerDevice } from '#test/central-server/business';
import type { Call, Reply, Routes } from '#test/central-server/server';
import { asTablet } from '#test/central-server/tablets';
import { isOrderChild, judgeOrder } from './orders';
import { outletIdOf, withOutlet } from './outlets';
import { keepProposal, PROPOSED_TABLES } from './proposals';
import { refuseMalformed, withoutUnknownColumns } from './malformed';
import { noteRefusals } from './reconciliation';
import { isRefundedTwice, storeReturnedDishes } from './refunds';
import { notePendingMoney } from './settings';
import { joinMember, withKnownMember } from './same-member';
import { asStamped, isChangedAfter, shown, stamped } from './stamps';
import { openStock } from './sums';
import type { SyncState } from './state';
import { wholesOf } from './wholes';
import { isFromBackup, isOvertaken, isSameRow, keyOf, type Row, type Sender } from './records';

export interface PushRecord {
  table: string;
  data: Row;
}
/**
 * An ok doesn't prove that the row was stored: it is also given for a copy already held, for one
 * overtaken by a newer one, and for a proposal that still waits for the owner.
 */
export interface Verdict {
  status: 'ok' | 'rejected' | 'conflict';
  kode?: 'sudah_diterima' | 'digantikan' | 'basi' | 'uang_ganda';
  error?: string;
  server_data?: Row;
}
export type Result = Verdict & { id: string; table: string };

interface Batch {
  idempotency_key: string;
  epoch_versi: string;
  /**
   * The epoch that epoch_versi has replaced. When empty, no new link is noted.
   */
  epoch_sebelum: string;
  records: PushRecord[];
}

/** Without it, other tablets couldn't tell what the row is for. Tablets send it first. */
const BELONGS_TO: Readonly<Record<string, readonly [table: string, column: string]>> = {
  refunds: ['orders', 'order_id'],
  receivables: ['orders', 'order_id'],
  receivable_payments: ['receivables', 'receivable_id'],
  loyalty_point_logs: ['orders', 'order_id'],
  loyalty_birthday_claims: ['orders', 'order_id'],
  voucher_usages: ['orders', 'order_id'],
  cash_mutations: ['shifts', 'shift_id'],
};

/**
 * outlet_id is accepted, but rows are given the outlet of the device, not this one.
 */
const KNOWN_FIELDS: readonly string[] = [
  'outlet_id',
  'idempotency_key',
  'batch_id',
  'epoch_versi',
  'epoch_sebelum',
  'records',
];

export const pushRoutes: Routes = {
  'POST /api/v1/mobile/sync/push': asTablet((call, business, device) => {
    // Has to come before the replay and before anything is stored, or rows from before the
    // emptying would return.
    const refusal = refuseEmptied(call, business, device);
    if (refusal) return refusal;
    const unknown = Object.keys(call.body).find((field) => !KNOWN_FIELDS.includes(field));
    if (unknown) return { status: 400, body: { error: `Isian ${unknown} tidak dikenal.` } };
    notePendingMoney(call, business, device);
    const batch = call.body as unknown as Batch;
    const { answers } = business.sync;
    // The key alone decides, not the content: a batch with other rows needs a key of its own.
    const earlier = answers.get(batch.idempotency_key);
    if (earlier) return { body: { results: earlier, replayed: true } };
    const sent = readBatch(batch, business, device);
    // Looks only at refusals without a code, and before takeIn, so that a batch refused as a whole
    // has stored none of its rows.
    const bad = [...sent.refusals.values()].find(({ status, kode }) => status === 'rejected' && !kode);
    if (bad && business.habits.refusesWholeBatches) return { status: 400, body: { error: bad.error } };
    const all = takeIn(sent, business, device);
    // Needs the unfiltered results, since it pairs them with the sent records by index. The
    // function it gets is kept with a refusal: it reads chosen records afresh under the same
    // epochs, so that the owner can have them judged again later.
    noteRefusals(batch.records, all, business, device, (records) =>
      takeIn(readBatch({ ...batch, records }, business, device), business, device),
    );
    const results = business.habits.answersForOrdersOnly
      ? all.filter(({ table }) => !isOrderChild(table) && table !== 'reservasi_barang')
      : all;
    // A refusal may have lost its cause by the time the same batch comes again.
    if (results.every(({ status }) => status === 'ok')) answers.set(batch.idempotency_key, results);
    return { body: { results } };
  }),
};

/** The outlet was emptied since: what the tablet still holds belongs to the data from before. */
export function refuseEmptied({ headers }: Call, business: Business, device: ServerDevice): Reply | null {
  const known = headers['x-kosong-ke'];
  // With a counter of 2, a header of 1 is refused and 2 passes. A tablet that sends no header is
  // let through; text that is no number gives NaN and is refused.
  if (known === undefined || Number(known) >= resetCounterOf(business, outletIdOf(business, device)))
    return null;
  return { status: 409, body: { error: 'Data outlet sudah dikosongkan. Tarik data terbaru dulu.' } };
}

/** How often the outlet's data was emptied. */
export function resetCounterOf({ resetCounters }: Business, outletId: string): number {
  return resetCounters[outletId] ?? 0;
}

interface SentBatch extends Batch {
  wholes: readonly PushRecord[][];
  /** Decided without a look at what stands here. */
  refusals: ReadonlyMap<PushRecord, Verdict>;
}

function readBatch(batch: Batch, business: Business, device: ServerDevice): SentBatch {
  const outletId = outletIdOf(business, device);
  const { refusesUnknownColumns } = business.habits;
  const records = batch.records
    .map((record) => (refusesUnknownColumns ? record : withoutUnknownColumns(record)))
    .map((record) => withOutlet(withKnownMember(record, business.sync), outletId));
  // Verdicts are looked up by the record object itself, so the wholes must hold the very objects
  // of this list, and no step after this may copy them.
  const wholes = wholesOf(records);
  const refusals = new Map<PushRecord, Verdict>();
  for (const whole of wholes) {
    // One bad record refuses its whole: an order isn't taken in without the line that was wrong.
    const refusal = overrule(whole, business.sync) ?? firstOf(whole, refuseMalformed);
    for (const record of whole) if (refusal) refusals.set(record, refusal);
  }
  return { ...batch, records, wholes, refusals };
}

function overrule(whole: readonly PushRecord[], { overrule: judge }: SyncState): Verdict | undefined {
  if (!judge) return undefined;
  // An order is judged once, with its other records beside it; without an order, the first record
  // that gets a verdict decides.
  const head = whole.find(isOrder);
  if (!head) return firstOf(whole, ({ table, data }) => judge(table, data));
  return judge(
    'orders',
    head.data,
    whole.filter((record) => record !== head),
  );
}

function firstOf(
  records: readonly PushRecord[],
  judge: (record: PushRecord) => Verdict | undefined,
): Verdict | undefined {
  for (const record of records) {
    const verdict = judge(record);
    if (verdict) return verdict;
  }
  return undefined;
}

const isOrder = ({ table }: PushRecord) => table === 'orders';

/** One result for each record, in their order. */
function takeIn(batch: SentBatch, business: Business, device: ServerDevice): Result[] {
  // Comes first, as it also notes this batch's link between epochs, which each sender below relies
  // on.
  const replaced = replacedEpochs(batch, business.sync);
  const { records, wholes, refusals } = batch;
  const senderOf = (row: Row): Sender => ({
    device: device.id,
    epoch: batch.epoch_versi,
    replaced,
    version: Number(row.versi_lokal ?? 0),
  });
  const verdicts = new Map<PushRecord, Verdict>();
  const refused = new Set<unknown>();
  // Orders go first wherever they stand in the batch, so a refund or receivable judged afterwards
  // finds its order already stored.
  for (const whole of wholes) {
    const head = whole.find(isOrder);
    if (!head) continue;
    const order = { head: head.data, children: whole.filter((record) => record !== head) };
    const verdict = refusals.get(head) ?? judgeOrder(order, business, device, senderOf(head.data));
    for (const record of whole)
      verdicts.set(record, record === head ? verdict : ofPart(verdict, record, business));
    // Only a rejection counts. After a conflict the order does stand here, and rows that refer to
    // it are judged on their own.
    if (verdict.status === 'rejected') refused.add(head.data.id);
  }
  // The order of these matters: judgeRow may store the row, so it runs only when nothing before it
  // has decided.
  return records.map((record) => {
    const verdict =
      verdicts.get(record) ??
      refusals.get(record) ??
      // It is about the order as it was sent, not as it stands here.
      (refused.has(record.data.order_id) ? { status: 'rejected', error: 'Notanya ditolak.' } : undefined) ??
      judgeRow(record, business, senderOf(record.data));
    return { id: keyOf(record.table, record.data), table: record.table, ...verdict };
  });
}

/** A copy that counts is one of the row itself, not of its order. */
function ofPart(verdict: Verdict, { table, data }: PushRecord, business: Business): Verdict {
  if (!verdict.server_data) return verdict;
  const stored = business.sync.records.find(table, keyOf(table, data));
  return { ...verdict, server_data: stored && shown(business, table, stored.data) };
}

/** A tablet may have restored its backup more than once since it last sent a row. */
function replacedEpochs({ epoch_versi, epoch_sebelum }: Batch, { replacedBy }: SyncState): Set<string> {
  if (epoch_sebelum) replacedBy.set(epoch_versi, epoch_sebelum);
  const replaced = new Set<string>();
  // If B replaced A and C replaced B, a batch of epoch C yields B and A. Stopping at an epoch
  // already seen ends the loop even if the links form a circle.
  let epoch = replacedBy.get(epoch_versi);
  for (; epoch && !replaced.has(epoch); epoch = replacedBy.get(epoch)) replaced.add(epoch);
  return replaced;
}

function judgeRow(record: PushRecord, business: Business, sender: Sender): Verdict {
  const { records } = business.sync;
  // The member may have been recognised a moment ago, in the same batch.
  const { table, data: sent } = withKnownMember(record, business.sync);
  // A refund's items are no column of its row: they are kept out of the comparison and the stored
  // data, and become rows of their own at the end.
  const { items, ...data } = sent;
  if (isOrderChild(table)) return { status: 'rejected', error: 'Nota untuk baris ini tidak ikut dikirim.' };
  if (PROPOSED_TABLES.includes(table)) return keepProposal(table, data, business, sender);
  const [parents, column] = BELONGS_TO[table] ?? [];
  // Only a parent that is named but not found refuses the row; one without a parent's id passes.
  if (parents && data[column!] && !records.find(parents, data[column!])) {
    return { status: 'rejected', error: `Data induknya (${parents}) belum ada di server.` };
  }
  const joined = table === 'loyalty_members' ? joinMember(data, business.sync) : undefined;
  if (joined) return joined;
  const stored = records.find(table, keyOf(table, data));
  if (stored && !business.sync.believesTablets) {
    if (isSameRow(stored.data, asStamped(data, stored.data, business))) {
      return { status: 'ok', kode: 'sudah_diterima' };
    }
    const { sender: last } = stored;
    // Within one epoch of one tablet the version decides: after version 4, a version 3 is
    // overtaken, while a 5 is stored without comparing times.
    const isOwn = last?.device === sender.device && last.epoch === sender.epoch;
    // A late request overtaken by a newer one.
    if (isOvertaken(last, sender)) return { status: 'ok', kode: 'digantikan' };
    // A row without updated_at can't show its age, so versions step in: if 7 stands here from an
    // epoch that a backup has replaced, a 5 from the restored data is a conflict.
    if (
      (!isOwn && isChangedAfter(stored.data, data, business)) ||
      (!data.updated_at && isFromBackup(last, sender))
    ) {
      return { status: 'conflict', server_data: shown(business, table, stored.data) };
    }
  } else if (table === 'refunds' && isRefundedTwice(sent, records)) {
    return { status: 'rejected', kode: 'uang_ganda', error: 'Nota ini sudah diretur.' };
  }
  records.store(table, stamped(data, business), sender);
  if (table === 'stock_mutations') openStock(records, data);
  // What is still owed comes anew.
  if (table === 'receivable_payments') records.change('receivables', data.receivable_id, {});
  // An empty change stores the same columns under a new time, which is what makes the next pull
  // send the row. Where no such row exists, nothing happens; the same goes for a refund without a
  // debt.
  if (table === 'supplier_payments') records.change('purchase_orders', data.purchase_order_id, {});
  if (table === 'refunds') {
    storeReturnedDishes(records, data, items);
    const debt = records.rows('receivables').find(({ order_id }) => order_id === data.order_id);
    records.change('receivables', debt?.id, {});
  }
  return { status: 'ok' };
}
