import { afterEach, expect, test, vi } from 'vitest';
import { storePin } from '#test/central-server/accounts';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { userOf } from '#test/sale';
import { getFirst, run } from '@/db/database';
import { hashSecret } from '@/lib/people/secret';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAuthStore } from '@/stores/auth.store';
import { finishConnecting } from './finish-connecting';

let server: CentralServer;
afterEach(() => server.close());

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
