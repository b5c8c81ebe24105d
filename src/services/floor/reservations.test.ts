import { beforeEach, describe, expect, test } from 'vitest';
import { query, run } from '@/db/database';
import { todayWib } from '@/lib/time';
import { PESAN_RESERVASI_HANYA_ATASAN } from '@/services/accounts/rights/reservations';
import { readExpectedCash } from '@/services/cash/drawer-cash';
import { openShift } from '@/services/shift/open-shift';
import { addAccount, approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { reservationOf, reserveTable } from '#test/reservations';
import { openCounter, type Counter } from '#test/sale';
import { refusalAfter, writtenBy } from '#test/written';
import { PESAN_KEPUTUSAN_DP_BUTUH_ATASAN, type DepositDecisionInput } from './deposit-decision';
import {
  cancelReservationDeposit,
  listTableReservations,
  PESAN_RESERVASI_ADA_DP,
  PESAN_RESERVASI_SELESAI,
  PESAN_RESERVASI_SUDAH_DUDUK,
  PESAN_TIDAK_DATANG_BELUM_BOLEH,
  setReservationStatus,
  updateTableReservation,
} from './reservations';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  await run('DELETE FROM dining_reservations');
  for (const role of ['cashier', 'waiter', 'manager'] as const) await addAccount({ id: role, role });
  await addAccount({ id: 'former', role: 'owner', is_active: 0 });
});

const cash = () => readExpectedCash(counter.shiftId);
const refund = (reservationId: string, changes: Partial<DepositDecisionInput> = {}) =>
  cancelReservationDeposit({
    reservationId,
    userId: counter.owner,
    approvedBy: null,
    nasib: 'dikembalikan',
    alasan: 'sakit',
    ...changes,
  });

test.each([
  ['waiter', 1, false],
  ['cashier', 0, false],
  ['cashier', 1, true],
  ['manager', 0, true],
  ['former', 1, false],
])('a %s books where the outlet says %i: %s', async (createdBy, policy, may) => {
  await run('UPDATE outlets SET kasir_kelola_reservasi = ?', [policy]);
  const booked = reserveTable(counter, { createdBy, depositAmount: 0 });
  await (may
    ? expect(booked).resolves.toBeTruthy()
    : expect(booked).rejects.toThrow(PESAN_RESERVASI_HANYA_ATASAN));
});

test('the cash of a deposit lies in the drawer of whoever took it, until it is given back once', async () => {
  // Another tablet's drawer, opened later.
  const other = await openShift({
    userId: 'manager',
    outletId: counter.outlet.id,
    name: 'Bar',
    openingCash: 0,
    notes: '',
    terimaWarisan: false,
    approvedBy: null,
  });
  const id = await reserveTable(counter);
  expect([await cash(), await readExpectedCash(other)]).toEqual([150_000, 0]);
  await refund(id);
  expect([await cash(), await readExpectedCash(other)]).toEqual([100_000, 0]);
  await expect(refund(id)).rejects.toThrow('sudah dibatalkan');
  // A pull may bring the reservation back as it was; the money is gone all the same.
  await run("UPDATE dining_reservations SET status = 'confirmed', dp_nasib = NULL");
  await expect(refund(id)).rejects.toThrow('sudah dikembalikan');
  expect(await cash()).toBe(100_000);
  expect(await query("SELECT id FROM cash_mutations WHERE jenis = 'dp_kembali'")).toEqual([
    { id: `e0e0${id.slice(4)}` },
  ]);
});

describe('a deposit stays', () => {
  test.each<[string, string | null, Partial<DepositDecisionInput>, string]>([
    ['without a reason', null, { alasan: 'ab ' }, 'Tulis alasan'],
    ['undecided', null, { nasib: null }, 'Pilih DP'],
    ['while no superior agrees', null, { userId: 'cashier' }, PESAN_KEPUTUSAN_DP_BUTUH_ATASAN],
    ['when a cashier agrees', null, { userId: 'cashier', approvedBy: approvalBy('cashier') }, 'persetujuan'],
    ['without a drawer', "UPDATE shifts SET status = 'closed'", {}, 'butuh shift yang sedang terbuka'],
    [
      'when the drawer is empty',
      'UPDATE shifts SET opening_cash = -1',
      {},
      'melebihi uang yang seharusnya ada',
    ],
    [
      'of guests who sit there',
      "UPDATE dining_reservations SET status = 'seated'",
      {},
      PESAN_RESERVASI_SUDAH_DUDUK,
    ],
  ])('%s', async (_, change, decision, refusal) => {
    await run('UPDATE outlets SET kasir_kelola_reservasi = 1');
    const id = await reserveTable(counter);
    if (change) await run(change);
    await expect(refund(id, decision)).rejects.toThrow(refusal);
    expect((await reservationOf(id)).dp_nasib).toBeNull();
  });

  test.each([
    [
      'used for a bill',
      `INSERT INTO orders (id, local_order_number, reservation_id, order_type, status)
      SELECT 'baru', 'X-1', id, 'dine_in', 'paid' FROM dining_reservations`,
      PESAN_RESERVASI_SUDAH_DUDUK,
    ],
    [
      'decided',
      "UPDATE dining_reservations SET status = 'cancelled', dp_nasib = 'hangus'",
      'sudah dibatalkan',
    ],
    ['without a drawer', "UPDATE shifts SET status = 'closed'", 'butuh shift yang sedang terbuka'],
    [
      'more than the drawer holds',
      'UPDATE shifts SET opening_cash = -1',
      'melebihi uang yang seharusnya ada',
    ],
  ])('that is %s meanwhile', async (_, arrives, refusal) => {
    const id = await reserveTable(counter);
    expect(await refusalAfter(arrives, () => refund(id))).toContain(refusal);
  });
});

test('a reservation is written whole, and what becomes of it with who decided and who allowed it', async () => {
  const cash = { shift_id: 'Pagi', amount: 50_000, created_by: 'manager' };
  const details = { customerPhone: ' 0812 ', notes: ' dekat jendela ', partySize: 5 };
  let id = '';
  const booked = await writtenBy(
    async () => (id = await reserveTable(counter, { ...details, createdBy: 'manager' })),
  );
  expect(booked).toEqual({
    audit_log: [expect.objectContaining({ action: 'reservation_create' })],
    cash_mutations: [{ ...cash, type: 'cash_in', description: 'DP reservasi: Dewi' }],
    dining_reservations: [
      {
        outlet_id: 'Sorvena Cafe Pusat',
        jenis: 'meja',
        sumber: 'kasir',
        status: 'confirmed',
        customer_name: 'Dewi',
        customer_phone: '0812',
        party_size: 5,
        reservation_date: 'today',
        arrival_time: '12:00',
        grace_period_minutes: 15,
        notes: 'dekat jendela',
        deposit_amount: 50_000,
        deposit_method: 'cash',
        created_by: 'manager',
      },
    ],
  });
  await run('UPDATE outlets SET kasir_kelola_reservasi = 1');
  const decided = await writtenBy(() =>
    refund(id, { userId: 'cashier', approvedBy: approvalBy('manager'), alasan: ' sakit ' }),
  );
  expect(decided).toEqual({
    audit_log: [expect.objectContaining({ action: 'reservasi_dp_batal', approved_by: 'manager' })],
    cash_mutations: [
      {
        ...cash,
        type: 'cash_out',
        description: 'Pengembalian DP: Dewi',
        jenis: 'dp_kembali',
        created_by: 'cashier',
      },
    ],
    dining_reservations: [
      {
        id: 'dining_reservations',
        status: 'cancelled',
        dp_nasib: 'dikembalikan',
        dp_selesai_pada: 'now',
        dp_selesai_oleh: 'cashier',
        dp_disetujui_oleh: 'manager',
        dp_alasan: 'sakit',
      },
    ],
  });
});

test.each<[string, string, (id: string) => Promise<void>, string]>([
  [
    'two deposits',
    'UPDATE dining_reservations SET deposit_amount = 10000',
    (id) => updateTableReservation(id, { depositAmount: 20_000 }, 'manager'),
    'DP yang sudah diterima tidak bisa diubah',
  ],
  [
    'guests who have called off elsewhere',
    "UPDATE dining_reservations SET status = 'cancelled'",
    (id) => setReservationStatus(id, 'seated', 'manager'),
    PESAN_RESERVASI_SELESAI,
  ],
])('a reservation does not take %s', async (_, arrives, change, told) => {
  const id = await reserveTable(counter, { depositAmount: 0 });
  expect(await refusalAfter(arrives, () => change(id))).toContain(told);
});

test('a deposit that was kept, or paid back outside the app, moves no cash', async () => {
  const [kept, sent] = [
    await reserveTable(counter),
    await reserveTable(counter, { depositMethod: 'transfer' }),
  ];
  await refund(kept, { nasib: 'hangus', userId: 'manager', alasan: '😀😀😀' });
  await refund(sent);
  expect(await cash()).toBe(150_000);
  expect(await reservationOf(kept)).toMatchObject({
    dp_nasib: 'hangus',
    dp_disetujui_oleh: 'manager',
    is_dirty: 1,
  });
});

describe('guests', () => {
  const past = { reservationDate: '2026-01-01', depositAmount: 0 };
  const tomorrow = { reservationDate: '2099-01-01', depositAmount: 0 };
  test.each([
    ['are late and may be given up by anyone', past, 'cashier', ['no_show'], null],
    ['are not late yet', tomorrow, 'cashier', ['no_show'], PESAN_TIDAK_DATANG_BELUM_BOLEH],
    ['have called a manager', tomorrow, 'manager', ['no_show'], null],
    ['come, eat and go', past, 'waiter', ['seated', 'completed', 'completed'], null],
    ['have gone', past, 'manager', ['completed', 'seated'], PESAN_RESERVASI_SELESAI],
    ['have paid a deposit', {}, 'manager', ['cancelled'], PESAN_RESERVASI_ADA_DP],
    ['call the wrong person', past, 'waiter', ['cancelled'], PESAN_RESERVASI_HANYA_ATASAN],
  ] as const)('%s', async (_, booking, user, steps, refusal) => {
    const id = await reserveTable(counter, booking);
    const walk = async () => {
      for (const step of steps) await setReservationStatus(id, step, user);
    };
    if (refusal) await expect(walk()).rejects.toThrow(refusal);
    else await walk();
    expect((await reservationOf(id)).status === steps.at(-1)).toBe(refusal === null);
  });
});

test('whoever may not cancel learns nothing of a pre-order', async () => {
  const id = await reserveTable(counter, { depositAmount: 0 });
  await run("UPDATE dining_reservations SET jenis = 'pesanan'");
  await expect(setReservationStatus(id, 'cancelled', 'waiter')).rejects.toThrow(PESAN_RESERVASI_HANYA_ATASAN);
  await expect(setReservationStatus(id, 'cancelled', 'manager')).rejects.toThrow(
    'Reservasi tidak ditemukan.',
  );
});

test('a change keeps what it does not name, and the deposit', async () => {
  const id = await reserveTable(counter, { notes: 'dekat jendela', customerPhone: '0812-3456' });
  await updateTableReservation(id, { customerName: ' Sari ', customerPhone: ' ' }, 'manager');
  expect(await reservationOf(id)).toMatchObject({
    customer_name: 'Sari',
    customer_phone: null,
    notes: 'dekat jendela',
    deposit_amount: 50_000,
  });
  await expect(updateTableReservation(id, { depositAmount: 0 }, 'manager')).rejects.toThrow(
    'DP yang sudah diterima',
  );
});

test('the list finds guests by a part of their name or number and counts beyond its length', async () => {
  for (const customerPhone of ['0811-77', '0811-78', '0999']) await reserveTable(counter, { customerPhone });
  const [from, to] = [todayWib(), todayWib()];
  const listed = await listTableReservations({
    outletId: counter.outlet.id,
    from,
    to,
    search: '11-7',
    limit: 1,
  });
  expect([listed.rows.length, listed.total]).toEqual([1, 2]);
});
