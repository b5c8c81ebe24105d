import { query, runBatch, runBatchBertahan } from '@/db/background';
import type { BatchStatement, SqlValue } from '@/db/database';
import { serverNowIso } from '@/lib/server-clock';
import { nowIso } from '@/lib/time';
import { nomorUlangNota } from '@/services/order/bill/order-number';
import { copiesOf, billFactsOf, isSettled } from '@/sync/bills/bill-copy';
import {
  afterSending,
  forgetBillStatement,
  readToldBills,
  rememberBillStatement,
  type ToldBill,
} from '@/sync/bills/told-bills';
import { explainLocalRejection } from '@/sync/ground/held-rows-texts';
import {
  PAID_OTHERWISE_TEXT,
  pendingRowUnit,
  SERVER_COPY_APPLIED_TEXT,
  WAITING_FOR_PUSH_TEXT,
} from '@/sync/ground/pending-texts';
import { loadPulledColumns, type PulledColumns } from '@/sync/ground/pulled-columns';
import { textOf } from '@/lib/parse-object';
import { spellAsHere } from '@/sync/ground/spelling';
import { isProposalTable, keyColumnOf } from '@/sync/ground/synced-tables';
import { hasUnsentMembers, isMemberTable, isUnitTable } from '@/sync/ground/whole-units';
import { applyPushConflict } from './conflict';
import { partsOf } from '@/sync/ground/row-parts';
import {
  readToldRows,
  rememberRowStatements,
  withContent,
  withTaken,
  type ToldRow,
} from '@/sync/rows/told-rows';
import { proposalStatement } from './proposals';
import {
  forgetRejectionStatement,
  orderRejectionStatement,
  recordRowRejection,
  rejectionLogStatement,
  staleOrderStatement,
} from './refusals';
import { tablesOf, unitsOf, type PushRecord } from './units';

/** Texts that the server doesn't give are empty. */
export interface PushResultItem {
  id: string;
  table: string;
  status: string;
  kode: string;
  error: string;
  server_data?: Record<string, unknown>;
}

export interface PushAnswer {
  results: PushResultItem[];
  /** Set when the server repeats what it said to the same batch before: when that had first been sent. */
  repeatedSince?: string;
}

interface Context extends Pick<PushAnswer, 'repeatedSince'> {
  columns: PulledColumns;
  told: ReadonlyMap<string, ToldBill>;
  toldRows: readonly ToldRow[];
}

const NUMBER_TAKEN = /nomor order sudah dipakai/i;
const STILL_OPEN = 'Di pusat, shift ini masih terbuka';
const CANT_STORE = 'Salinan dari pusat tidak bisa disimpan di perangkat ini';

interface Answered {
  record: PushRecord;
  result: PushResultItem | undefined;
}

/**
 * Notes here what the server said to a batch, in one change: thousands of them follow each other after a day offline.
 * A copy from the server that this database refuses counts against its own row: it would come again each time.
 */
export async function applyPushResults(
  batch: readonly PushRecord[],
  answer: PushAnswer,
): Promise<{ accepted: number; refused: number }> {
  const columns = await loadPulledColumns();
  const results = matchResults(batch, answer.results, columns);
  const all = [...results.values()];
  const orders = batch.flatMap(({ table, data }) => (table === 'orders' ? String(data.id) : []));
  const context = {
    repeatedSince: answer.repeatedSince,
    columns,
    told: await readToldBills(orders, query),
    toldRows: await readToldRows(query),
  };
  const effects: (BatchStatement & { of: PushRecord })[] = [];
  const renumbered: string[] = [];
  for (const { key: unit, records } of unitsOf(batch)) {
    const answered = records.map((record) => ({ record, result: results.get(record) }));
    const head = answered.find(({ record }) => isUnitTable(record.table));
    const note = (of: PushRecord, statements: readonly BatchStatement[]) =>
      effects.push(...statements.map((statement) => ({ ...statement, unit, of })));
    if (head) note(head.record, unitEffects(head, answered, context));
    // A reservation stands ahead of its dishes.
    else for (const one of withAnswerOf(answered[0]!, answered)) note(one.record, rowEffects(one, context));
    const { record, result } = head ?? {};
    if (record?.table === 'orders' && result?.kode !== 'basi' && NUMBER_TAKEN.test(result?.error ?? '')) {
      renumbered.push(String(record.data.id));
    }
  }
  const unstorable = await runBatchBertahan(effects);
  await runBatch(
    unstorable.flatMap(({ indeks, pesan }) =>
      rejectionEffects(effects[indeks]!.of, {
        kode: '',
        error: `${CANT_STORE}: ${explainLocalRejection(pesan)}`,
      }),
    ),
  );
  for (const id of renumbered) await nomorUlangNota(id);
  return {
    accepted: all.filter(({ status }) => status === 'ok').length,
    refused: all.filter(({ status }) => status === 'rejected' || status === 'conflict').length,
  };
}

function matchResults(
  batch: readonly PushRecord[],
  results: readonly PushResultItem[],
  columns: PulledColumns,
): Map<PushRecord, PushResultItem> {
  const matched = new Map<PushRecord, PushResultItem>();
  for (const result of results) {
    const record = batch.find(
      ({ table, data }) => String(data.id) === result.id && (!result.table || result.table === table),
    );
    if (!record) continue;
    spellAsHere(columns, { [record.table]: result.server_data });
    matched.set(record, result);
  }
  return matched;
}

/** The head turns clean only when the server has taken all of it: otherwise a lost line would never go again. */
function unitEffects(head: Answered, records: readonly Answered[], context: Context): BatchStatement[] {
  // The server's copy of the bill comes with the next pull. Until it is joined, what stands on it here isn't known there.
  if (head.record.table === 'orders' && head.result?.status === 'conflict') {
    const lines = records.filter(({ record }) => isMemberTable(record.table));
    return [...rowEffects(head, context), ...lines.map(({ record }) => sentStatement(record))];
  }
  const answered = withAnswerOf(head, records);
  const refused = [head, ...answered].find(({ result }) => result?.status === 'rejected');
  if (refused) return rejectionEffects(head.record, refused.result!);
  const isTaken = answered.every(({ result }) => result?.status === 'ok' || result?.status === 'conflict');
  if (!isTaken) return [];
  const rest = answered.filter((one) => one !== head);
  const isNews = head.record.table === 'orders' && head.result?.status === 'ok';
  return [
    ...rest.flatMap((one) => rowEffects(one, context)),
    ...rowEffects(head, context),
    ...(isNews ? [sentBillStatement(answered, context)] : []),
  ];
}

/**
 * A server may answer for an order or a reservation, not for each of its lines, options or dishes. Where it does for some of a kind, the others'
 * answers are missing. What moves stock needs a word of its own.
 */
function withAnswerOf({ result }: Answered, answered: readonly Answered[]): readonly Answered[] {
  if (!result || result.status === 'rejected') return answered;
  const told = new Set(answered.flatMap((one) => (one.result ? one.record.table : [])));
  // The head's copy has columns of the same names.
  const own = { ...result, server_data: {} };
  return answered.map((one) =>
    isPart(one.record.table) && !told.has(one.record.table) ? { ...one, result: own } : one,
  );
}

const isPart = (table: string) => isMemberTable(table) || table === 'reservasi_barang';

/** Nothing to send, and still not known to the server. What was done to a known dish is told once the copies are joined. */
function sentStatement({ table, data }: PushRecord): BatchStatement {
  return {
    statement: `UPDATE ${table} SET is_dirty = 0 WHERE id = ? AND versi_lokal = ? AND synced_at IS NULL`,
    values: [String(data.id), versionOf(data)],
  };
}

function sentBillStatement(answered: readonly Answered[], { told }: Context): BatchStatement {
  const [[id, bill] = []] = copiesOf(tablesOf(answered.map(({ record }) => record)));
  if (isSettled(bill!.order)) return forgetBillStatement(id!);
  return rememberBillStatement(id!, afterSending(told.get(id!), billFactsOf(bill!), serverNowIso()));
}

function rowEffects({ record, result }: Answered, context: Context): BatchStatement[] {
  switch (result?.status) {
    case 'ok':
      return acceptanceEffects(record, result, context);
    case 'conflict':
      return reopensDrawer(record, result)
        ? rejectionEffects(record, { kode: '', error: STILL_OPEN })
        : applyPushConflict(context.columns, record, result.server_data, toldOf(record, context));
    case 'rejected':
      return rejectionEffects(record, result);
    default:
      return [];
  }
}

/** The money that was counted in it would be gone. */
function reopensDrawer({ table, data }: PushRecord, { server_data: copy }: PushResultItem): boolean {
  return table === 'shifts' && data.status === 'closed' && copy?.status === 'open';
}

function rejectionEffects(
  { table, data }: PushRecord,
  { kode, error }: Pick<PushResultItem, 'kode' | 'error'>,
): BatchStatement[] {
  const id = String(data.id);
  console.warn(`[sync] ${table}/${id} ditolak server: ${error || '-'}`);
  const atOnce = kode === 'uang_ganda';
  const log = rejectionLogStatement(table, id, error);
  if (table !== 'orders') {
    return [log, recordRowRejection(table, id, error, atOnce, data)];
  }
  if (kode !== 'basi') return [log, orderRejectionStatement(id, error, atOnce)];
  return [log, staleOrderStatement(id, versionOf(data), error), ...forgetReleased(data)];
}

function acceptanceEffects(
  { table, data }: PushRecord,
  { kode, server_data: copy }: PushResultItem,
  context: Context,
): BatchStatement[] {
  const { repeatedSince } = context;
  const id = String(data.id);
  if (table === 'orders') {
    return [acceptedOrderStatement(id, versionOf(data), copy?.server_order_number), ...forgetReleased(data)];
  }
  const told = kode === 'digantikan' ? undefined : toldOf({ table, data }, context);
  const isKnown = repeatedSince !== undefined || kode === 'sudah_diterima' || kode === 'digantikan';
  return [
    ...(told ? rememberRowStatements(withSent(told, data)) : []),
    ...(isKnown ? [serverCopyAppliedStatement(table, id)] : []),
    cleanStatement(table, data),
    forgetRejectionStatement(table, id),
    ...(isProposalTable(table) ? [proposalStatement(table, id, repeatedSince)] : []),
    ...(table === 'menu_items' ? sentLinksStatements(id) : []),
  ];
}

function toldOf({ table, data }: PushRecord, { toldRows }: Context): ToldRow | undefined {
  return toldRows.find((told) => told.table === table && told.id === data.id);
}

/** Another tablet may not have heard of it, and send what it had before. */
function withSent(told: ToldRow, data: PushRecord['data']): ToldRow {
  return { ...withContent(withTaken(told, partsOf(told.table), data), data), terkirim: [] };
}

/** A dispute about its payment isn't over: another tablet that has taken money for the same bill may answer without end. */
function acceptedOrderStatement(id: string, version: number, serverNumber: unknown): BatchStatement {
  const isDisputed = `push_alasan IS '${PAID_OTHERWISE_TEXT}'`;
  return {
    statement: `UPDATE orders SET push_gagal = IIF(${isDisputed}, push_gagal, 0),
        push_alasan = IIF(${isDisputed}, push_alasan, NULL), synced_at = ?,
        server_order_number = COALESCE(?, server_order_number),
        is_dirty = CASE WHEN versi_lokal = ? AND NOT ${hasUnsentMembers('orders')} THEN 0 ELSE is_dirty END
      WHERE id = ?`,
    values: [nowIso(), typeof serverNumber === 'string' ? serverNumber : null, version, id],
  };
}

/** Only the state that was sent is clean: a change made since waits for the next run. */
function cleanStatement(table: string, data: PushRecord['data']): BatchStatement {
  const conditions = [`${keyColumnOf(table)} = ?`, 'versi_lokal = ?'];
  const values: SqlValue[] = [nowIso(), String(data.id), versionOf(data)];
  if (table === 'dining_reservations') {
    conditions.push("COALESCE(updated_at, '') = ?");
    values.push(textOf(data.updated_at));
  }
  if (isUnitTable(table)) conditions.push(`NOT ${hasUnsentMembers(table)}`);
  return {
    statement: `UPDATE ${table} SET is_dirty = 0, synced_at = ? WHERE ${conditions.join(' AND ')}`,
    values,
  };
}

function serverCopyAppliedStatement(table: string, id: string): BatchStatement {
  return {
    statement: 'UPDATE tarikan_tertunda SET pesan = ? WHERE unit = ? AND pesan = ?',
    values: [SERVER_COPY_APPLIED_TEXT, pendingRowUnit(table, id), WAITING_FOR_PUSH_TEXT],
  };
}

/** A product's links went with it. */
function sentLinksStatements(itemId: string): BatchStatement[] {
  const links = { item_modifiers: 'item_id', menu_item_components: 'parent_item_id' };
  return Object.entries(links).map(([table, column]) => ({
    statement: `UPDATE ${table} SET is_dirty = 0, synced_at = ? WHERE ${column} = ?
      AND EXISTS (SELECT 1 FROM menu_items WHERE id = ${column} AND is_dirty = 0)`,
    values: [nowIso(), itemId],
  }));
}

function forgetReleased({ id, potongan_dilepas: released }: PushRecord['data']): BatchStatement[] {
  if (!Array.isArray(released)) return [];
  return [
    {
      statement: `DELETE FROM potongan_dilepas
        WHERE order_id = ? AND discount_id IN (SELECT value FROM json_each(?))`,
      values: [String(id), JSON.stringify(released)],
    },
  ];
}

function versionOf(data: PushRecord['data']): number {
  return Number(data.versi_lokal ?? 0);
}
