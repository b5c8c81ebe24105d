/*
 * Picks random cart lines for a simulated cashier and prices them through the app itself. Lines
 * start as copies of menu dishes or bundles; some are then refined in place with a note, an option
 * and a discount. Pricing is a separate step that takes the finished lines and hands back new ones
 * along with the discount on the whole order.
 */
import {
  unitPriceWithModifiers,
  type AppliedDiscount,
  type CartLine,
  type ChosenModifier,
} from '@/lib/order/cart-line';
import type { BillContent, BillToPrice } from '@/services/order/price/price-bill';
import type { Cashier } from './cashier';
import type { App } from './program';

/** What guests order: plain dishes, bundles, and some as they like them. */
export async function anyDishes(cashier: Cashier): Promise<CartLine[]> {
  const { tablet, world } = cashier;
  const { app } = tablet;
  const menu = [...(await app.cartOf(1, 1, 1, 1, 1)), ...(await bundlesOf(app))];
  const lines = Array.from({ length: 1 + world.random(3) }, () => {
    // The same dish can be drawn twice, so each copy gets its own line_id. The copy is shallow,
    // which is enough because refine replaces fields and doesn't change the arrays inside them.
    const dish = menu[world.random(menu.length)]!;
    return { ...dish, line_id: app.newId(), quantity: 1 + world.random(4) };
  });
  for (const line of lines) if (world.random(3) === 0) await refine(cashier, line);
  return lines;
}

/** The dishes at the prices and promotions of now, with what the guests get free; those of a saved bill as it has them. */
export async function priced(
  { tablet, counter }: Cashier,
  { saved = null, ...bill }: Partial<BillToPrice> & BillContent,
): Promise<{ items: CartLine[]; orderDiscount: AppliedDiscount | null }> {
  const { nowHere, priceBill, readOffers } = tablet.app;
  // The bill is spread last, so a price level it brings along wins over the counter's.
  const sale = { priceLevelId: counter.levelId, saved, ...bill };
  const { items, orderDiscount } = priceBill(sale, await readOffers(), nowHere());
  return { items: [...items], orderDiscount };
}

export function discountOf(amount: number): AppliedDiscount {
  const given = { source: 'manual', value_type: 'nominal', label: 'Diskon' } as const;
  return { ...given, value: amount, amount, promotion_id: null, voucher_id: null, approved_by: null };
}

export async function bundlesOf(app: App): Promise<CartLine[]> {
  const [plain] = await app.cartOf(1);
  const rows = await app.query<{ id: string; name: string; base_price: number }>(
    'SELECT id, name, base_price FROM menu_items WHERE is_bundle = 1 AND is_active = 1 ORDER BY id',
  );
  // All else comes from the plain line, its line_id too: whoever puts several bundles in one cart
  // must give them new ids, as anyDishes does.
  return rows.map(({ id, name, base_price: price }) => ({
    ...plain!,
    menu_item_id: id,
    name,
    base_unit_price: price,
    unit_price: price,
  }));
}

async function refine(cashier: Cashier, line: CartLine): Promise<void> {
  const options = await optionsOf(cashier.tablet.app, line.menu_item_id);
  const option = cashier.one(options);
  line.notes = 'Jangan pedas';
  line.modifiers = option ? [option] : [];
  // Must follow the choice of modifiers, since the price is worked out from them.
  line.unit_price = unitPriceWithModifiers(line.base_unit_price, line.modifiers);
  if (cashier.world.random(3) === 0) line.discount = discountOf(500);
}

export function optionsOf(app: App, itemId: string): Promise<ChosenModifier[]> {
  return app.query(
    `SELECT modifier_id, id AS option_id, name AS option_name, price FROM modifier_options
     WHERE is_active = 1 AND modifier_id IN (SELECT modifier_id FROM item_modifiers WHERE item_id = ?)
     ORDER BY id`,
    [itemId],
  );
}
