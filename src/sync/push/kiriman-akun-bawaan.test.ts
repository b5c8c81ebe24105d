/*
 * Checks what is dropped, renamed or held back before a push when some accounts exist on this
 * tablet alone. The filter gets plain records and returns records, so no database is needed.
 * 'bawaan' is the local account throughout, and the third argument is the owner's id, or null
 * while none is known.
 */
import { describe, expect, test } from 'vitest';
import { filterPushForLocalAccounts } from './kiriman-akun-bawaan';
import type { PushRecord } from './units';

const LOCAL = new Set(['bawaan']);

const record = (table: string, id: string, data: PushRecord['data'] = {}): PushRecord => ({
  table,
  data: { id, ...data },
});
const idsOf = (records: readonly PushRecord[]) => records.map(({ data }) => data.id);

test('accounts of this tablet alone never leave it, and secrets of the others neither', () => {
  // Both users lose these four, but only 'pusat', whom the server knows, loses the `pin_hash` as
  // well.
  const secrets = { password_hash: 'x', security_question: 'x', security_answer_hash: 'x', pin_versi: 3 };
  const records = [
    record('users', 'bawaan', secrets),
    record('user_permissions', 'bawaan', { user_id: 'bawaan' }),
    record('users', 'baru', { ...secrets, name: 'Dewi', pin_hash: 'pin', dikenal_pusat: 0 }),
    record('users', 'pusat', { ...secrets, name: 'Budi', pin_hash: 'pin', dikenal_pusat: 1 }),
  ];
  // The result is the same with and without an owner, since neither remaining user names the local
  // account as an author.
  for (const successor of [null, 'pemilik']) {
    expect(filterPushForLocalAccounts(records, LOCAL, successor)).toEqual([
      record('users', 'baru', { name: 'Dewi', pin_hash: 'pin', dikenal_pusat: 0 }),
      record('users', 'pusat', { name: 'Budi', dikenal_pusat: 1 }),
    ]);
  }
});

test('the owner whom the server knows stands for them, save where a row is about themselves', () => {
  // `user_id` stays in the shift and the attendance, where it tells whose row it is; `approved_by`
  // in the same attendance is replaced.
  const sent = filterPushForLocalAccounts(
    [
      record('orders', 'nota', { created_by: 'bawaan', waiter_id: 'dewi' }),
      record('shifts', 'laci', { user_id: 'bawaan' }),
      record('attendances', 'hadir', { user_id: 'bawaan', approved_by: 'bawaan' }),
    ],
    LOCAL,
    'pemilik',
  );
  expect(sent.map(({ data }) => data)).toEqual([
    { id: 'nota', created_by: 'pemilik', waiter_id: 'dewi' },
    { id: 'laci', user_id: 'bawaan' },
    { id: 'hadir', user_id: 'bawaan', approved_by: 'pemilik' },
  ]);
});

describe('while the server knows no owner', () => {
  // Two shifts with a bill each. None of these rows is held by itself, so only the row added in
  // each case can set off the holding. The modifier names just its line, and must be found through
  // it.
  const evening = [
    record('orders', 'nota', { shift_id: 'laci' }),
    record('order_items', 'barang', { order_id: 'nota' }),
    record('order_item_modifiers', 'pedas', { order_item_id: 'barang' }),
    record('order_discounts', 'potongan', { order_id: 'nota' }),
    record('shifts', 'laci', { user_id: 'dewi' }),
    record('refunds', 'retur', { order_id: 'nota' }),
    record('orders', 'lain', { shift_id: 'laci-lain' }),
    record('order_items', 'barang-lain', { order_id: 'lain' }),
    record('shifts', 'laci-lain', { user_id: 'dewi' }),
    record('attendances', 'hadir', { user_id: 'bawaan' }),
  ];
  // 'hadir' goes although it belongs to the local account, as it is a personal row and hangs on no
  // shift.
  const others = ['lain', 'barang-lain', 'laci-lain', 'hadir'];

  test.each([
    ['a movement of cash', record('cash_mutations', 'kas', { shift_id: 'laci', created_by: 'bawaan' })],
    ['points for a bill', record('loyalty_point_logs', 'poin', { order_id: 'nota', created_by: 'bawaan' })],
    ['another bill of the shift', record('orders', 'nota-2', { shift_id: 'laci', created_by: 'bawaan' })],
  ])('%s holds back the whole shift, and no other', (_what, made) => {
    expect(idsOf(filterPushForLocalAccounts([...evening, made], LOCAL, null))).toEqual(others);
  });

  test('a purchase waits with what was bought', () => {
    const records = [
      record('purchase_orders', 'beli', { created_by: 'bawaan' }),
      record('purchase_orders', 'beli-lain', { created_by: 'dewi' }),
      record('purchase_order_items', 'gula', { purchase_order_id: 'beli' }),
      record('purchase_order_items', 'kopi', { purchase_order_id: 'beli-lain' }),
    ];
    // The line 'gula' names no account and waits only because of its head 'beli'.
    expect(idsOf(filterPushForLocalAccounts(records, LOCAL, null))).toEqual(['beli-lain', 'kopi']);
  });
});
