/*
 * Decides which tax, service and rounding terms price an order, and guards orders whose price is
 * fixed by harga_terkunci. A locked order takes its terms from its own snapshot through
 * readLockedTariff, which throws while the snapshot is incomplete. For other orders resolveTariff
 * joins the valid parts of the snapshot with the outlet's tariff. The assert functions refuse an
 * edit or a changed cart by throwing the messages below. Nothing here writes to the database or
 * keeps state between calls.
 */
import type { CartLine } from '@/lib/order/cart-line';
import { ROUNDING_MODES, type RoundingMode, type Tariff, type TaxType } from '@/lib/money/order-totals';
import type { OrderRow } from '@/services/order/ground/order-row';
import { isDishOf, type StoredBill } from '@/services/order/ground/stored-bill';
import { isCalledOff } from '@/services/order/ground/deposit';

export const PESAN_HARGA_TERKUNCI =
  'Nota ini berasal dari pesanan ber-DP dan harganya sudah dikunci. Lunasi apa adanya, buat nota baru untuk tambahan atau batalkan dari menu Reservasi, tab Pesanan DP.';
export const PESAN_KUNCI_HARGA_BASI =
  'Pesanan nota ini sudah dibatalkan atau sudah diproses menjadi nota lain. Batalkan nota ini. Bila barangnya tetap diambil buat nota baru.';
export const PESAN_TARIF_KUNCI_BELUM_LENGKAP =
  'Nota pesanan ini belum lengkap di tablet ini. Tekan Sinkron lalu buka lagi notanya.';

export interface LockedTariff extends Tariff {
  orderId: string;
  tax_type: TaxType;
}
/** The tariff that an unlocked bill brought with it. */
export type SavedTariff = Tariff & { tax_type: TaxType | null };

type PriceLock = Pick<StoredBill, 'order' | 'reservation'>;

type Snapshot = Pick<
  OrderRow,
  | 'tax_type_snapshot'
  | 'tax_rate_snapshot'
  | 'service_charge_rate_snapshot'
  | 'price_mode_snapshot'
  | 'rounding_mode_snapshot'
  | 'rounding_to_snapshot'
>;

/**
 * Takes the override whole or not at all: a null field in it isn't filled from the outlet. Naming
 * the six fields keeps anything else the given object carries out of the result.
 */
export function pickTariff(outlet: Tariff, override?: Tariff | null): Tariff {
  const { tax_type, tax_rate, service_charge_rate, price_mode, rounding_mode, rounding_to } =
    override ?? outlet;
  return { tax_type, tax_rate, service_charge_rate, price_mode, rounding_mode, rounding_to };
}

export function resolveTariff(outlet: Tariff, locked: Tariff | null, order: Snapshot | null): Tariff {
  // A locked tariff wins outright. Otherwise one bad charge field, say a null service rate, drops
  // the whole snapshot, so both rates and the price mode come from one source.
  if (locked || !order || !hasValidCharges(order)) return pickTariff(outlet, locked);
  // Rounding falls back as a pair: an order with valid rates but no rounding mode keeps its rates
  // and takes both the mode and the step of the outlet.
  const rounding = hasValidRounding(order)
    ? { rounding_mode: order.rounding_mode_snapshot, rounding_to: order.rounding_to_snapshot }
    : { rounding_mode: outlet.rounding_mode, rounding_to: outlet.rounding_to };
  return {
    tax_type: order.tax_type_snapshot ?? outlet.tax_type,
    tax_rate: order.tax_rate_snapshot,
    service_charge_rate: order.service_charge_rate_snapshot,
    price_mode: order.price_mode_snapshot,
    ...rounding,
  };
}

export function savedTariff(outlet: Tariff, order: Snapshot | null): SavedTariff | null {
  // A null tax rate means that no tariff was saved. A rate of 0 is a saved one and goes on.
  if (!order || order.tax_rate_snapshot === null) return null;
  const tax_type = order.tax_type_snapshot ?? outlet.tax_type ?? null;
  return { ...resolveTariff(outlet, null, order), tax_type };
}

export function readLockedTariff(order: OrderRow): LockedTariff | null {
  if (order.harga_terkunci !== 1) return null;
  const tariff = tariffOfSnapshot(order);
  // Null already means "not locked" to the caller, so a lock with an incomplete tariff has to
  // throw instead.
  if (!tariff) throw new Error(PESAN_TARIF_KUNCI_BELUM_LENGKAP);
  return { orderId: order.id, ...tariff };
}

/** The tariff that a price was locked with; null while it isn't whole. */
export function tariffOfSnapshot(snapshot: Snapshot): Omit<LockedTariff, 'orderId'> | null {
  if (!hasValidCharges(snapshot) || !hasValidRounding(snapshot)) return null;
  // A missing tax type doesn't make the snapshot incomplete, unlike the other five fields: it
  // becomes 'pb1'.
  return {
    tax_type: snapshot.tax_type_snapshot || 'pb1',
    tax_rate: snapshot.tax_rate_snapshot,
    service_charge_rate: snapshot.service_charge_rate_snapshot,
    price_mode: snapshot.price_mode_snapshot,
    rounding_mode: snapshot.rounding_mode_snapshot,
    rounding_to: snapshot.rounding_to_snapshot,
  };
}

/** The order's price is locked, but its tariff hasn't arrived yet: it can't be priced here. */
export function lacksLockedTariff(order: OrderRow): boolean {
  return order.harga_terkunci === 1 && tariffOfSnapshot(order) === null;
}

/** The tariff that the unlocked order brought with it, or nothing: then the outlet's holds. */
export function bacaTarifBekuNota(order: OrderRow, outlet: Tariff | null): SavedTariff | null {
  return outlet && order.harga_terkunci !== 1 ? savedTariff(outlet, order) : null;
}

/** Whether the pre-order that locked the price was called off or became another bill. */
export function isPriceLockStale({ order, reservation }: PriceLock): boolean {
  if (order.harga_terkunci !== 1) return false;
  // A lock with no pre-order behind it counts as stale at once.
  if (!order.reservation_id) return true;
  // The reservation may not have arrived yet.
  if (!reservation) return false;
  const { order_id: taker } = reservation;
  // For order A, a reservation that isn't called off keeps the lock in force while its order_id is
  // unset or A; with B the lock is stale.
  return isCalledOff(reservation) || (Boolean(taker) && taker !== order.id);
}

/**
 * Refuses a locked order even when its lock is stale; assertPriceLockAllowsEdit lets the stale
 * ones pass.
 */
export function assertNotPriceLocked(order: OrderRow): void {
  if (order.harga_terkunci === 1) throw new Error(PESAN_HARGA_TERKUNCI);
}

export function assertPriceLockAllowsEdit(bill: PriceLock): void {
  if (bill.order.harga_terkunci === 1 && !isPriceLockStale(bill)) throw new Error(PESAN_HARGA_TERKUNCI);
}

/** A locked order is paid as it was ordered. Gives its lines, taxed as they were then, whatever the menu says. */
export function assertLockedCartUnchanged(bill: StoredBill, cart: readonly CartLine[]): CartLine[] {
  // An unlocked bill isn't stale, so it passes this line and is still compared with the cart
  // below.
  if (isPriceLockStale(bill)) throw new Error(PESAN_KUNCI_HARGA_BASI);
  const unmatched = new Map(bill.lines.filter((row) => row.cancelled !== 1).map((row) => [row.id, row]));
  // Equal sizes and the delete below make the match one to one. With stored rows a and b, a cart
  // of a and a passes this count, but its second a finds no row and is refused.
  if (unmatched.size === 0 || unmatched.size !== cart.length) throw new Error(PESAN_HARGA_TERKUNCI);
  return cart.map((line) => {
    const row = unmatched.get(line.line_id);
    unmatched.delete(line.line_id);
    // Unit prices may differ by up to 0.01, quantities not at all. A line with a discount above 0
    // or one added by a promo is refused even if the rest agrees.
    const same =
      row &&
      isDishOf(line, row) &&
      (row.variant_id || null) === (line.variant_id || null) &&
      Math.abs(row.unit_price - line.unit_price) <= 0.01 &&
      row.quantity === line.quantity &&
      modifierKey(bill.modifiers.get(line.line_id) ?? []) === modifierKey(line.modifiers) &&
      !(line.discount && line.discount.amount > 0) &&
      !line.added_by_promo;
    if (!same) throw new Error(PESAN_HARGA_TERKUNCI);
    // Only a stored 0 switches a flag off; null counts as 1.
    return {
      ...line,
      is_taxable: row.is_taxable === 0 ? 0 : 1,
      is_service_charged: row.is_service_charged === 0 ? 0 : 1,
    };
  });
}

function hasValidCharges(order: Snapshot): boolean {
  return (
    isPercentage(order.tax_rate_snapshot) &&
    isPercentage(order.service_charge_rate_snapshot) &&
    (order.price_mode_snapshot === 'include' || order.price_mode_snapshot === 'exclude')
  );
}

/**
 * A step of 0 is valid, and there is no upper limit.
 */
function hasValidRounding({ rounding_mode_snapshot: mode, rounding_to_snapshot: step }: Snapshot): boolean {
  return ROUNDING_MODES.includes(mode as RoundingMode) && isFiniteNumber(step) && step >= 0;
}

/**
 * Both ends count, so 0 and 100 pass. A numeric string fails, as nothing is converted.
 */
function isPercentage(value: unknown): boolean {
  return isFiniteNumber(value) && value >= 0 && value <= 100;
}

function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}

/**
 * Sorting makes the order of choice irrelevant, and rounding hides fractions in the price: b at
 * 2000 and a at 1500.4 give "a:1500|b:2000" either way round. Repeated options stay in the key, so
 * two of one option differ from one.
 */
function modifierKey(modifiers: readonly { option_id: string | null; price: number }[]): string {
  return modifiers
    .map(({ option_id, price }) => `${option_id ?? ''}:${Math.round(price)}`)
    .toSorted()
    .join('|');
}
