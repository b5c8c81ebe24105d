/*
 * Runs staff requests through checkStaffAction and looks for a fragment of the expected refusal,
 * or for null where the change is allowed. The rows vary a few shared actors and targets, so that
 * a row differs from an allowed request by little more than its own rule. A last test leaves that
 * policy aside and asks the permission helpers what a role may do with every flag set, or with no
 * flags at all.
 */
import { expect, test } from 'vitest';
import {
  canCancelOrders,
  canExportData,
  canVoidOrders,
  holdsPermission,
  permissionRefusal,
  PERMISSION_FLAGS,
  ROLE_DEFAULTS,
} from './hak-akses';
import { checkStaffAction, type StaffActionRequest, type StaffActor } from './kebijakan-staf';

/**
 * Empty permissions are enough, since the owner branch returns before any flag is read.
 */
const owner: StaffActor = { id: 'owner', role: 'owner', is_active: 1, permissions: {} };
/**
 * The flag comes after the spread, so it wins over the default. The row with plain manager
 * defaults expects a refusal for lack of it.
 */
const manager: StaffActor = {
  id: 'manajer',
  role: 'manager',
  is_active: 1,
  permissions: { ...ROLE_DEFAULTS.manager, can_manage_staff: 1 },
};
const cashier = { id: 'kasir', role: 'cashier' };
const waiter = { id: 'pelayan', role: 'waiter' };
/**
 * Taken from the defaults, so the row in which a waiter becomes cashier fails as soon as a
 * waiter's default right falls outside what that change tolerates.
 */
const waiterRights = PERMISSION_FLAGS.filter((flag) => ROLE_DEFAULTS.waiter[flag] === 1);

// The checks run in a fixed order and the first refusal wins, so a row must pass all earlier ones
// to reach its own. Giving can_refund to a cashier gets to 'Hak tambahan' only because the
// manager's defaults include can_refund; otherwise 'tidak Anda miliki' would answer first.
test.each<[string, StaffActionRequest, string | null]>([
  [
    'an owner resets another owner',
    { pelaku: owner, aksi: 'reset-pin', sasaran: { id: 'b', role: 'owner' } },
    null,
  ],
  [
    'an owner gives up the own role',
    { pelaku: owner, aksi: 'ubah-peran', sasaran: owner, peranBaru: 'cashier' },
    'sendiri',
  ],
  [
    'an owner demotes an owner',
    { pelaku: owner, aksi: 'ubah-peran', sasaran: { id: 'b', role: 'owner' } },
    'akun owner',
  ],
  ['an owner leaves', { pelaku: owner, aksi: 'ubah-status', sasaran: owner }, 'menonaktifkan akun Anda'],
  ['a dismissed owner acts', { pelaku: { ...owner, is_active: 0 }, aksi: 'buat' }, 'tidak aktif'],
  [
    'a manager with the default rights acts',
    { pelaku: { ...manager, permissions: ROLE_DEFAULTS.manager }, aksi: 'buat' },
    'kelola staf',
  ],
  ['a manager hires a cashier', { pelaku: manager, aksi: 'buat', peranBaru: 'cashier' }, null],
  [
    'a manager hires a manager',
    { pelaku: manager, aksi: 'buat', peranBaru: 'manager' },
    'peran manajer atau owner',
  ],
  [
    'a manager edits a manager',
    { pelaku: manager, aksi: 'ubah-info', sasaran: { id: 'b', role: 'manager' } },
    'Hanya owner',
  ],
  [
    'a manager hands on staff management',
    { pelaku: manager, aksi: 'ubah-hak', sasaran: waiter, hakDiberi: ['can_manage_staff'] },
    'diberikan owner',
  ],
  [
    'a manager gives what he lacks',
    { pelaku: manager, aksi: 'ubah-hak', sasaran: waiter, hakDiberi: ['can_delete_menu'] },
    'tidak Anda miliki',
  ],
  [
    'a manager gives a cashier a base right',
    { pelaku: manager, aksi: 'ubah-hak', sasaran: cashier, hakDiberi: ['can_view_sales_report'] },
    null,
  ],
  [
    'a manager gives a cashier more',
    { pelaku: manager, aksi: 'ubah-hak', sasaran: cashier, hakDiberi: ['can_refund'] },
    'Hak tambahan',
  ],
  [
    'a waiter becomes cashier',
    { pelaku: manager, aksi: 'ubah-peran', sasaran: waiter, peranBaru: 'cashier', hakSasaran: waiterRights },
    null,
  ],
  [
    'a waiter who exports becomes cashier',
    {
      pelaku: manager,
      aksi: 'ubah-peran',
      sasaran: waiter,
      peranBaru: 'cashier',
      hakSasaran: ['can_export_csv'],
    },
    'di luar hak dasar',
  ],
])('%s', (_, request, refusal) => {
  const answer = checkStaffAction(request);
  // Null needs its own branch, as toContain works on text.
  if (refusal === null) expect(answer).toBeNull();
  else expect(answer).toContain(refusal);
});

test('some rights never reach a cashier, whatever his flags say', () => {
  // With each flag at 1, a false below can come only from the role or from is_active.
  const everything = Object.fromEntries(PERMISSION_FLAGS.map((flag) => [flag, 1]));
  const kasir = { role: 'cashier', is_active: 1 };
  expect(canVoidOrders(kasir, everything)).toBe(false);
  expect(canCancelOrders(kasir, everything)).toBe(false);
  // Cancelling a line of the running order asks for the flag alone.
  expect(holdsPermission(kasir, everything, 'can_cancel_order')).toBe(true);
  expect(canExportData(kasir, everything)).toBe(true);
  expect(canExportData({ ...kasir, is_active: 0 }, everything)).toBe(false);
  expect(permissionRefusal({ role: 'manager', is_active: 1 }, null, 'can_refund')).toBe('hak');
  expect(permissionRefusal({ role: 'owner', is_active: 1 }, null, 'can_refund')).toBeNull();
});
