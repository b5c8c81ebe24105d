import { afterEach, expect, test, vi } from 'vitest';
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
