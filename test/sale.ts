import type { Role } from '@/lib/people/hak-akses';
import { readOutlet, resolveOutletId } from '@/db/current-outlet';
import { getFirst, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import type { CartLine } from '@/lib/order/cart-line';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import { defaultPriceLevel } from '@/lib/menu/price-levels';
import { newId } from '@/lib/uuid';
import { openShift } from '@/services/shift/open-shift';
import { listPriceLevels } from '@/services/menu/price-level.service';
import type { SaveOrderInput } from '@/services/order/pay/save-paid';

export interface Counter {
  outlet: Tables['outlets'];
  owner: string;
  /** Who holds the drawer and takes the money. */
  seller: string;
  /** The outlet's own price level. */
  levelId: string | null;
  shiftId: string;
}

/** A counter with an open drawer, on the sample business. */
export async function openCounter(openingCash = 100_000, role: Role = 'owner'): Promise<Counter> {
  const outlet = await outletHere();
  const [owner, seller] = [await userOf('owner'), await userOf(role)];
  const level = defaultPriceLevel(await listPriceLevels(outlet.id), outlet.id);
  await run('UPDATE users SET pin_hash = NULL');
  const shiftId = await openShift({
    userId: seller,
    outletId: outlet.id,
    name: 'Pagi',
    openingCash,
    notes: '',
    terimaWarisan: false,
    approvedBy: null,
  });
  return { outlet, owner, seller, levelId: level?.id ?? null, shiftId };
}

/** Where the tablet stands. */
export async function outletHere(): Promise<Tables['outlets']> {
  return (await readOutlet(await resolveOutletId()))!;
}

/** The sample business has one of each role. */
export async function userOf(role: Role): Promise<string> {
  return (await getFirst<{ id: string }>('SELECT id FROM users WHERE role = ?', [role]))!.id;
}

/**
 * New lines of the menu's plainest items, each at its own price. Whoever orders does so later than whatever came before:
 * a computer is quick enough for two bills within a millisecond, and then neither is the older one.
 */
export async function cartOf(...quantities: number[]): Promise<CartLine[]> {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1);
  const lines: CartLine[] = [];
  for (const [index, quantity] of quantities.entries()) {
    const item = (await getFirst<Tables['menu_items']>(
      'SELECT * FROM menu_items WHERE is_active = 1 AND is_bundle = 0 ORDER BY sort_order, name, id LIMIT 1 OFFSET ?',
      [index],
    ))!;
    lines.push({
      line_id: newId(),
      menu_item_id: item.id,
      variant_id: null,
      name: item.name,
      base_unit_price: item.base_price,
      unit_price: item.base_price,
      quantity,
      satuan: null,
      modifiers: [],
      notes: null,
      discount: null,
      is_taxable: item.is_taxable ?? 1,
      is_service_charged: item.is_service_charged ?? 1,
      added_by_promo: null,
      teknisi_id: null,
    });
  }
  return lines;
}

/** Makes the order's lines a game's rent, as the server sells it. */
export async function makeRent(orderId: string): Promise<void> {
  const [item, variant] = [newId(), newId()];
  await runBatch([
    insertRow('menu_items', { id: item, name: 'Sewa', base_price: 0, is_active: 0, jenis_item: 'jasa' }),
    insertRow('item_variants', { id: variant, item_id: item, name: 'Main', price: 0, is_active: 0 }),
    {
      statement: 'UPDATE order_items SET menu_item_id = ?, variant_id = ? WHERE order_id = ?',
      values: [item, variant, orderId],
    },
  ]);
}

/** A takeaway sale of these lines, paid with exactly enough cash. */
export function cashSale(
  { outlet, seller, levelId, shiftId }: Counter,
  items: CartLine[],
  changes: Partial<SaveOrderInput> = {},
): SaveOrderInput {
  const discounts = changes.orderDiscount ? [changes.orderDiscount] : [];
  const totals = calculateOrderTotals(items, outlet, discounts, changes.loyaltyDiscountAmount ?? 0);
  return {
    reservationId: null,
    dpLayar: null,
    outletId: outlet.id,
    userId: seller,
    shiftId,
    orderType: 'takeaway',
    tableId: null,
    priceLevelId: levelId,
    priceLevelApprovedBy: null,
    memberHarga: null,
    customerName: '',
    customerPhone: '',
    customerAddress: '',
    customerId: null,
    notes: '',
    items,
    totals,
    orderDiscount: null,
    loyaltyDiscountAmount: null,
    tipAmount: null,
    paymentMethodId: null,
    waiterId: null,
    loyaltyMemberId: null,
    loyalty: null,
    delivery: null,
    receivable: null,
    payment: { method: 'cash', cashTendered: totals.total, changeAmount: 0, proofImage: null },
    ...changes,
  };
}
