/*
 * Takes a cart as an order for another day, with or without a deposit, and works out what it would
 * cost. Facts are read first; order and priceCart then decide on them without reading more and
 * throw on what can't be accepted. The preview in validateDpPreOrderItems and the real write share
 * readPrices and priceCart, so both apply the same rules to the cart. The tariff and the sums are
 * stored with the reservation, because the later bill is made from them and not from the menu of
 * that day.
 */
import { queryOptions } from '@tanstack/react-query';
import { logAction } from '@/db/audit';
import { writeChecked, type CheckedChange } from '@/db/checked-change';
import { readOutlet } from '@/db/current-outlet';
import { bacaSerentak, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { validateDpPreOrderForm, type DpPreOrderForm } from '@/lib/floor/pre-order';
import { defaultPriceLevel } from '@/lib/menu/price-levels';
import type { DebtPaymentMethod } from '@/lib/money/debt-payment';
import {
  calculateOrderTotals,
  positiveOrZero,
  ROUNDING_MODES,
  roundRupiah,
  type OrderTotals,
  type RoundingMode,
} from '@/lib/money/order-totals';
import { isValidQty } from '@/lib/money/quantity';
import type { CartLine } from '@/lib/order/cart-line';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { nowIso, todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { readPeople } from '@/services/accounts/rights/person';
import { assertMayManageReservations } from '@/services/accounts/rights/reservations';
import { listPriceLevels } from '@/services/menu/price-level.service';
import { assertItemPricesAuthoritative } from '@/services/order/price/authoritative-prices';
import { readMenu, type MenuFacts } from '@/services/order/ground/menu-facts';
import type { LockedTariff } from '@/services/order/price/tariff';
import {
  DP_MUTATION_KIND,
  dpCashInMutationId,
  putIntoDrawer,
  readDepositDrawer,
  tellReservation,
  type DepositDrawer,
} from './deposit-decision';
import { listDpPreOrders } from './dp-pre-order';

export const PESAN_DP_TUNAI_BUTUH_SHIFT =
  'DP tunai butuh shift yang sedang terbuka di outlet ini. Buka shift dulu atau terima DP-nya lewat QRIS, transfer atau EDC.';

export interface PreOrderCart {
  outletId: string;
  items: readonly CartLine[];
  priceLevelId: string | null;
}

export interface DpPreOrderInput extends PreOrderCart, DpPreOrderForm {
  userId: string;
  customerPhone: string;
  customerId: string | null;
  notes: string;
  metodeDp: DebtPaymentMethod | null;
}

export interface PreOrderValidation {
  totals: OrderTotals;
  /**
   * Without the order id, as no bill exists yet. The values go into the snapshot columns of the
   * reservation.
   */
  tarif: Omit<LockedTariff, 'orderId'>;
  levelId: string | null;
  /** With the taxes and charges that the menu asks for now. */
  items: CartLine[];
}

export const dpPreOrdersQuery = (filter: Parameters<typeof listDpPreOrders>[0]) =>
  queryOptions({
    queryKey: ['pre-orders', filter],
    queryFn: () => listDpPreOrders(filter),
  });

/** What the cart would cost for another day, told once for each of its states. */
export const cartPreOrderQuery = (cart: PreOrderCart) =>
  queryOptions({
    queryKey: ['pre-order-totals', cart],
    queryFn: () => validateDpPreOrderItems(cart),
    retry: false,
    gcTime: 0,
  });

/** Keeps the cart as an order to be fetched later, at today's prices. Returns its id. */
export async function createDpPreOrder(input: DpPreOrderInput): Promise<string> {
  const { userId, outletId, tanggalAmbil, dp, items } = input;
  const id = newId();
  // Without a deposit the method is dropped, even if the form still holds one, so nothing is
  // stored or told as paid by it.
  const metodeDp = dp > 0 ? input.metodeDp : null;
  // Rights, form and prices are judged on facts read for this write, not on an earlier preview,
  // which may be out of date by now.
  const { total, shiftId } = await writeChecked(
    (read) => readOrdering(read, input),
    (facts) => order(facts, id, { ...input, metodeDp }),
  );
  // Comes after the write, so a refused pre-order leaves no such entry. It isn't awaited: the
  // caller gets the id without waiting for the log.
  void logAction({
    category: 'order',
    action: 'pesanan_dp_catat',
    userId,
    targetType: 'reservation',
    targetId: id,
    detail: { total, dp, metodeDp, tanggalAmbil, barang: items.length },
  });
  const money = {
    amount: dp,
    reason: 'dp_tunai',
    note: `DP: ${input.customerName.trim()}`,
    shiftId,
  } as const;
  tellReservation({ id, outlet_id: outletId, deposit_method: metodeDp }, userId, money);
  return id;
}

/** What the cart would cost as a pre-order. Refuses what can't be ordered so. */
export async function validateDpPreOrderItems(cart: PreOrderCart): Promise<PreOrderValidation> {
  return priceCart(await bacaSerentak((read) => readPrices(read, cart)), cart);
}

interface Prices {
  outlet: Tables['outlets'] | null;
  /** On which the outlet's sales start. */
  levelId: string | null;
  /**
   * Prices and names for the dishes in the cart, read at the cart's own price level. priceCart
   * later refuses a cart whose level isn't levelId.
   */
  menu: MenuFacts;
}
type OrderingFacts = Prices & { person: StaffActor | null; drawer: DepositDrawer };

async function readPrices(read: Query, { outletId, items, priceLevelId }: PreOrderCart): Promise<Prices> {
  const [outlet, levels, menu] = await Promise.all([
    readOutlet(outletId, read),
    listPriceLevels(outletId, read),
    readMenu(read, items, priceLevelId),
  ]);
  return { outlet, levelId: defaultPriceLevel(levels, outletId)?.id ?? null, menu };
}

async function readOrdering(read: Query, input: DpPreOrderInput): Promise<OrderingFacts> {
  const { userId, outletId } = input;
  const [prices, people, drawer] = await Promise.all([
    readPrices(read, input),
    readPeople(read, [userId]),
    readDepositDrawer(read, userId, outletId),
  ]);
  // One person is asked for, and null means that nobody was found; the rights check in order gets
  // it as it is.
  return { ...prices, person: people(userId), drawer };
}

function order(
  facts: OrderingFacts,
  id: string,
  input: DpPreOrderInput,
): CheckedChange<{ total: number; shiftId: string | null }> {
  const { person, outlet, drawer, menu } = facts;
  // The right comes first, so somebody who may not manage reservations is told that, and not what
  // is wrong with the form.
  assertMayManageReservations(person, outlet);
  const problem = validateDpPreOrderForm(input, todayWib());
  if (problem) throw new Error(problem);
  const { totals, tarif, levelId, items } = priceCart(facts, input);
  const { dp, metodeDp, userId } = input;
  // Can be checked only after pricing, since the total isn't known before. A deposit equal to the
  // total is accepted and leaves nothing to pay at pickup.
  if (dp > totals.total) throw new Error('DP tidak boleh melebihi total pesanan.');
  const now = nowIso();
  const name = input.customerName.trim();
  // The id of the cash movement is derived from that of the reservation, which ties the two
  // together. A cash deposit with no open shift is refused here with the message given.
  const cash = putIntoDrawer(
    drawer,
    {
      id: dpCashInMutationId(id),
      amount: dp,
      method: metodeDp,
      description: `DP: ${name}`,
      userId,
      kind: DP_MUTATION_KIND,
    },
    PESAN_DP_TUNAI_BUTUH_SHIFT,
  );
  // The reservation, its items and the cash movement go out as one list, the reservation before
  // the items that refer to it. deposit_paid_at is set only when there is a deposit.
  return {
    obstacles: cash.obstacles,
    statements: [
      insertRow('dining_reservations', {
        id,
        outlet_id: input.outletId,
        jenis: 'pesanan',
        customer_name: name,
        customer_phone: input.customerPhone.trim() || null,
        customer_id: input.customerId,
        party_size: 1,
        reservation_date: input.tanggalAmbil,
        arrival_time: input.jamAmbil,
        grace_period_minutes: 15,
        notes: input.notes.trim() || null,
        deposit_amount: dp,
        deposit_method: metodeDp,
        deposit_paid_at: dp > 0 ? now : null,
        price_level_id: levelId,
        tax_type_snapshot: tarif.tax_type,
        tax_rate_snapshot: tarif.tax_rate,
        service_charge_rate_snapshot: tarif.service_charge_rate,
        price_mode_snapshot: tarif.price_mode,
        rounding_mode_snapshot: tarif.rounding_mode,
        rounding_to_snapshot: tarif.rounding_to,
        subtotal_dipesan: totals.subtotal,
        service_dipesan: totals.serviceChargeAmount,
        pajak_dipesan: totals.taxAmount,
        pembulatan_dipesan: totals.roundingAmount,
        total_dipesan: totals.total,
        status: 'confirmed',
        created_at: now,
        created_by: userId,
      }),
      ...items.map((line, urutan) => insertRow('reservasi_barang', itemRow(line, menu, id, urutan, now))),
      ...cash.statements,
    ],
    result: { total: totals.total, shiftId: drawer.shiftId },
  };
}

function itemRow(
  line: CartLine,
  menu: MenuFacts,
  reservationId: string,
  urutan: number,
  now: string,
): Partial<Tables['reservasi_barang']> {
  // Names come from the menu, and the dish falls back to the cart's name if the menu has none.
  // They are stored as text, so the pre-order stays readable after a dish is renamed. urutan is
  // the place in the cart counted from 0, by which the items are read back in order.
  return {
    id: newId(),
    reservation_id: reservationId,
    urutan,
    menu_item_id: line.menu_item_id,
    variant_id: line.variant_id || null,
    item_name: menu.items.get(line.menu_item_id)?.name ?? line.name,
    variant_name: menu.variants.get(line.variant_id ?? '')?.name ?? null,
    unit_price: line.unit_price,
    quantity: line.quantity,
    satuan: line.satuan || null,
    notes: line.notes?.trim() || null,
    is_taxable: line.is_taxable,
    is_service_charged: line.is_service_charged,
    modifiers: JSON.stringify(
      line.modifiers.map(({ modifier_id, option_id, option_name, price }) => ({
        modifier_id,
        option_id,
        option_name,
        price: roundRupiah(price),
      })),
    ),
    created_at: now,
  };
}

function priceCart({ outlet, levelId, menu }: Prices, cart: PreOrderCart): PreOrderValidation {
  // Promotions go first. A cart of nothing but gifts thus counts as empty, and a discount still
  // present afterwards was given by a person.
  const ordered = withoutPromotions(cart.items);
  if (ordered.length === 0) throw new Error('Pilih paling sedikit satu barang.');
  if (ordered.some((line) => (line.discount?.amount ?? 0) > 0)) {
    throw new Error('Pesanan ber-DP tidak bisa membawa diskon. Hapus dulu diskonnya dari keranjang.');
  }
  // Looks at the whole cart, gift lines included, and judges each quantity by its unit: 0.5 of
  // something sold by the piece is refused, while goods by weight or length may have up to three
  // decimals.
  if (!cart.items.every((line) => isValidQty(line.quantity, line.satuan))) {
    throw new Error(
      'Jumlah tiap barang paling sedikit 1, atau paling banyak 3 angka di belakang koma untuk barang per kg atau meter.',
    );
  }
  // An empty level counts as null, so a cart without a level matches an outlet that has no default
  // one.
  if ((cart.priceLevelId || null) !== levelId) {
    throw new Error(
      'Pesanan ber-DP memakai level harga bawaan outlet. Kembalikan level harga keranjang ke bawaan.',
    );
  }
  // Refuses prices that don't match the menu. From here on the returned lines are used, not those
  // of the cart.
  const items = assertItemPricesAuthoritative(ordered, menu);
  // A single line may cost 0; it is the total further down that has to be more than that.
  if (!items.every((line) => Number.isInteger(line.unit_price) && line.unit_price >= 0)) {
    throw new Error('Harga barang harus rupiah bulat.');
  }
  if (!outlet) throw new Error('Outlet tidak ditemukan.');
  const tarif = outletTariff(outlet);
  const totals = calculateOrderTotals(items, tarif);
  // Whole rupiah that add up are what the totals always give; only a cart that costs nothing is left.
  if (totals.total <= 0) throw new Error('Total pesanan harus lebih dari nol.');
  return { totals, tarif, levelId, items };
}

/** What promotions give today isn't promised for another day; what people have given is theirs to take back. */
export function withoutPromotions(items: readonly CartLine[]): CartLine[] {
  // Changed lines are copies, so the cart that was passed in keeps its discounts and gifts.
  return items
    .filter(({ added_by_promo }) => !added_by_promo)
    .map((line) => (line.discount?.source === 'promo' ? { ...line, discount: null } : line));
}

/** The outlet's tariff in the one form in which a later bill can rely on it. */
function outletTariff(outlet: Tables['outlets']): Omit<LockedTariff, 'orderId'> {
  // Values that a later calculation couldn't repeat are replaced before they are stored: an
  // unknown rounding mode becomes 'off', a price mode other than 'include' becomes 'exclude', and
  // the rounding step becomes whole rupiah. The totals are worked out with the same cleaned
  // values, so the stored sums and the snapshot agree; a pre-order whose sums can't be reproduced
  // is refused when it is served.
  const { rounding_mode: mode } = outlet;
  return {
    tax_type: outlet.tax_type,
    tax_rate: positiveOrZero(outlet.tax_rate),
    service_charge_rate: positiveOrZero(outlet.service_charge_rate),
    price_mode: outlet.price_mode === 'include' ? 'include' : 'exclude',
    rounding_mode: ROUNDING_MODES.includes(mode as RoundingMode) ? mode : 'off',
    rounding_to: roundRupiah(positiveOrZero(outlet.rounding_to)),
  };
}
