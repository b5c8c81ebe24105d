/*
 * Checks against a real saved bill what counts as unsaved in a cart, and what losing it would
 * cost. Both tests keep the cart, open the bill again from the database and compare the cart with
 * that snapshot.
 */
import { expect, test } from 'vitest';
import { getFirst } from '@/db/database';
import { unsavedSubtotal, type AppliedDiscount } from '@/lib/order/cart-line';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { useCartStore } from '@/stores/cart.store';
import { keepCart, startSale } from '#test/cashier';
import { hasUnsavedEntries } from './unsaved-changes';

test('a discount, a note or a technician that only the cart has is told from what its bill has saved', async () => {
  await startSale([2], { customerName: 'Ratna' });
  const cart = useCartStore.getState;
  await keepCart();
  const { id } = (await getFirst<{ id: string }>('SELECT id FROM orders'))!;
  const isSaved = () => !hasUnsavedEntries(cart());

  // Without a saved bill `hasUnsavedEntries` answers false whatever the cart holds, so the bill
  // has to be opened first.
  cart().hydrateFromOrder(await resumeOrderToCart(id));
  expect(isSaved()).toBe(true);
  const { line_id } = cart().items[0]!;
  // One `line_id` serves all rounds, so it has to survive saving and reopening.
  for (const change of [
    () => cart().setOrderDiscount(TEN_OFF),
    () => cart().setItemDiscount(line_id, TEN_OFF),
    () => cart().updateItemNote(line_id, 'Tanpa gula'),
    () => cart().setItemTeknisi(line_id, 'joko'),
    () => cart().setNotes('Alergi kacang'),
  ]) {
    change();
    expect(isSaved()).toBe(false);
    await keepCart();
    cart().hydrateFromOrder(await resumeOrderToCart(id));
    expect(isSaved()).toBe(true);
  }
});

test('what a cart would lose costs what its new portions cost, less the discount on them', async () => {
  await startSale([2], { customerName: 'Ratna' });
  const cart = useCartStore.getState;
  const price = cart().items[0]!.unit_price;
  const lost = () => unsavedSubtotal(cart().items);
  expect(lost()).toBe(2 * price);
  cart().setItemDiscount(cart().items[0]!.line_id, {
    ...TEN_OFF,
    value_type: 'nominal',
    value: 600,
    amount: 600,
  });
  // Nothing is saved yet, so both portions count and the 600 comes off once.
  expect(lost()).toBe(2 * price - 600);
  await keepCart();
  const { id } = (await getFirst<{ id: string }>('SELECT id FROM orders'))!;
  cart().hydrateFromOrder(await resumeOrderToCart(id));
  expect(lost()).toBe(0);
  // What is weighed stays one line.
  expect(unsavedSubtotal([{ ...cart().items[0]!, quantity: 3, satuan: 'kg' }])).toBe(price - 200);
  // Here the added portion counts at full price, without a share of the discount. The weighed line
  // above spreads its 600 over 3 units, so the one new unit carries 200 of it.
  cart().updateQty(cart().items[0]!.line_id, 3);
  expect(lost()).toBe(price);
});

const TEN_OFF: AppliedDiscount = {
  source: 'manual',
  value_type: 'percent',
  value: 10,
  amount: 995.5,
  label: '',
  promotion_id: null,
  voucher_id: null,
  approved_by: null,
};
