import { QueryClient } from '@tanstack/react-query';
import { beforeEach, expect, test } from 'vitest';
import { getFirst } from '@/db/database';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { startSale } from '#test/cashier';
import type { Counter } from '#test/sale';
import { storeBill } from './store-bill';

let counter: Counter;
beforeEach(async () => {
  counter = await startSale([1], { customerPhone: '0812' });
});

const kept = () => getFirst('SELECT customer_name, customer_phone, shift_id FROM orders');

test('a phone number that the cashier has taken out again is not kept on the bill', async () => {
  await storeBill(new QueryClient(), undefined, { nama: 'Wayan', hp: '', pusat: null });
  expect(await kept()).toMatchObject({ customer_name: 'Wayan', customer_phone: null });
});

test('a bill belongs to the shift in which it was kept, also when the cashier signs out meanwhile', async () => {
  const storing = storeBill(new QueryClient(), undefined, { nama: 'Wayan', hp: '', pusat: null });
  useActiveShiftStore.setState({ activeShift: null });
  await storing;
  expect(await kept()).toMatchObject({ shift_id: counter.shiftId });
});
