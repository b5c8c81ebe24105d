import { textOf } from '@/lib/parse-object';

export interface PushRecord {
  table: string;
  data: Record<string, unknown>;
}

/** Records that stand or fall together, and so travel in one batch. */
export interface PushUnit {
  key: string;
  records: PushRecord[];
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
  const [kind, head] = HEADS[table]?.(data, orderOfLine) ?? [];
  return kind && head ? `${kind}:${textOf(head)}` : `r:${table}:${String(data.id)}`;
}

const HEADS: Readonly<
  Record<string, (data: PushRecord['data'], orderOfLine: ReadonlyMap<unknown, unknown>) => [string, unknown]>
> = {
  orders: ({ id }) => ['o', id],
  order_items: ({ order_id }) => ['o', order_id],
  order_discounts: ({ order_id }) => ['o', order_id],
  order_item_modifiers: ({ order_item_id }, orderOfLine) => ['o', orderOfLine.get(order_item_id)],
  order_item_components: ({ order_item_id }, orderOfLine) => ['o', orderOfLine.get(order_item_id)],
  productions: ({ id }) => ['p', id],
  production_items: ({ production_id }) => ['p', production_id],
  stock_mutations: ({ reference_type, reference_id }) => [
    'p',
    reference_type === 'production' ? reference_id : null,
  ],
  purchase_orders: ({ id }) => ['b', id],
  purchase_order_items: ({ purchase_order_id }) => ['b', purchase_order_id],
  stock_transfers: ({ id }) => ['t', id],
  stock_transfer_items: ({ transfer_id }) => ['t', transfer_id],
  dining_reservations: ({ id }) => ['v', id],
  reservasi_barang: ({ reservation_id }) => ['v', reservation_id],
  shifts: ({ id }) => ['s', id],
  cash_mutations: ({ shift_id }) => ['s', shift_id],
};
