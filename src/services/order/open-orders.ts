/*
 * Keeps carts as unpaid bills and turns saved bills back into carts. Saving runs its checks and
 * lookups first, then collects the statements and hands them to commitSale as one list. Resuming
 * reads the lines, modifiers and discounts of a bill and rebuilds the cart from them; reading one
 * bill goes through the same code as reading many, so both give the same shape. A rebuilt cart
 * line keeps the id of its order_items row as line_id, which ties the cart to what is stored.
 */
import type { OrderType } from '@/lib/order/order-values';
import { logAction } from '@/db/audit';
import { query, type BatchStatement } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import type { Tables } from '@/db/rows';
import { insertRow, marks, updateQuietly, updateRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import type { AppliedDiscount, CartLine, ChosenModifier } from '@/lib/order/cart-line';
import { groupBy } from '@/lib/group-by';
import { sumLineNet } from '@/lib/money/order-totals';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { findActiveCustomer } from '@/services/customers/customer.service';
import { ALASAN_HADIAH_PROMO } from './withdrawn-gifts';
import { withOwnApprovals } from './checkout-checks';
import { DpSudahTerpakai, commitSale } from './commit-sale';
import { prepareCostSnapshots } from './cost-snapshots';
import { readLineChildren } from './line-children';
import { belumLunas, getOrderOrFail } from './money-rules';
import { newLinesStatements } from './new-lines';
import { newOrderColumns, priceLevelAuditStatement, type NewOrderInput } from './new-order';
import { nextOrderNumber } from './order-number';
import { discountStatements } from './order-statements';
import { assertDeliveryPartnerRules, periksaLevelHargaNota, periksaPecahanKeranjang } from './sale-rules';
import {
  bacaTarifBekuNota,
  readLockedTariff,
  resolveReservationDeposit,
  type LockedTariff,
  type SavedTariff,
} from './tariff';

export interface OpenOrderRequest extends NewOrderInput {
  /**
   * Used only when orderType is 'delivery'.
   */
  deliveryPartnerId: string | null;
  /** The tariff of a pre-order with a deposit, which locks the bill's prices. */
  kunciPesanan?: Omit<LockedTariff, 'orderId'>;
}

/** A saved bill in the form of the cart. */
export interface ResumedOrder {
  orderId: string;
  orderType: OrderType;
  tableId: string | null;
  reservationId: string | null;
  priceLevelId: string | null;
  deliveryPartnerId: string | null;
  customerName: string;
  customerPhone: string;
  customerAddress: string;
  customerId: string | null;
  notes: string;
  /**
   * When set, the lines keep the tax and service flags that were stored with them.
   */
  kunciHarga: LockedTariff | null;
  tarifTersimpan: SavedTariff | null;
  items: CartLine[];
  orderDiscount: AppliedDiscount | null;
  /** Ids of the discount rows that the cart shows. */
  potonganDimuat: string[];
  /**
   * Cancelled rows, and so not among `items`.
   */
  hadiahDitarik: CartLine[];
}

interface KeptOrder {
  orderId: string;
  localOrderNumber: string;
}

/** Stores the cart before it is paid, so that the kitchen can start. */
export async function saveOrderOpen(request: OpenOrderRequest): Promise<KeptOrder> {
  // `return await` keeps a rejection inside this try; a bare return would let it pass the catch.
  // The second attempt repeats every check and lookup and makes a new id, and if it fails too, the
  // error goes to the caller.
  try {
    return await keepOrder(request);
  } catch (error) {
    // Nobody has paid yet: the bill is kept all the same, without the deposit.
    if (error instanceof DpSudahTerpakai) return keepOrder(request);
    throw error;
  }
}

/**
 * The checks all come before the order number is asked for, so a cart that is refused never gets
 * that far. Nothing of the bill is written before commitSale.
 */
async function keepOrder(request: OpenOrderRequest): Promise<KeptOrder> {
  const { outletId, userId, orderType, kunciPesanan, tableId } = request;
  if (request.items.length === 0) throw new Error('Cart kosong.');
  await periksaPecahanKeranjang(request.items);
  // A partner id left over on an order of another type is dropped here. The rules, the price level
  // check and the order row below all go by partnerId.
  const partnerId = orderType === 'delivery' ? request.deliveryPartnerId : null;
  await assertDeliveryPartnerRules({ ...request, partnerId, atPayment: false });
  // A locked tariff already fixes the prices, so the level isn't checked and no price level entry
  // is audited. request.priceLevelId still reaches the order row through newOrderColumns.
  const level = kunciPesanan
    ? null
    : await periksaLevelHargaNota({
        ...request,
        approvedBy: request.priceLevelApprovedBy,
        member: request.memberHarga,
        partnerId,
      });
  const { reservationId, dp } = await resolveReservationDeposit(request);
  // The lock also seats the reservation. Without an id that UPDATE would match no row, and the
  // bill would hold locked prices that no pre-order backs.
  if (kunciPesanan && !reservationId) throw new Error('Pesanan untuk nota ini tidak ditemukan.');
  // If no customer is found, the bill is saved without customer_id but keeps the name, phone and
  // address from the request.
  const customer = await findActiveCustomer(request.customerId, outletId);
  // These lines and this discount replace those of the request for the costs, the line rows and
  // the discount row.
  const { items, orderDiscount } = await withOwnApprovals(userId, request.items, request.orderDiscount);
  const costs = await prepareCostSnapshots(items);
  const localOrderNumber = await nextOrderNumber(request.deviceCode);
  const orderId = newId();
  // One time for the order, its lines and the reservation, so that their timestamps agree.
  const now = nowIso();
  const lines = newLinesStatements({ orderId, items, costs, final: false, now });
  const audited = { orderId, userId, shiftId: request.shiftId, localOrderNumber };

  // The insert must stay ahead of the updates of the same order, which would otherwise match no
  // row and silently lose the locked tariff, the partner or the customer.
  const statements = [
    ...(level ? [priceLevelAuditStatement(level, audited)] : []),
    insertRow('orders', {
      ...newOrderColumns(request, { orderId, localOrderNumber, reservationId, deposit: dp, now }),
      status: 'open',
    }),
    ...(kunciPesanan ? priceLockStatements(orderId, reservationId, kunciPesanan, now) : []),
    ...(partnerId ? [updateRow('orders', orderId, { delivery_partner_id: partnerId })] : []),
    ...(customer ? [updateRow('orders', orderId, { customer_id: customer.id })] : []),
    ...lines.statements,
    ...discountStatements(orderId, orderDiscount, 'discount_order'),
    ...(tableId
      ? // The server reads a table's state from its bills.
        [updateQuietly('dining_tables', tableId, { status: 'occupied', current_order_id: orderId })]
      : []),
    ...lines.components,
  ];
  // The bill may be kept after its shift was closed; only money needs an open one.
  await commitSale({ orderId, outletId, shiftId: null, reservationId, deposit: dp }, statements);
  // Reached only when commitSale has succeeded, so a bill that failed to save is neither announced
  // nor logged as created.
  committed({ kind: 'saved', orderId, userId });
  // Not awaited: the caller gets the order number without waiting for the log entry.
  void logAction({
    category: 'order',
    action: 'create_open',
    userId,
    targetType: 'order',
    targetId: orderId,
    detail: { orderNumber: localOrderNumber, tableId, itemCount: items.length },
  });
  return { orderId, localOrderNumber };
}

/**
 * Refuses a bill that is no longer unpaid. Null texts become empty strings for the cart, the
 * reverse of what newOrderColumns does on saving.
 */
export async function resumeOrderToCart(orderId: string): Promise<ResumedOrder> {
  const order = await getOrderOrFail(orderId);
  if (!belumLunas(order.status)) throw new Error(`Order ini sudah selesai (status: ${order.status}).`);
  // TODO(printing): let kitchen printing adopt the order, so that later tickets print only what changes
  const content = await bacaIsiNota(orderId);
  // Decides which flags the lines carry: the stored ones under a lock, today's otherwise. In the
  // result `items` must stay after the `...content` spread, or the stored lines would overwrite
  // the adjusted ones.
  const kunciHarga = await readLockedTariff(orderId);
  return {
    orderId,
    orderType: order.order_type,
    tableId: order.table_id,
    reservationId: order.reservation_id,
    priceLevelId: order.price_level_id,
    deliveryPartnerId: order.delivery_partner_id,
    customerName: order.customer_name ?? '',
    customerPhone: order.customer_phone ?? '',
    customerAddress: order.customer_address ?? '',
    customerId: order.customer_id,
    notes: order.notes ?? '',
    ...content,
    items: kunciHarga ? content.items : await chargedAsToday(content.items),
    kunciHarga,
    tarifTersimpan: await bacaTarifBekuNota(orderId),
    hadiahDitarik: await listWithdrawnPromoGifts(orderId),
  };
}

/** Payment charges tax and service by today's menu; a cart that shows other totals could never be paid. */
async function chargedAsToday(items: readonly CartLine[]): Promise<CartLine[]> {
  // Several lines may hold the same dish, so each id is asked for once.
  const ids = [...new Set(items.map((line) => line.menu_item_id))];
  const menu = await query<Pick<Tables['menu_items'], 'id' | 'is_taxable' | 'is_service_charged'>>(
    `SELECT id, is_taxable, is_service_charged FROM menu_items WHERE id IN (${marks(ids)})`,
    ids,
  );
  const byId = new Map(menu.map((item) => [item.id, item]));
  return items.map((line) => {
    const item = byId.get(line.menu_item_id);
    // A dish that the menu no longer has keeps the flags stored with its line.
    if (!item) return line;
    // A null flag counts as charged, while a stored 0 stays 0 because `??` replaces only null and
    // undefined.
    return { ...line, is_taxable: item.is_taxable ?? 1, is_service_charged: item.is_service_charged ?? 1 };
  });
}

/** A bill's lines and order discount as the cart holds them. */
type BillContent = Pick<ResumedOrder, 'items' | 'orderDiscount' | 'potonganDimuat'>;

export async function bacaIsiNota(orderId: string): Promise<BillContent> {
  // The assertion holds because the map gets an entry for each id asked for, whether or not the
  // bill has rows.
  return (await readBillContents([orderId])).get(orderId)!;
}

/** Of many bills with as few questions as of one. */
export async function readBillContents(orderIds: readonly string[]): Promise<Map<string, BillContent>> {
  // The three reads don't depend on each other, so they run together. Cancelled lines are left
  // out, and null counts as not cancelled. The discount row of a cancelled line is still read, but
  // billContent finds no line for it and doesn't report its id. Sorting by rowid gives the cart a
  // stable order.
  const [rows, chosen, discounts] = await Promise.all([
    query<Tables['order_items']>(
      `SELECT * FROM order_items WHERE order_id IN (${marks(orderIds)}) AND COALESCE(cancelled, 0) = 0 ORDER BY rowid`,
      orderIds,
    ),
    readLineChildren('order_item_modifiers', ...orderIds),
    query<Tables['order_discounts']>(
      `SELECT * FROM order_discounts WHERE order_id IN (${marks(orderIds)}) ORDER BY rowid`,
      orderIds,
    ),
  ]);
  const rowsOf = groupBy(rows, (row) => row.order_id);
  const discountsOf = groupBy(discounts, (row) => row.order_id);
  // Goes by the ids asked for, not by the rows found: a bill without rows yields no items and a
  // null discount instead of being absent.
  return new Map(
    orderIds.map((id) => [id, billContent(rowsOf.get(id) ?? [], chosen, discountsOf.get(id) ?? [])]),
  );
}

function billContent(
  rows: readonly Tables['order_items'][],
  chosen: ReadonlyMap<string | null, Tables['order_item_modifiers'][]>,
  discounts: readonly Tables['order_discounts'][],
): BillContent {
  // If a line has two discount rows, the one with the higher rowid wins, since a Map keeps the
  // last value set for a key.
  const lineDiscounts = new Map(
    discounts.filter((row) => row.order_item_id).map((row) => [row.order_item_id, row]),
  );
  const potonganDimuat: string[] = [];
  const items = rows.map((row) => {
    const discount = lineDiscounts.get(row.id);
    if (discount) potonganDimuat.push(discount.id);
    return cartLineOf(row, (chosen.get(row.id) ?? []).map(cartModifier), discount);
  });
  // The cart holds one order discount, so one row is picked: line discounts are filtered out and
  // the lowest typeRank wins. With a 'discount_order' row (2) and a 'voucher' row (1), the voucher
  // is taken and the other is neither shown nor listed in potonganDimuat. Equal ranks keep their
  // rowid order, as the sort is stable.
  const ordered = discounts
    .filter((row) => !row.order_item_id && row.type !== 'discount_item')
    .toSorted((a, b) => typeRank(a.type) - typeRank(b.type))[0];
  // Listed even if withinLines then finds nothing left to discount and returns null.
  if (ordered) potonganDimuat.push(ordered.id);
  return {
    items,
    orderDiscount: ordered ? withinLines(appliedDiscount(ordered), items) : null,
    potonganDimuat,
  };
}

/** Dishes that the discount was reckoned on may have left the bill since, to be paid by themselves. */
function withinLines(discount: AppliedDiscount, items: readonly CartLine[]): AppliedDiscount | null {
  // Caps the discount at the net sum of the remaining lines. A discount of 20000 on lines now
  // worth 15000 becomes 15000, and with no lines left it becomes null. Only `amount` changes;
  // `value` and the label stay as they were.
  const amount = Math.min(discount.amount, sumLineNet(items));
  return amount > 0 ? { ...discount, amount } : null;
}

/** Gifts that were taken off the bill after the kitchen had made them; the promotion may grant them again. */
export async function listWithdrawnPromoGifts(orderId: string): Promise<CartLine[]> {
  // A status other than 'pending' is what marks a gift as made, and null counts as pending. The
  // reason must be one of ALASAN_HADIAH_PROMO, so gifts cancelled for other reasons don't appear.
  const rows = await query<Tables['order_items']>(
    `SELECT * FROM order_items WHERE order_id = ? AND cancelled = 1 AND added_by_promo IS NOT NULL
       AND COALESCE(status, 'pending') <> 'pending'
       AND cancel_reason IN (${marks(ALASAN_HADIAH_PROMO)}) ORDER BY rowid`,
    [orderId, ...ALASAN_HADIAH_PROMO],
  );
  // Modifiers aren't read here, so base_unit_price equals unit_price. The discount is cleared even
  // where the row has an amount.
  return rows.map((row) => ({ ...cartLineOf(row, []), discount: null, diproses: true }));
}

export interface ParkedOrder {
  id: string;
  local_order_number: string;
  order_type: OrderType;
  customer_name: string | null;
  customer_phone: string | null;
  total: number;
  created_at: string;
  /**
   * Counts the lines that aren't cancelled, not their quantities.
   */
  item_count: number;
}

/** Unpaid bills that aren't the current bill of a table. */
export function listParkedOrders(outletId: string): Promise<ParkedOrder[]> {
  // A table's current bill is the one its current_order_id names, if that is still unpaid, else
  // its oldest unpaid bill. With no such pointer and two unpaid bills from 10:00 and 11:00, the
  // first is left out and the second listed. Dine-in bills without a table and orders of other
  // types are listed in any case. UNPAID_STATUS_SQL is also pasted in after `kini.` and `awal.`,
  // so it must begin with a bare column name and stay a single condition.
  return query<ParkedOrder>(
    `SELECT id, local_order_number, order_type, customer_name, customer_phone, total, created_at,
       (SELECT COUNT(*) FROM order_items
        WHERE order_id = orders.id AND COALESCE(cancelled, 0) = 0) AS item_count
     FROM orders
     WHERE outlet_id = ? AND ${UNPAID_STATUS_SQL} AND NOT (
       order_type = 'dine_in' AND table_id IS NOT NULL AND id = COALESCE(
         (SELECT kini.id FROM dining_tables JOIN orders AS kini ON kini.id = dining_tables.current_order_id
          WHERE dining_tables.id = orders.table_id AND kini.${UNPAID_STATUS_SQL}),
         (SELECT awal.id FROM orders AS awal WHERE awal.table_id = orders.table_id
            AND awal.${UNPAID_STATUS_SQL} ORDER BY awal.created_at, awal.id LIMIT 1)))
     ORDER BY created_at DESC`,
    [outletId],
  );
}

function priceLockStatements(
  orderId: string,
  reservationId: string | null,
  tariff: Omit<LockedTariff, 'orderId'>,
  now: string,
): BatchStatement[] {
  // Copies the pre-order's tariff onto the bill and ties the reservation to it. The second
  // statement changes nothing if the reservation is of another kind or has left the states
  // 'confirmed' and 'seated'. One that is already seated matches too, and then gets this order's
  // id.
  return [
    updateRow('orders', orderId, {
      harga_terkunci: 1,
      tax_type_snapshot: tariff.tax_type,
      tax_rate_snapshot: tariff.tax_rate,
      service_charge_rate_snapshot: tariff.service_charge_rate,
      price_mode_snapshot: tariff.price_mode,
      rounding_mode_snapshot: tariff.rounding_mode,
      rounding_to_snapshot: tariff.rounding_to,
    }),
    {
      statement: `UPDATE dining_reservations SET status = 'seated', order_id = ?, updated_at = ?
        WHERE id = ? AND jenis = 'pesanan' AND status IN ('confirmed', 'seated')`,
      values: [orderId, now, reservationId],
    },
  ];
}

/**
 * A discount row takes precedence over the amount in the line itself. An amount above 0 without a
 * row becomes a manual discount, and otherwise the line has none.
 */
function cartLineOf(
  row: Tables['order_items'],
  modifiers: ChosenModifier[],
  discount?: Tables['order_discounts'],
): CartLine {
  const amount = row.discount_amount ?? 0;
  // The stored unit_price includes the modifiers, so they are subtracted to get the base: 25000
  // with modifiers of 3000 and 2000 gives 20000. `diproses` is present only on lines past
  // 'pending'. jumlah_tersimpan keeps the saved quantity beside `quantity`, which starts out equal
  // to it.
  return {
    line_id: row.id,
    menu_item_id: row.menu_item_id ?? '',
    variant_id: row.variant_id,
    name: row.name,
    base_unit_price: modifiers.reduce((price, modifier) => price - modifier.price, row.unit_price),
    unit_price: row.unit_price,
    quantity: row.quantity,
    satuan: row.satuan,
    modifiers,
    notes: row.notes,
    discount: discount ? appliedDiscount(discount) : amount > 0 ? manualDiscount(amount) : null,
    is_taxable: row.is_taxable ?? 1,
    is_service_charged: row.is_service_charged ?? 1,
    added_by_promo: row.added_by_promo,
    ...((row.status ?? 'pending') === 'pending' ? {} : { diproses: true as const }),
    jumlah_tersimpan: row.quantity,
    teknisi_id: row.teknisi_id,
  };
}

function cartModifier(row: Tables['order_item_modifiers']): ChosenModifier {
  return {
    modifier_id: row.modifier_id ?? '',
    option_id: row.option_id ?? '',
    option_name: row.option_name,
    price: row.price ?? 0,
  };
}

function appliedDiscount(row: Tables['order_discounts']): AppliedDiscount {
  // The voucher is tested first, so a row with both ids counts as a voucher.
  const source = row.voucher_id ? 'voucher' : row.promotion_id ? 'promo' : 'manual';
  // Anything but 'percent', null included, is read as a fixed amount.
  const value_type = row.value_type === 'percent' ? 'percent' : 'nominal';
  const { value, amount, promotion_id, voucher_id, approved_by } = row;
  const names = { manual: 'Diskon', promo: 'Promo', voucher: 'Voucher' };
  // A promotion of 10 percent reads "Promo -10%", one of a fixed amount just "Promo".
  const label = value_type === 'percent' ? `${names[source]} -${value}%` : names[source];
  return { source, value_type, value, amount, label, promotion_id, voucher_id, approved_by };
}

/** A line discount that came without a row of its own. */
function manualDiscount(amount: number): AppliedDiscount {
  return {
    source: 'manual',
    value_type: 'nominal',
    value: amount,
    amount,
    label: 'Diskon',
    promotion_id: null,
    voucher_id: null,
    approved_by: null,
  };
}

/**
 * The lower rank wins in billContent. Every type not named here, 'discount_order' among them,
 * ranks last.
 */
function typeRank(type: string): number {
  if (type === 'manual') return 0;
  return type === 'voucher' ? 1 : 2;
}
