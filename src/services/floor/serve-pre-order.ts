/*
 * Turns a pre-order into an open takeaway bill at the prices stored with it. `readServing`
 * collects the facts in one reading, `billOf` judges them and rebuilds the lines and totals
 * without touching the database, and `saveOrderOpen` writes the result. A pre-order with the wrong
 * status, without items or with sums that differ from the stored ones throws before anything is
 * saved. Requests for the same reservation run one after the other.
 */
import { bacaSerentak, type Query } from '@/db/database';
import { derivedId } from '@/lib/derived-id';
import { calculateOrderTotals, roundRupiah, type OrderTotals } from '@/lib/money/order-totals';
import { createSequences } from '@/lib/one-at-a-time';
import type { CartLine } from '@/lib/order/cart-line';
import { dishName } from '@/lib/order/dish-name';
import { hearNewsFirst } from '@/services/central/hear-news';
import { saveOrderOpen, type KeptOrder } from '@/services/order/bill/keep-bill';
import { distinct, readRows } from '@/services/order/ground/menu-facts';
import { tariffOfSnapshot, type LockedTariff } from '@/services/order/price/tariff';
import { depositInUse, reservationChanged } from './deposit-decision';
import {
  loadPreOrderItems,
  preOrderState,
  getDpPreOrderRow,
  type DpPreOrderItem,
  type PreOrderRow,
} from './dp-pre-order';

export const PESAN_BARANG_PESANAN_BELUM_ADA =
  'Barang pesanan ini belum ada di tablet ini. Tekan Sinkron lalu coba lagi.';
/**
 * Also shown when no tariff can be had from the stored row, since there are no totals to compare
 * then.
 */
export const PESAN_HITUNGAN_PESANAN_BERUBAH =
  'Hitungan pesanan ini tidak sama dengan saat dipesan. Tekan Sinkron lalu coba lagi. Bila masih begini, proses pesanannya dari dasbor.';

/** A second tap waits, and then sees that the bill is there. */
const inSequence = createSequences();

/** Makes the bill of a pre-order that is being fetched, at the prices of the day on which it was ordered. */
export function processDpPreOrder(request: {
  reservationId: string;
  userId: string;
  shiftId: string | null;
}): Promise<KeptOrder> {
  const { reservationId, userId, shiftId } = request;
  // The reservation's id is the key, so pre-orders of other guests don't wait for this one.
  return inSequence([reservationId], async () => {
    // Must come before the reading, so that the status and items are judged with the news already
    // in.
    await hearNewsFirst();
    const facts = await bacaSerentak((read) => readServing(read, reservationId));
    const { items, totals, tariff } = billOf(facts);
    const { row, known, billId } = facts;
    // Totals and `kunciPesanan` come from the same tariff, and `reservationChanged` is built from
    // the very row that the bill was made of. A row read afresh here could differ from the one
    // that `billOf` has approved.
    return saveOrderOpen({
      orderId: billId,
      reservationId,
      outletId: row.outlet_id ?? '',
      userId,
      shiftId,
      orderType: 'takeaway',
      tableId: null,
      priceLevelId: known(row.price_level_id),
      priceLevelApprovedBy: null,
      memberHarga: null,
      deliveryPartnerId: null,
      customerName: row.customer_name,
      customerPhone: row.customer_phone ?? '',
      customerAddress: '',
      customerId: row.customer_id,
      notes: row.notes ?? '',
      items,
      totals,
      orderDiscount: null,
      waiterId: null,
      kunciPesanan: tariff,
      obstacles: [reservationChanged(row), depositInUse(reservationId)],
    });
  });
}

interface ServingFacts {
  row: PreOrderRow;
  /** The same on every tablet that serves it now. */
  billId: string;
  items: readonly DpPreOrderItem[];
  /** Null for what has been removed since, which a bill can't refer to. */
  known: (id: string | null) => string | null;
}

async function readServing(read: Query, id: string): Promise<ServingFacts> {
  const row = await getDpPreOrderRow(read, id);
  // A reservation whose items are not found gives an empty list here, which `billOf` turns into a
  // message to sync.
  const items = (await loadPreOrderItems([id], read)).get(id) ?? [];
  const options = items.flatMap(({ modifiers }) => modifiers.map(({ option_id }) => option_id));
  // COUNT returns a row even when nothing matches, which is why `calledOff!` holds below.
  const [calledOff] = await read<{ bills: number }>(
    "SELECT COUNT(*) AS bills FROM orders WHERE reservation_id = ? AND status = 'cancelled'",
    [id],
  );
  const found = await Promise.all([
    readRows(read, 'price_levels', distinct([row.price_level_id])),
    readRows(read, 'item_variants', distinct(items.map(({ variant_id }) => variant_id))),
    readRows(read, 'modifier_options', distinct(options)),
  ]);
  // The id follows from the reservation and the number of its cancelled bills. Repeating the
  // request gives the same id, as with '0' for the first bill. Once that is cancelled the count is
  // 1, so the next bill gets an id of its own and doesn't collide with the old one.
  const billId = derivedId(id, 'nota', String(calledOff!.bills));
  return {
    row,
    items,
    billId,
    // One lookup serves price levels, variants and options: an id passes when one of the three
    // results has it, and becomes null otherwise.
    known: (wanted) => (found.some((rows) => rows.has(wanted ?? '')) ? wanted : null),
  };
}

function billOf({ row, items, known }: ServingFacts): {
  items: CartLine[];
  totals: OrderTotals;
  tariff: Omit<LockedTariff, 'orderId'>;
} {
  const { status, order_status } = preOrderState(row);
  // Tested on its own first, because the next condition would catch it too, but with the message
  // that a bill was already made.
  if (status === 'cancelled') throw new Error('Pesanan ini sudah dibatalkan.');
  // A seated pre-order passes only when its bill was cancelled, so that it can be billed again.
  // With a bill in another state it counts as processed.
  if (status !== 'confirmed' && !(status === 'seated' && order_status === 'cancelled')) {
    throw new Error('Pesanan ini sudah diproses menjadi nota.');
  }
  if (items.length === 0) throw new Error(PESAN_BARANG_PESANAN_BELUM_ADA);
  const tariff = tariffOfSnapshot(row);
  const lines = items.map((item) => cartLineOf(item, known));
  // A missing tariff leaves `totals` empty, so the check below refuses it together with sums that
  // differ.
  const totals = tariff && calculateOrderTotals(lines, tariff);
  if (!totals || !isAsOrdered(totals, row)) throw new Error(PESAN_HITUNGAN_PESANAN_BERUBAH);
  return { items: lines, totals, tariff };
}

/**
 * The parts are compared as well as the total, since differences can cancel out: 1,000 more tax
 * and 1,000 less rounding give the same total. Equality is strict, so a stored null matches no
 * amount and the pre-order is refused.
 */
function isAsOrdered(totals: OrderTotals, row: PreOrderRow): boolean {
  return (
    totals.subtotal === row.subtotal_dipesan &&
    totals.serviceChargeAmount === row.service_dipesan &&
    totals.taxAmount === row.pajak_dipesan &&
    totals.roundingAmount === row.pembulatan_dipesan &&
    totals.total === row.total_dipesan
  );
}

function cartLineOf(item: DpPreOrderItem, known: ServingFacts['known']): CartLine {
  const { item_name, variant_name, unit_price } = item;
  // An option that was removed since loses its id but stays on the line with its price, or the sum
  // would no longer match the order.
  const modifiers = item.modifiers.map((modifier) => ({
    ...modifier,
    option_id: known(modifier.option_id) ?? '',
    price: roundRupiah(modifier.price),
  }));
  // The base price is worked out backwards, by taking the rounded modifiers off the stored unit
  // price: 25,000 with modifiers of 3,000 and 2,000 leaves 20,000. Only a stored 0 exempts a line
  // from tax or service charge; a missing value counts as 1.
  return {
    line_id: item.id,
    menu_item_id: item.menu_item_id,
    variant_id: known(item.variant_id),
    name: dishName({ name: item_name, variant_name }),
    base_unit_price: modifiers.reduce((rest, { price }) => rest - price, unit_price),
    unit_price,
    quantity: item.quantity,
    satuan: item.satuan,
    modifiers,
    notes: item.notes,
    discount: null,
    is_taxable: item.is_taxable === 0 ? 0 : 1,
    is_service_charged: item.is_service_charged === 0 ? 0 : 1,
    added_by_promo: null,
    teknisi_id: null,
  };
}
