import type { Tables } from '@/db/rows';
import { orderTotalsColumns } from '@/services/order/bill/recompute-totals';
import { billContent } from '@/services/order/ground/bill-content';
import type { StoredBill } from '@/services/order/ground/stored-bill';
import { textOf } from '@/lib/parse-object';
import type { Business, ServerDevice } from '#test/central-server/business';
import type { PushRecord, Verdict } from './push';
import {
  isOvertaken,
  isRepeated,
  isSameRow,
  LINE_CHILDREN,
  ORDER_CHILDREN,
  type Records,
  type Row,
  type Sender,
  type StoredRow,
} from './records';
import { isSettled } from './settled';
import { asStamped, isChangedAfter, shown, stamped } from './stamps';

export interface SentOrder {
  head: Row;
  /** Its lines with all that hangs on them, and its discounts. */
  children: PushRecord[];
}

/** The server gives these. A tablet that doesn't know them yet doesn't wipe them. */
const SERVER_COLUMNS = [
  'server_order_number',
  'owner_device_id',
  'asal_pusat',
  'asal_publik',
  'tagihan_tamu_id',
  'tagihan_kode',
  'tagihan_rahasia',
  'tagihan_jalur',
  'refunded_at',
];

const KEPT_BY_NEW_BILL = [
  'outlet_id',
  'user_id',
  'order_type',
  'table_id',
  'customer_name',
  'customer_phone',
  'price_level_id',
  'tagihan_tamu_id',
  'tagihan_kode',
];

/** What it says to whoever sends such a bill. */
export const IS_OVER = 'Nota ini sudah dibatalkan di pusat.';

export const isOrderChild = (table: string) => ORDER_CHILDREN.includes(table);

/** An order is stored with all that belongs to it, or not at all. */
export function judgeOrder(
  order: SentOrder,
  business: Business,
  device: ServerDevice,
  sender: Sender,
): Verdict {
  const { head } = order;
  const stored = business.sync.records.find('orders', head.id);
  const compared = business.sync.believesTablets ? undefined : stored;
  const verdict = (compared && compare(compared, order, business, sender)) ?? refuse(order, business);
  if (verdict) return verdict;
  storeOrder(order, stored, business, device, sender);
  return { status: 'ok' };
}

/** Nothing when the sent copy is the one to keep. */
function compare(
  { data, sender: last }: StoredRow,
  order: SentOrder,
  business: Business,
  sender: Sender,
): Verdict | undefined {
  const { head } = order;
  const sent = asStamped(withServerColumns(head, data), data, business);
  const isSame = isSameRow(sent, data) && hasSameContent(order, business);
  if (isSame || isRepeated(last, sender)) {
    return { status: 'ok', kode: 'sudah_diterima' };
  }
  const stale = (error: string): Verdict =>
    business.habits.lateBillsAre === 'basi'
      ? { status: 'rejected', kode: 'basi', error }
      : { status: 'conflict', error, server_data: shown(business, 'orders', data) };
  const isOwn = last?.device === sender.device && last.epoch === sender.epoch;
  if (isOvertaken(last, sender)) return stale('Pusat sudah menerima salinan yang lebih baru.');
  if (isSettled(data) && !isSettled(head)) return stale('Nota ini sudah selesai di pusat.');
  if (isSettled(data) && isSettled(head) && data.struk_kode !== head.struk_kode) {
    return { status: 'rejected', kode: 'uang_ganda', error: 'Nota ini sudah dibayar di perangkat lain.' };
  }
  if (isUndoneTwice(data, head, business)) {
    const error = 'Uang nota ini sudah dikembalikan di perangkat lain.';
    return { status: 'rejected', kode: 'uang_ganda', error };
  }
  if (isVoided(data) && !isVoided(head)) return stale(IS_OVER);
  const isOpened = data.status === 'cancelled' && head.status !== 'cancelled' && !isSettled(head);
  if (business.habits.keepsEndedBills && isOpened) {
    return stale(IS_OVER);
  }
  const isLater = isChangedAfter(data, head, business);
  const moneyWins = business.habits.moneyWins && isSettled(head) && !isSettled(data);
  if (!isOwn && isLater && !moneyWins) return stale('Nota ini sudah diubah di perangkat lain.');
  return undefined;
}

/** A sale is voided or refunded: whoever gives its money back in the other way does so a second time. */
function isUndoneTwice(stored: Row, sent: Row, { sync }: Business): boolean {
  if (isVoided(stored)) return !isVoided(sent) && Boolean(sent.refunded_at);
  // The order tells before the refund itself has arrived.
  const isRefunded = Boolean(stored.refunded_at) || sync.records.under('refunds', sent.id).length > 0;
  return isVoided(sent) && isRefunded;
}

const isVoided = ({ status }: Row) => status === 'void' || status === 'voided';

function refuse({ head, children }: SentOrder, business: Business): Verdict | undefined {
  const isTaken = business.sync.records
    .under('orders', head.local_order_number)
    .some(({ data }) => data.id !== head.id);
  if (isTaken) return { status: 'rejected', error: 'Nomor order sudah dipakai' };
  const lines = children.filter(({ table }) => table === 'order_items');
  if (lines.length < Number(head.jumlah_barang ?? 0)) {
    return { status: 'rejected', error: 'Barang nota tidak lengkap.' };
  }
  const menu = business.sync.records.table('menu_items');
  const isUnknown = ({ data }: PushRecord) => data.menu_item_id && !menu.has(textOf(data.menu_item_id));
  if (business.habits.sellsOnlyItsDishes && lines.some(isUnknown)) {
    return { status: 'rejected', error: 'Menu di nota ini belum disetujui.' };
  }
  return undefined;
}

function withServerColumns(sent: Row, stored: Row): Row {
  const given = SERVER_COLUMNS.map((column) => [column, sent[column] ?? stored[column] ?? null]);
  const { jumlah_barang: _count, potongan_dilepas: _released, ...row } = sent;
  return { ...row, ...Object.fromEntries(given) };
}

function hasSameContent({ head, children }: SentOrder, { sync }: Business): boolean {
  const stored = ORDER_CHILDREN.flatMap((table) => childrenOf(sync.records, table, head.id));
  return (
    stored.length === children.length &&
    children.every(({ table, data }) => {
      const known = sync.records.find(table, data.id);
      return known !== undefined && isSameRow(known.data, data);
    })
  );
}

function storeOrder(
  { head, children }: SentOrder,
  stored: StoredRow | undefined,
  business: Business,
  device: ServerDevice,
  sender: Sender,
): void {
  const { records } = business.sync;
  const order = withServerColumns(head, stored?.data ?? {});
  business.sync.orderCount += stored ? 0 : 1;
  order.server_order_number ??= `P-${String(business.sync.orderCount).padStart(6, '0')}`;
  order.owner_device_id ??= device.id;
  records.store('orders', stamped(order, business), sender);
  const sent = new Set(children.map(({ data }) => data.id));
  const lacking = (table: string) =>
    childrenOf(records, table, head.id).filter(({ data }) => !sent.has(data.id));
  for (const table of LINE_CHILDREN) {
    for (const { data } of lacking(table)) if (sent.has(data.order_item_id)) records.remove(table, data.id);
  }
  // What the tablet has never seen, it can't have removed.
  const seen = business.sync.seen.get(device.id) ?? '';
  const leftOut = lacking('order_items').filter(
    (line) => line.sender?.device === device.id || line.arrivedAt <= seen,
  );
  if (!business.habits.keepsLeftOutLines) for (const { data } of leftOut) removeLine(records, data.id);
  const released = (head.potongan_dilepas ?? []) as unknown[];
  const unknown = lacking('order_items').filter((line) => !leftOut.includes(line));
  const unheard = new Set(unknown.map(({ data }) => data.id));
  for (const { data, sender: from } of lacking('order_discounts')) {
    if (unheard.has(data.order_item_id)) continue;
    const isManual = !data.promotion_id && !data.voucher_id;
    if (!isManual || from?.device === device.id || released.includes(data.id)) {
      records.remove('order_discounts', data.id);
    }
  }
  for (const { table, data } of children) records.storeChanged(table, data, sender);
  if (unknown.length === 0 && lacking('order_discounts').length === 0) return;
  if (!isSettled(order)) return reprice(business, head.id);
  if (!business.habits.billsLateDishes) return;
  if (unknown.length > 0) billAnew(business, order, unknown);
  // What the guest has paid didn't have it, and it is no bill by itself.
  for (const { data } of lacking('order_discounts')) records.remove('order_discounts', data.id);
}

/** What guests have ordered after the bill was paid isn't paid: it stands on a bill of its own. */
function billAnew(business: Business, paid: Row, lines: readonly StoredRow[]): void {
  const { records } = business.sync;
  const id = records.newId();
  for (const { data: line } of lines) {
    for (const discount of discountsOn(records, line.id)) {
      records.change('order_discounts', discount.id, { order_id: id });
    }
    records.change('order_items', line.id, { order_id: id });
  }
  business.sync.orderCount += 1;
  const now = records.now();
  records.store('orders', {
    ...Object.fromEntries(KEPT_BY_NEW_BILL.map((column) => [column, paid[column]])),
    id,
    local_order_number: `P-${business.sync.orderCount}`,
    server_order_number: `P-${business.sync.orderCount}`,
    status: 'open',
    notes: `Dipisah dari nota ${String(paid.local_order_number)}`,
    asal_pusat: 1,
    created_at: now,
    updated_at: now,
  });
  reprice(business, id);
}

/** The bill's amounts, after others than the tablet that holds it have changed its lines. */
export function reprice({ sync: { records } }: Business, orderId: unknown): void {
  const order = records.find('orders', orderId)!.data as unknown as Tables['orders'];
  const [first] = records.rows('outlets');
  const outlet = (records.find('outlets', order.outlet_id)?.data ?? first) as unknown as Tables['outlets'];
  const rowsOf = (table: string) => childrenOf(records, table, orderId).map(({ data }) => data);
  // A percentage is one of what is there now.
  const content = billContent({
    lines: rowsOf('order_items').filter(({ cancelled }) => !cancelled) as unknown as StoredBill['lines'],
    modifiers: new Map(),
    discounts: rowsOf('order_discounts') as unknown as StoredBill['discounts'],
  });
  records.change('orders', orderId, orderTotalsColumns(order, content, outlet));
}

/** The order's own rows, or those that hang on its lines. */
export function childrenOf(records: Records, table: string, orderId: unknown): StoredRow[] {
  if (table === 'order_items' || table === 'order_discounts') return records.under(table, orderId);
  return records.under('order_items', orderId).flatMap(({ data }) => records.under(table, data.id));
}

function discountsOn(records: Records, lineId: unknown): Row[] {
  const discounts = records.under('order_discounts', records.find('order_items', lineId)?.data.order_id);
  return discounts.map(({ data }) => data).filter(({ order_item_id }) => order_item_id === lineId);
}

function removeLine(records: Records, id: unknown): void {
  for (const discount of discountsOn(records, id)) records.remove('order_discounts', discount.id);
  for (const table of LINE_CHILDREN) {
    for (const { data } of records.under(table, id)) records.remove(table, data.id);
  }
  records.remove('order_items', id);
}
