import { beforeEach, describe, expect, test } from 'vitest';
import { getFirst, query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { addDaysToDate, validateExpenseDate } from '@/lib/cash/expense-date';
import { onCommitted, type CommittedChange } from '@/lib/committed';
import type { Approval } from '@/lib/people/approval';
import { todayWib } from '@/lib/time';
import { addAccount } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { openCounter, type Counter } from '#test/sale';
import { recordCashMutation, type CashMovementRequest } from './cash-movement.service';
import { readExpectedCash } from './drawer-cash';
import { recordDrawerPurchase } from './drawer-purchase';
import { seedDefaultExpenseCategories } from './expense-categories';
import { cancelExpense, listExpenses, recordExpense, type ExpenseInput } from './expense.service';
import { listPayables, recordSupplierPayment } from './payables';
import { recordReceivablePayment, summarizeReceivables } from './receivables';

let counter: Counter;
let categoryId: string;
const inDrawer = () => readExpectedCash(counter.shiftId);

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter(1_500_000, 'cashier');
  await addAccount({ id: 'dewi', role: 'manager', name: 'Dewi', rights: ['can_view_profit_report'] });
  await addAccount({ id: 'tono', role: 'manager', name: 'Tono', rights: [] });
  await addAccount({ id: 'eko', role: 'waiter', name: 'Eko', is_active: 0 });
  await seedDefaultExpenseCategories(counter.outlet.id);
  categoryId = (await getFirst<{ id: string }>('SELECT id FROM expense_categories'))!.id;
});

describe('a movement of cash', () => {
  const move = (changes: Partial<CashMovementRequest>) =>
    recordCashMutation({
      shiftId: counter.shiftId,
      type: 'cash_out',
      amount: 50_000,
      userId: counter.seller,
      ...changes,
    });
  const dewi = 'dewi' as Approval;

  test.each<[string, Partial<CashMovementRequest>, Record<string, unknown>]>([
    [
      'a deposit is received by whoever allowed it',
      { kind: 'setor', approvedBy: dewi },
      { description: 'Setor ke Dewi', pihak_user_id: 'dewi', pihak_nama: 'Dewi' },
    ],
    [
      'a loan names somebody without an account',
      { kind: 'kasbon', partyName: ' Al ', approvedBy: dewi },
      { description: 'Kasbon Al', pihak_user_id: null, pihak_nama: 'Al' },
    ],
    [
      'somebody who has left can still pay a loan back',
      { type: 'cash_in', kind: 'kasbon_kembali', partyUserId: 'eko', approvedBy: dewi },
      { description: 'Pengembalian kasbon Eko' },
    ],
    [
      "the owner's money needs nobody",
      { type: 'cash_in', kind: 'tambah' },
      { description: 'Uang dari owner' },
    ],
    [
      'all that the drawer holds may go',
      { amount: 1_500_000, description: 'bank', approvedBy: dewi },
      { amount: 1_500_000 },
    ],
  ])('%s', async (_, changes, stored) => {
    const id = await move(changes);
    expect(await getFirst('SELECT * FROM cash_mutations WHERE id = ?', [id])).toMatchObject(stored);
  });

  test.each<[string, Partial<CashMovementRequest>, string]>([
    ['a half rupiah', { amount: 1500.5 }, 'rupiah utuh'],
    ['nothing', { amount: 0 }, 'lebih dari 0'],
    ['the wrong way', { type: 'cash_in', kind: 'kasbon', partyName: 'Eko' }, 'tidak cocok dengan arah'],
    ['no reason', { description: 'ok', approvedBy: dewi }, 'Isi keterangan kas keluar.'],
    ['nobody to allow it', { description: 'parkir' }, 'memerlukan persetujuan manager'],
    ['a loan of nobody', { kind: 'kasbon', partyName: 'A', approvedBy: dewi }, 'menyebut nama karyawannya'],
    [
      'a loan to somebody who has left',
      { kind: 'kasbon', partyUserId: 'eko', approvedBy: dewi },
      'sudah nonaktif',
    ],
    [
      'more than the drawer holds',
      { amount: 1_500_001, description: 'bank', approvedBy: dewi },
      'Kas keluar melebihi',
    ],
    [
      'another cashier as superior',
      { description: 'parkir', approvedBy: 'eko' as Approval },
      'Penyetuju kas keluar',
    ],
  ])('is refused with %s', async (_, changes, refusal) => {
    await expect(move(changes)).rejects.toThrow(refusal);
    expect(await inDrawer()).toBe(1_500_000);
  });

  test('two who take the last of the drawer at once: one gets it', async () => {
    const take = () => move({ amount: 1_000_000, description: 'bank', approvedBy: dewi });
    const outcomes = await Promise.allSettled([take(), take()]);
    expect(outcomes.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
    expect(await inDrawer()).toBe(500_000);
  });
});

describe('an expense', () => {
  const spend = (changes: Partial<ExpenseInput> = {}) =>
    recordExpense({
      outletId: counter.outlet.id,
      categoryId,
      shiftId: null,
      description: ' Gas 3 kg ',
      amount: 25_000,
      expenseDate: todayWib(),
      paymentSource: 'bank',
      isRecurring: false,
      notes: null,
      userId: 'dewi',
      ...changes,
    });

  test('in cash leaves the drawer and returns there once when it is taken back', async () => {
    const id = await spend({ shiftId: counter.shiftId, paymentSource: 'cash' });
    expect(await inDrawer()).toBe(1_475_000);
    const twice = await Promise.allSettled([cancelExpense(id, 'dewi'), cancelExpense(id, 'dewi')]);
    expect(twice.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
    expect(await inDrawer()).toBe(1_500_000);
    expect(await listExpenses(counter.outlet.id, todayWib(), todayWib())).toEqual([]);
  });

  test.each<[string, () => Partial<ExpenseInput>, string]>([
    ['by who may not see profits', () => ({ userId: 'tono' }), 'hanya untuk owner dan manajer'],
    [
      'of eight days ago, by a manager',
      () => ({ expenseDate: addDaysToDate(todayWib(), -8) }),
      '7 hari ke belakang',
    ],
    ['in cash past the open drawer', () => ({ paymentSource: 'cash' }), 'Ada shift aktif'],
    [
      'above what the drawer holds',
      () => ({ paymentSource: 'cash', shiftId: counter.shiftId, amount: 1_500_001 }),
      'Biaya tunai melebihi',
    ],
    ['without words', () => ({ description: '  ' }), 'Keterangan biaya wajib'],
    ['without end', () => ({ amount: Number.POSITIVE_INFINITY }), 'tidak valid'],
  ])('%s is refused', async (_, changes, refusal) => {
    await expect(spend(changes())).rejects.toThrow(refusal);
    expect(await query('SELECT 1 FROM expenses')).toEqual([]);
  });

  test('of a closed drawer, of another tablet or of the dashboard stays', async () => {
    const id = await spend({ shiftId: counter.shiftId, paymentSource: 'cash' });
    await run("UPDATE shifts SET status = 'closed'");
    await expect(cancelExpense(id, 'dewi')).rejects.toThrow('shift yang sudah ditutup');
    await run('UPDATE expenses SET akun_kas_id = 1');
    await expect(cancelExpense(id, 'dewi')).rejects.toThrow('dicatat dari dashboard');
  });

  test('may be dated a year back by the owner, and by nobody tomorrow', () => {
    expect(validateExpenseDate('2025-01-01', '2026-01-01', true)).toBe('');
    expect(validateExpenseDate('2026-01-02', '2026-01-01', true)).toContain('masa depan');
    expect(validateExpenseDate('2025-12-25', '2026-01-01', false)).toBe('');
  });
});

describe('a purchase from the drawer', () => {
  const buy = (amount: number, approvedBy: Approval | null = null) =>
    recordDrawerPurchase({
      outletId: counter.outlet.id,
      shiftId: counter.shiftId,
      categoryId,
      description: 'es batu',
      amount,
      userId: counter.seller,
      approvedBy,
    });

  test("needs consent above the day's limit, and what was consented uses nothing up", async () => {
    await buy(900_000);
    await expect(buy(100_001)).rejects.toMatchObject({
      name: 'PerluPersetujuan',
      wanted: { right: 'can_view_profit_report' },
    });
    await expect(buy(200_000, 'tono' as Approval)).rejects.toThrow('Penyetuju belanja');
    await buy(200_000, 'dewi' as Approval);
    await buy(100_000);
    expect(await inDrawer()).toBe(300_000);
    await run("INSERT INTO app_settings (key, value) VALUES ('belanja_kasir_batas', '0')");
    await buy(2_000_000);
  });

  test('two taps at once still meet the limit', async () => {
    const outcomes = await Promise.allSettled([buy(600_000), buy(600_000)]);
    expect(outcomes.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
  });
});

describe('debts', () => {
  const owe = (amount: number, paid: number) =>
    runBatch([
      insertRow('receivables', {
        id: 'bon',
        outlet_id: counter.outlet.id,
        customer_name: 'Bu Sri',
        amount,
        paid_amount: paid,
        status: 'open',
        due_date: addDaysToDate(todayWib(), -1),
      }),
    ]);
  const pay = (amount: number, method: 'cash' | 'qris' = 'cash', shiftId: string | null = counter.shiftId) =>
    recordReceivablePayment({
      receivableId: 'bon',
      shiftId,
      amount,
      method,
      notes: null,
      userId: counter.seller,
    });
  const debt = () =>
    getFirst<{ paid_amount: number; status: string }>("SELECT * FROM receivables WHERE id = 'bon'");

  test.each([
    ['the last rupiah', 50_000, 49_500, 500, 'settled'],
    ['all but one rupiah', 50_000, 0, 49_999, 'settled'],
    ['all but two', 50_000, 0, 49_998, 'open'],
  ])('%s', async (_, amount, paid, payment, status) => {
    await owe(amount, paid);
    await pay(payment);
    expect(await debt()).toMatchObject({ paid_amount: paid + payment, status });
    expect(await inDrawer()).toBe(1_500_000 + payment);
  });

  test('cannot be paid twice, nor above what is left, nor past an open drawer', async () => {
    await owe(50_000, 49_500);
    await expect(pay(501)).rejects.toThrow('(sisa: 500)');
    await expect(pay(500, 'cash', null)).rejects.toThrow('Ada shift aktif');
    const twice = await Promise.allSettled([pay(500), pay(500)]);
    expect(twice.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
    await expect(pay(1)).rejects.toThrow('sudah lunas');
    expect(await summarizeReceivables(counter.outlet.id)).toMatchObject({ count_open: 0, count_overdue: 0 });
  });

  test('an instalment by QRIS leaves the drawer as it is, and everybody hears of it', async () => {
    await owe(50_000, 0);
    const told: CommittedChange[] = [];
    const stop = onCommitted((change) => told.push(change));
    await pay(20_000, 'qris');
    stop();
    expect(await inDrawer()).toBe(1_500_000);
    expect(told).toMatchObject([{ reason: 'pelunasan_tunai', money: [{ method: 'qris', amount: 20_000 }] }]);
  });

  test('to suppliers are paid by who may, out of what the drawer holds', async () => {
    await runBatch([
      insertRow('suppliers', { id: 'pemasok', name: 'CV Sayur' }),
      insertRow('purchase_orders', {
        id: 'beli',
        supplier_id: 'pemasok',
        purchase_date: '2026-01-01',
        total_amount: 2_000_000,
        paid_amount: 0,
      }),
      insertRow('purchase_orders', {
        id: 'lunas',
        supplier_id: 'pemasok',
        purchase_date: '2026-01-01',
        total_amount: 100_000,
        paid_amount: 99_999.5,
      }),
    ]);
    const settle = (amount: number, userId: string, method: 'cash' | 'transfer' = 'cash') =>
      recordSupplierPayment({
        purchaseOrderId: 'beli',
        shiftId: counter.shiftId,
        amount,
        method,
        notes: null,
        userId,
      });
    await expect(settle(1000, 'dewi')).rejects.toThrow('tidak berwenang');
    await run("UPDATE user_permissions SET can_pay_supplier = 1 WHERE user_id = 'dewi'");
    await expect(settle(1_600_000, 'dewi')).rejects.toThrow('Bayar pemasok tunai melebihi');
    await settle(1_600_000, 'dewi', 'transfer');
    await settle(100_000, 'dewi');
    expect(await listPayables()).toMatchObject([{ purchase_order_id: 'beli', outstanding: 300_000 }]);
    expect(await inDrawer()).toBe(1_400_000);
  });
});
