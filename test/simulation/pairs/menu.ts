import { unitPriceWithModifiers, type CartLine } from '@/lib/order/cart-line';
import { bundlesOf, discountOf, optionsOf } from '#test/simulation/dishes';
import type { App } from '#test/simulation/program';

/** What is special about one of Budi's dishes. */
export const TASTES = ['plain', 'at a discount', 'with an option', 'in a bundle', 'by weight'] as const;

/** What an item is on the menu that is put on the scales. */
export const BY_WEIGHT = { jual_pecahan: 1, satuan_jual: 'kg' };

/** Two dishes of Budi's, one of Ani's, one that each tablet sells besides, and one for guests at their phones. */
export async function dishesFor(app: App, taste: (typeof TASTES)[number]): Promise<CartLine[]> {
  const menu = await app.cartOf(2, 1, 2, 1, 1, 1, 1);
  const changes = await tasteOf(app, taste, menu[1]!);
  return menu.map((line, index) => (index === 1 ? { ...line, ...changes } : line));
}

async function tasteOf(
  app: App,
  taste: (typeof TASTES)[number],
  { menu_item_id: id, base_unit_price: price }: CartLine,
): Promise<Partial<CartLine>> {
  switch (taste) {
    case 'at a discount':
      return { discount: discountOf(500) };
    case 'with an option': {
      const modifiers = (await optionsOf(app, id)).slice(-1);
      return { modifiers, unit_price: unitPriceWithModifiers(price, modifiers), notes: 'Tanpa kacang' };
    }
    case 'in a bundle':
      return { ...(await bundlesOf(app))[0]!, quantity: 1 };
    case 'by weight':
      await app.run("UPDATE menu_items SET jual_pecahan = 1, satuan_jual = 'kg' WHERE id = ?", [id]);
      return { quantity: 1.25, satuan: 'kg' };
    default:
      return {};
  }
}
