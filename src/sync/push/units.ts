import { groupBy } from '@/lib/group-by';
import { textOf } from '@/lib/parse-object';
import { unitHeadOf, unitKey } from '@/sync/ground/whole-units';

export interface PushRecord {
  table: string;
  data: Record<string, unknown>;
}

/** Records that stand or fall together, and so travel in one batch. */
export interface PushUnit {
  key: string;
  records: PushRecord[];
}

/** Their rows, by table. */
export function tablesOf(records: readonly PushRecord[]): Record<string, PushRecord['data'][]> {
  const tables = groupBy(records, ({ table }) => table);
  return Object.fromEntries([...tables].map(([table, rows]) => [table, rows.map(({ data }) => data)]));
}

export const PUSH_BATCH_SIZE = 50;

export function unitsOf(records: readonly PushRecord[]): PushUnit[] {
  const orderOfLine = new Map(
    records.filter(({ table }) => table === 'order_items').map(({ data }) => [data.id, data.order_id]),
  );
  const units = new Map<string, PushUnit>();
  for (const record of records) {
    const key = unitKeyOf(record, orderOfLine);
    const unit = units.get(key);
    if (unit) unit.records.push(record);
    else units.set(key, { key, records: [record] });
  }
  return [...units.values()];
}

/** Units stay whole: one of more records than the size makes a batch by itself. */
export function batchPushRecords(records: readonly PushRecord[], size = PUSH_BATCH_SIZE): PushRecord[][] {
  const batches: PushRecord[][] = [];
  for (const unit of unitsOf(records)) {
    const last = batches.at(-1);
    if (last && last.length + unit.records.length <= size) last.push(...unit.records);
    else batches.push([...unit.records]);
  }
  return batches;
}

function unitKeyOf({ table, data }: PushRecord, orderOfLine: ReadonlyMap<unknown, unknown>): string {
  const head = unitHeadOf(table, data, orderOfLine);
  if (head) return unitKey(head);
  const [kind, id] = TRAVELS_WITH[table]?.(data) ?? [];
  return id ? `${kind}:${textOf(id)}` : `${table}:${String(data.id)}`;
}

/** What the server can take only beside something else, though each row is whole by itself. */
const TRAVELS_WITH: Readonly<Record<string, (data: PushRecord['data']) => [kind: string, id: unknown]>> = {
  stock_mutations: ({ reference_type, reference_id }) => [
    'produksi',
    reference_type === 'production' ? reference_id : null,
  ],
  dining_reservations: ({ id }) => ['reservasi', id],
  reservasi_barang: ({ reservation_id }) => ['reservasi', reservation_id],
  shifts: ({ id }) => ['laci', id],
  cash_mutations: ({ shift_id }) => ['laci', shift_id],
};
