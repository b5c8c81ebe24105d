import { expect, test } from 'vitest';
import { getFirst, run } from '@/db/database';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import { useCartStore } from '@/stores/cart.store';
import { startSale } from '#test/cashier';
import { storePayment } from './store-payment';

test.each([
  ['the buyer', 'budi', '0812'],
  ['somebody else', 'Bu Sri', null],
])("a debt of %s has no other person's phone number", async (_, name, customer_phone) => {
  const { outlet, seller } = await startSale([1], { customerName: 'Budi', customerPhone: '0812' });
  await run('UPDATE outlets SET payment_credit = 1');
  const totals = calculateOrderTotals(useCartStore.getState().items, outlet);
  const debtor = { customerId: null, name, phone: '', due: '' };
  const nothing = { memberBase: 0, deposit: 0, tip: 0, tippedId: null, deliveryFee: 0, received: 0 };
  const cart = useCartStore.getState();
  await storePayment(
    { cart, outletId: outlet.id, userId: seller, totals, debtor, toPay: totals.total, ...nothing },
    { method: 'credit' },
  );
  expect(await getFirst('SELECT customer_phone FROM receivables')).toEqual({ customer_phone });
});
