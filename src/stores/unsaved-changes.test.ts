import { expect, test } from 'vitest';
import { getFirst } from '@/db/database';
import type { AppliedDiscount } from '@/lib/order/cart-line';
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

  cart().hydrateFromOrder(await resumeOrderToCart(id));
  expect(isSaved()).toBe(true);
  const { line_id } = cart().items[0]!;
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
