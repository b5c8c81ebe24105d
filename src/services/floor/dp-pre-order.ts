/*
 * Reads pre-orders back from the local database and shapes them for display. Loading one and
 * listing a range of days go through the same select, which joins the reservation to the bill that
 * counts, and then through one lookup of the items by reservation id. toDpPreOrder merges the row,
 * its derived state and its items, with the amounts rounded to whole rupiah. Nothing here writes,
 * and a caller can pass its own reader to the row and item lookups.
 */
import { query, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { derivePreOrderStatus, type PreOrderState } from '@/lib/floor/pre-order';
import type { DepositFate } from '@/lib/floor/reservation';
import { groupBy } from '@/lib/group-by';
import { roundRupiah } from '@/lib/money/order-totals';
import type { ChosenModifier } from '@/lib/order/cart-line';

type Reservation = Tables['dining_reservations'];

/** With the bill that was made from it, where that is on this tablet. */
export type PreOrderRow = Reservation & {
  /**
   * Null when the join finds no bill, which can happen even though order_id names one.
   */
  nota_id: string | null;
  order_status: Tables['orders']['status'];
  order_number: string | null;
};

export type DpPreOrderItem = Omit<Tables['reservasi_barang'], 'modifiers'> & { modifiers: ChosenModifier[] };

/** What was ordered with a deposit, to be fetched later. */
export interface DpPreOrder
  extends
    PreOrderState,
    Pick<
      Reservation,
      | 'id'
      | 'outlet_id'
      | 'customer_name'
      | 'customer_phone'
      | 'notes'
      | 'deposit_method'
      | 'dp_alasan'
      | 'created_at'
    > {
  tanggal_ambil: string;
  jam_ambil: string;
  order_number: string | null;
  subtotal: number;
  service: number;
  pajak: number;
  pembulatan: number;
  total: number;
  deposit_amount: number;
  /** Still to pay when it is fetched. */
  sisa: number;
  dp_nasib: DepositFate | null;
  items: DpPreOrderItem[];
}

/**
 * The server has more words for a bill that is over. The one that counts is the one named, or after that was called off the newest
 * other one.
 */
const PRE_ORDER_SELECT = `SELECT pesan.*, nota.id AS nota_id,
    CASE WHEN nota.status IN ('completed', 'refunded') THEN 'paid' WHEN nota.status = 'void' THEN 'voided'
      ELSE nota.status END AS order_status,
    nota.local_order_number AS order_number
  FROM dining_reservations AS pesan LEFT JOIN orders AS nota ON nota.id = CASE
    WHEN pesan.order_id <> '' AND NOT EXISTS (
      SELECT 1 FROM orders WHERE id = pesan.order_id AND status = 'cancelled') THEN pesan.order_id
    ELSE COALESCE((SELECT id FROM orders WHERE reservation_id = pesan.id AND status <> 'cancelled'
      ORDER BY created_at DESC LIMIT 1), pesan.order_id) END
  WHERE pesan.jenis = 'pesanan'`;

export async function loadDpPreOrder(id: string): Promise<DpPreOrder> {
  const row = await getDpPreOrderRow(query, id);
  // The map has no entry for a pre-order without items; toDpPreOrder then falls back to an empty
  // list.
  return toDpPreOrder(row, (await loadPreOrderItems([id])).get(id));
}

export async function listDpPreOrders({
  outletId,
  dari = '',
  sampai = '9999',
}: {
  outletId: string;
  dari?: string;
  sampai?: string;
}): Promise<DpPreOrder[]> {
  const rows = await query<PreOrderRow>(
    `${PRE_ORDER_SELECT} AND pesan.outlet_id = ? AND pesan.reservation_date BETWEEN ? AND ?
     ORDER BY pesan.reservation_date, pesan.arrival_time, pesan.created_at`,
    [outletId, dari, sampai],
  );
  // One query fetches the items of the whole list, instead of one query per pre-order.
  const items = await loadPreOrderItems(rows.map(({ id }) => id));
  return rows.map((row) => toDpPreOrder(row, items.get(row.id)));
}

export async function getDpPreOrderRow(read: Query, id: string): Promise<PreOrderRow> {
  const [row] = await read<PreOrderRow>(`${PRE_ORDER_SELECT} AND pesan.id = ?`, [id]);
  if (!row) throw new Error('Pesanan tidak ditemukan.');
  return row;
}

/** By pre-order, in the order in which they were chosen. */
export async function loadPreOrderItems(
  ids: readonly string[],
  read: Query = query,
): Promise<ReadonlyMap<string, DpPreOrderItem[]>> {
  if (ids.length === 0) return new Map();
  // The ids travel as one JSON array, so a single placeholder serves a list of any length.
  const rows = await read<Tables['reservasi_barang']>(
    `SELECT * FROM reservasi_barang WHERE reservation_id IN (SELECT value FROM json_each(?))
     ORDER BY reservation_id, urutan, id`,
    [JSON.stringify(ids)],
  );
  const items = rows.map((row) => ({
    ...row,
    unit_price: roundRupiah(row.unit_price),
    modifiers: modifiersOf(row.modifiers),
  }));
  return groupBy(items, (item) => item.reservation_id);
}

/** Where the pre-order stands, with the bill that counts. */
export function preOrderState({ status, nota_id, order_id, order_status }: PreOrderRow): PreOrderState {
  // The joined bill goes before the stored order_id. When order_id names a bill that this database
  // lacks, nota_id is null and order_id stands in, so the state still carries a bill id. An empty
  // order_id becomes null.
  const state = { status, order_id: nota_id ?? (order_id || null), order_status };
  return { ...state, status: derivePreOrderStatus(state) };
}

function toDpPreOrder(row: PreOrderRow, items: DpPreOrderItem[] = []): DpPreOrder {
  const { id, outlet_id, customer_name, customer_phone, notes, deposit_method, dp_alasan, created_at } = row;
  const total = roundRupiah(row.total_dipesan);
  const deposit = roundRupiah(row.deposit_amount);
  // With a total of 79,700 and a deposit of 10,000, sisa is 69,700; a deposit above the total
  // gives 0 instead of a negative amount. The status comes from preOrderState, so callers get the
  // derived one and not the column as stored.
  return {
    id,
    outlet_id,
    customer_name,
    customer_phone,
    notes,
    deposit_method,
    dp_alasan,
    created_at,
    ...preOrderState(row),
    tanggal_ambil: row.reservation_date.slice(0, 10),
    jam_ambil: row.arrival_time.slice(0, 5),
    order_number: row.order_number,
    subtotal: roundRupiah(row.subtotal_dipesan),
    service: roundRupiah(row.service_dipesan),
    pajak: roundRupiah(row.pajak_dipesan),
    pembulatan: roundRupiah(row.pembulatan_dipesan),
    total,
    deposit_amount: deposit,
    sisa: Math.max(0, total - deposit),
    dp_nasib: row.dp_nasib,
    items,
  };
}

/**
 * Text that isn't JSON, or JSON that isn't an array, gives an empty list, so one unreadable item
 * doesn't keep the rest of a list from loading.
 */
function modifiersOf(text: string): ChosenModifier[] {
  try {
    const modifiers: unknown = JSON.parse(text || '[]');
    return Array.isArray(modifiers) ? (modifiers as ChosenModifier[]) : [];
  } catch {
    return [];
  }
}
