import { QueryClient } from '@tanstack/react-query';
import { expect, test } from 'vitest';
import { getFirst } from '@/db/database';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';
import { openTestDatabase } from '#test/database';
import { cartOf, openCounter } from '#test/sale';
import { storeBill } from './store-bill';

test('a phone number that the cashier has taken out again is not kept on the bill', async () => {
  await openTestDatabase({ sample: true });
  const { outlet, seller, levelId } = await openCounter();
  await useAppStore.getState().hydrateFromDb();
  useAuthStore.setState({ currentUser: await getFirst('SELECT * FROM users WHERE id = ?', [seller]) });
  useCartStore.setState({
    items: await cartOf(1),
    orderType: 'takeaway',
    priceLevelId: levelId,
    customerPhone: '0812',
  });
  await storeBill(new QueryClient(), undefined, { nama: 'Wayan', hp: '', pusat: null });
  expect(
    await getFirst('SELECT customer_name, customer_phone FROM orders WHERE outlet_id = ?', [outlet.id]),
  ).toEqual({ customer_name: 'Wayan', customer_phone: null });
});
