/*
 * Sells a bundle, changes what the menu says is in it, and checks that the order still gives the
 * contents from the time of sale. Both readers of sold bundles are covered: the contents by order
 * line, and the lines that stock moves by, for a whole order and for a part of it.
 */
import { expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter } from '#test/sale';
import { getFirst } from '@/db/database';
import type { Tables } from '@/db/rows';
import { saveOrder } from '@/services/order/pay/save-paid';
import { saveBundleComponents } from './bundles';
import { expandOrderLinesForStock, loadOrderBundleContents } from './sold-bundles';

test('a sold bundle keeps its contents when the menu changes', async () => {
  await openTestDatabase({ sample: true });
  const counter = await openCounter();
  const item = async (name: string) =>
    (await getFirst<Tables['menu_items']>('SELECT * FROM menu_items WHERE name = ?', [name]))!;
  const [bundle, rice, tea, toast] = await Promise.all(
    ['Paket Hemat A', 'Nasi Goreng Spesial', 'Es Teh Manis', 'Roti Bakar'].map(item),
  );
  // Tea is saved before rice, and the expectations below count on that order. The half portion
  // shows that quantities needn't be whole.
  await saveBundleComponents(
    bundle!.id,
    [
      { child_item_id: tea!.id, quantity: 0.5 },
      { child_item_id: rice!.id, quantity: 2 },
    ],
    counter.owner,
  );
  const [single, template] = await cartOf(3, 2);
  const price = bundle!.base_price;
  // The second cart line is turned into the bundle and keeps its quantity of 2, at the bundle's
  // own price.
  const sold = {
    ...template!,
    menu_item_id: bundle!.id,
    name: bundle!.name,
    unit_price: price,
    base_unit_price: price,
  };
  const { orderId } = await saveOrder(cashSale(counter, [single!, sold]));
  // From here on the menu has only toast in the bundle. Toast must not appear in any result below.
  await saveBundleComponents(bundle!.id, [{ child_item_id: toast!.id, quantity: 1 }], counter.owner);

  const line = (await getFirst<{ id: string }>(
    'SELECT id FROM order_items WHERE order_id = ? AND menu_item_id = ?',
    [orderId, bundle!.id],
  ))!;
  const contents = await loadOrderBundleContents(orderId);
  expect([...contents.keys()]).toEqual([line.id]);
  expect(contents.get(line.id)).toMatchObject([
    { name: 'Es Teh Manis', quantity: 0.5 },
    { name: 'Nasi Goreng Spesial', quantity: 2, child_item_id: rice!.id },
  ]);
  // Two bundles were sold, so tea moves 0.5 × 2 = 1 and rice 2 × 2 = 4. The bundle itself has no
  // line.
  expect(await expandOrderLinesForStock(orderId)).toEqual([
    { item_id: single!.menu_item_id, quantity: 3, variant_id: null },
    { item_id: tea!.id, quantity: 1, variant_id: null },
    { item_id: rice!.id, quantity: 4, variant_id: null },
  ]);
  // Where only part of the order moves, lines that aren't named stay.
  expect(await expandOrderLinesForStock(orderId, new Map([[line.id, 1]]))).toMatchObject([
    { item_id: tea!.id, quantity: 0.5 },
    { item_id: rice!.id, quantity: 2 },
  ]);
});
