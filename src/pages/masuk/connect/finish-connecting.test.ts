import { afterEach, expect, test, vi } from 'vitest';
import { storePin } from '#test/central-server/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { cartOf, cashSale, openCounter, userOf } from '#test/sale';
import { getFirst, query, run } from '@/db/database';
import { hashSecret } from '@/lib/people/secret';
import { saveOrder } from '@/services/order/pay/save-paid';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAuthStore } from '@/stores/auth.store';
import { sinkronSedangBerjalan } from '@/sync/sync.service';
import { finishConnecting } from './finish-connecting';

let server: CentralServer;
afterEach(async () => {
  // What is still to be sent goes on behind whoever has come in.
  await expect.poll(sinkronSedangBerjalan).toBe(false);
  await server.close();
});

test.each([false, true])(
  'the owner is signed in after the first download, unless the tablet is in other hands by then: %s',
  async (isLeft) => {
    server = await openConnectedTablet();
    const [owner, cashier] = [await userOf('owner'), await userOf('cashier')];
    await run('UPDATE users SET pin_hash = ? WHERE id = ?', [await hashSecret('738291'), owner]);
    useActiveShiftStore.setState({ activeShift: null });
    const navigate = vi.fn();
    const finished = finishConnecting(owner, '738291', {
      onProgress: () => undefined,
      navigate,
      isLeft: () => isLeft,
    });
    useAuthStore.setState({
      currentUser: isLeft ? await getFirst('SELECT * FROM users WHERE id = ?', [cashier]) : null,
    });
    await finished;
    expect(useAuthStore.getState().currentUser?.id).toBe(isLeft ? cashier : owner);
    expect(navigate).toHaveBeenCalledTimes(isLeft ? 0 : 1);
  },
);

test('a first download that breaks off begins again until its owner can come in', async () => {
  server = await openConnectedTablet();
  const { business } = server;
  const [owner] = business.accounts;
  storePin(business, owner!, '738291');
  void server.disturb('/api/v1/mobile/sync/pull', 'lost');
  useAuthStore.setState({ currentUser: null });
  const told: string[] = [];
  await finishConnecting(owner!.id, '738291', {
    onProgress: (text) => told.push(text),
    navigate: vi.fn(),
    isLeft: () => false,
  });
  expect(told).toContain('Sebagian data belum tertarik. Tablet melanjutkannya sendiri di latar.');
  expect(useAuthStore.getState().currentUser?.id).toBe(owner!.id);
});

test('the owner is in as soon as all has come, though the sales of years are still being sent', async () => {
  server = await openConnectedTablet();
  await saveOrder(cashSale(await openCounter(), await cartOf(1)));
  const [owner] = server.business.accounts;
  storePin(server.business, owner!, '738291');
  useAuthStore.setState({ currentUser: null });
  useActiveShiftStore.setState({ activeShift: null });
  const ask = fetch;
  let goOn = () => {};
  const held = new Promise<void>((resolve) => (goOn = resolve));
  vi.stubGlobal('fetch', async (url: string, request?: RequestInit) => {
    if (url.endsWith('/sync/push')) await held;
    return ask(url, request);
  });
  await finishConnecting(owner!.id, '738291', {
    onProgress: () => undefined,
    navigate: vi.fn(),
    isLeft: () => false,
  });
  expect(useAuthStore.getState().currentUser?.id).toBe(owner!.id);
  expect(await query('SELECT is_dirty FROM orders')).toEqual([{ is_dirty: 1 }]);
  goOn();
  await expect.poll(() => query('SELECT is_dirty FROM orders')).toEqual([{ is_dirty: 0 }]);
});
