/*
 * Checks who may cancel, who may approve, and when a superior's PIN is asked, against a real test
 * database instead of mocks. Every test starts from a fresh sample database with an open counter
 * and five accounts; the PIN tests add an unpaid bill on top. Settings, shifts and users are then
 * changed by plain SQL, and the same questions are asked again to see which answers move.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { buildSettings } from '@/config/build-settings';
import { run } from '@/db/database';
import type { PermissionFlag } from '@/lib/people/hak-akses';
import { hashSecret } from '@/lib/people/secret';
import { addAccount, approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { approverStillHasBuiltInPin, refuseBuiltInPinSelfApproval } from './approval';
import {
  diskonWarisanPerluAtasan,
  notaWarisan,
  pembatalanBarangNotaPerluPin,
  pembatalanNotaPerluPin,
  pembatalanWajibPersetujuan,
  refundPerluPin,
  voidPerluPin,
} from './order-approval';
import { canApprove, hasPermission } from './person';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  const rights: PermissionFlag[] = ['can_cancel_order', 'can_void_order'];
  await addAccount({ id: 'kasir', role: 'cashier', rights });
  await addAccount({ id: 'magang', role: 'cashier', rights: [] });
  await addAccount({ id: 'manajer', role: 'manager', rights });
  await addAccount({ id: 'baru', role: 'manager' });
  await addAccount({ id: 'keluar', role: 'owner', is_active: 0 });
});

// Role and flag count separately. The cashier 'kasir' holds the flag and may cancel, yet approves
// nothing; the manager 'baru' was given no rights and gets neither. 'keluar' is an inactive owner,
// and 'siapa' was never added.
test.each([
  ['kasir', true, false],
  ['magang', false, false],
  ['manajer', true, true],
  ['baru', false, false],
  ['keluar', false, false],
  ['siapa', false, false],
])('%s may cancel: %s, and approve it: %s', async (user, may, approves) => {
  expect([await hasPermission(user, 'can_cancel_order'), await canApprove(user, 'can_cancel_order')]).toEqual(
    [may, approves],
  );
});

test('a name that is no permission never reaches the database', async () => {
  // Asked of 'kasir', an active account with rights, so that the refusal comes from the flag and
  // not from the person.
  const flag = 'role) OR 1=1 --' as PermissionFlag;
  expect(await hasPermission('kasir', flag)).toBe(false);
});

describe('a PIN is asked', () => {
  let bill: string;
  beforeEach(async () => {
    // Without its payment the cash sale can be kept as an open bill; only unpaid bills can count
    // as inherited.
    const { payment: _, ...sale } = cashSale(counter, await cartOf(1));
    bill = (await saveOrderOpen({ ...sale, deliveryPartnerId: null })).orderId;
  });
  // In order: calling off the whole bill, taking saved lines off it, and an inherited bill's
  // discount.
  const asked = async (user: string) => [
    await pembatalanNotaPerluPin(user, bill),
    await pembatalanBarangNotaPerluPin(user, bill),
    await diskonWarisanPerluAtasan(bill, user),
  ];

  // 'magang' lacks the right to cancel, so taking lines off needs a PIN. The whole bill still
  // answers false, because it is neither inherited nor under a superior's rule; this answer grants
  // no right.
  test.each([
    ['kasir', [false, false, false]],
    ['magang', [false, true, false]],
    ['manajer', [false, false, false]],
  ])('of %s on a bill of this shift', async (user, expected) => {
    expect(await asked(user)).toEqual(expected);
  });

  // Either switch alone is enough to make both cancellations need a PIN. The discount ignores them
  // and turns true only once the shift is closed, which makes the bill inherited.
  test.each([
    ['UPDATE outlets SET batal_wajib_atasan = 1', [true, true, false]],
    ["UPDATE app_settings SET value = '1' WHERE key = 'cancel_require_approval'", [true, true, false]],
    ["UPDATE shifts SET status = 'closed'", [true, true, true]],
  ])('of a cashier after %s, never of a manager', async (change, expected) => {
    await run(change);
    expect(await asked('kasir')).toEqual(expected);
    expect(await asked('manajer')).toEqual([false, false, false]);
  });

  test('where the tablet has no outlet in mind, by the rule of its own', async () => {
    await run('UPDATE outlets SET batal_wajib_atasan = 1');
    // Null falls back to the outlet stored in the settings, whose switch is now on. 'lain' is
    // taken as given and matches no outlet, so nothing is demanded.
    expect([await pembatalanWajibPersetujuan(null), await pembatalanWajibPersetujuan('lain')]).toEqual([
      true,
      false,
    ]);
  });

  test('a bill without a shift was left by none', async () => {
    await run('UPDATE orders SET shift_id = NULL');
    await run("UPDATE shifts SET status = 'closed'");
    expect(await notaWarisan(bill)).toBe(false);
  });
});

test('whoever still has the built-in PIN needs somebody else', async () => {
  const owner = buildSettings.builtInAccounts.find(({ role }) => role === 'owner')!;
  await addAccount({ id: 'pemilik', role: 'owner', pin: '918273' });
  expect([await voidPerluPin('pemilik'), await refundPerluPin('manajer')]).toEqual([false, true]);
  // Clears every address first, so that afterwards only 'pemilik' carries the built-in one.
  await run('UPDATE users SET email = NULL');
  await run('UPDATE users SET email = ?, pin_hash = ? WHERE id = ?', [
    owner.email,
    await hashSecret(owner.pin),
    'pemilik',
  ]);
  expect([await approverStillHasBuiltInPin('pemilik'), await voidPerluPin('pemilik')]).toEqual([true, true]);
  await expect(refuseBuiltInPinSelfApproval('pemilik', approvalBy('pemilik'))).rejects.toThrow(
    'masih PIN bawaan',
  );
  // The same approver passes here, since somebody else is asking: only approving oneself with the
  // built-in PIN is refused.
  await expect(refuseBuiltInPinSelfApproval('kasir', approvalBy('pemilik'))).resolves.toBeUndefined();
});
