/*
 * Exercises the services that move money in and out of a cashier's drawer, against a test database
 * that is opened anew before each test with one open shift holding 1,500,000. The first two groups
 * run one shared table of actions on rows prepared by `owedAndSpent`: once to compare what is
 * written, announced and logged, and once with the data changed under the action's feet. The later
 * groups take cash movements, expenses, drawer purchases and debts one by one, and probe their
 * limits, their rights and two calls made at once. The expected cash of the shift is the common
 * measure of whether money really moved.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { getFirst, query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { auditActionLabel } from '@/lib/audit-labels';
import { addDaysToDate, validateExpenseDate } from '@/lib/cash/expense-date';
import { onCommitted, type CommittedChange } from '@/lib/committed';
import type { Approval } from '@/lib/people/approval';
import { todayWib } from '@/lib/time';
import { addAccount, approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { openCounter, type Counter } from '#test/sale';
import { refusalAfter, writtenBy } from '#test/written';
import { recordCashMutation, type CashMovementRequest } from './cash-movement.service';
import { readExpectedCash } from './drawer-cash';
import { recordDrawerPurchase } from './drawer-purchase';
import { seedDefaultExpenseCategories } from './expense-categories';
import { cancelExpense, listExpenses, recordExpense, type ExpenseInput } from './expense.service';
import { listPayables, recordSupplierPayment } from './payables';
import { recordReceivablePayment, summarizeReceivables } from './receivables';

/**
 * Both are filled by `beforeEach`, so they can be read only while a test runs. That is why the
 * tables below hold functions wherever they need the shift, the outlet or the category.
 */
let counter: Counter;
let categoryId: string;
/**
 * Reads the amount afresh at each call, so a test can compare the drawer before and after a step.
 */
const inDrawer = () => readExpectedCash(counter.shiftId);

// The accounts differ in just what the refusals depend on: dewi may see profits and so can
// approve, tono is a manager without that right, and eko is inactive.
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter(1_500_000, 'cashier');
  await addAccount({ id: 'dewi', role: 'manager', name: 'Dewi', rights: ['can_view_profit_report'] });
  await addAccount({ id: 'tono', role: 'manager', name: 'Tono', rights: [] });
  await addAccount({ id: 'eko', role: 'waiter', name: 'Eko', is_active: 0 });
  await seedDefaultExpenseCategories(counter.outlet.id);
  // Whichever category comes first will do, because the tests only need one that exists in this
  // outlet. It has to be read after the seeding.
  categoryId = (await getFirst<{ id: string }>('SELECT id FROM expense_categories'))!.id;
});

/** Everything that moves money of the drawer beside sales, each of 40.000. */
const THROUGH_THE_DRAWER = {
  'a loan paid back': () =>
    recordCashMutation({
      ...ofCashier(),
      type: 'cash_in',
      kind: 'kasbon_kembali',
      partyUserId: 'eko',
      approvedBy: approvalBy('dewi'),
    }),
  'cash taken out': () =>
    recordCashMutation({
      ...ofCashier(),
      type: 'cash_out',
      description: ' parkir ',
      approvedBy: approvalBy('dewi'),
    }),
  'an expense': () =>
    recordExpense({
      ...ofCashier(),
      outletId: counter.outlet.id,
      categoryId,
      description: ' Gas ',
      expenseDate: todayWib(),
      paymentSource: 'cash',
      isRecurring: true,
      notes: ' 3 kg ',
      userId: 'dewi',
    }),
  'an expense taken back': () => cancelExpense('gas', 'dewi'),
  'a purchase': () =>
    recordDrawerPurchase({
      ...ofCashier(),
      outletId: counter.outlet.id,
      categoryId,
      description: ' es batu ',
      approvedBy: approvalBy('dewi'),
      photoPath: 'nota.jpg',
    }),
  'the rest of a debt': () =>
    recordReceivablePayment({ ...ofCashier(), receivableId: 'bon', method: 'cash', notes: ' lunas ' }),
  'an instalment to a supplier': () =>
    recordSupplierPayment({
      ...ofCashier(),
      purchaseOrderId: 'beli',
      method: 'cash',
      notes: ' cicilan ',
      userId: 'dewi',
    }),
};
/**
 * Ties the tables below to the same keys, so an action added above doesn't compile until its
 * announcement, log label and expected rows are given too.
 */
type Money = keyof typeof THROUGH_THE_DRAWER;

/**
 * The amount is the same for all who use it, which lets the tests expect 40,000 everywhere. The
 * cashier is the default user; actions done by dewi override `userId` after the spread.
 */
const ofCashier = () => ({ shiftId: counter.shiftId, amount: 40_000, userId: counter.seller });

/** The cashier may buy for 10.000 without asking. */
async function owedAndSpent(): Promise<void> {
  // The amounts are chosen around a payment of 40,000. The debt has 50,000 − 10,000 = 40,000 left,
  // so one payment settles it, and the order goes from 50,000 to 90,000 paid. A purchase limit of
  // 10,000 makes the cashier's purchase need approval, and only then is a cashier's purchase
  // compared with the drawer. The expense 'gas' points to the movement 'keluar', so that it can be
  // taken back as a cash expense.
  const outlet_id = counter.outlet.id;
  await runBatch([
    settingUpsertStatement('belanja_kasir_batas', '10000'),
    insertRow('receivables', {
      id: 'bon',
      outlet_id,
      customer_name: 'Bu Sri',
      amount: 50_000,
      paid_amount: 10_000,
      status: 'open',
    }),
    insertRow('suppliers', { id: 'sayur', name: 'CV Sayur' }),
    insertRow('purchase_orders', {
      id: 'beli',
      outlet_id,
      supplier_id: 'sayur',
      purchase_date: '2026-01-01',
      total_amount: 200_000,
      paid_amount: 50_000,
    }),
    insertRow('cash_mutations', {
      id: 'keluar',
      shift_id: counter.shiftId,
      type: 'cash_out',
      amount: 40_000,
    }),
    insertRow('expenses', {
      id: 'gas',
      outlet_id,
      shift_id: counter.shiftId,
      cash_mutation_id: 'keluar',
      description: 'Gas',
      amount: 40_000,
      expense_date: todayWib(),
    }),
    { statement: "UPDATE user_permissions SET can_pay_supplier = 1 WHERE user_id = 'dewi'", values: [] },
  ]);
}

/**
 * Reason and note of the change announced after each action. The note isn't always the description
 * stored with the movement: the supplier's name and the borrower's name each appear in only one of
 * the two. Taking an expense back announces nothing, hence the empty list.
 */
const TOLD: Record<Money, [reason: string, note: string][]> = {
  'a loan paid back': [['kas_masuk', 'Pengembalian kasbon']],
  'cash taken out': [['kas_keluar', 'parkir']],
  'an expense': [['kas_keluar', 'Biaya: Gas']],
  'an expense taken back': [],
  'a purchase': [['kas_keluar', 'Belanja: es batu']],
  'the rest of a debt': [['pelunasan_tunai', 'Pelunasan bon: Bu Sri']],
  'an instalment to a supplier': [['kas_keluar', 'Bayar hutang: CV Sayur']],
};

/**
 * Labels as `auditActionLabel` gives them, so an action logged under a category or name that has
 * no such label fails here as well.
 */
const LOGGED: Record<Money, string> = {
  'a loan paid back': 'Kas masuk',
  'cash taken out': 'Kas keluar',
  'an expense': 'Belanja dicatat',
  'an expense taken back': 'Belanja dihapus',
  'a purchase': 'Belanja dari laci',
  'the rest of a debt': 'Pembayaran bon',
  'an instalment to a supplier': 'Supplier dibayar',
};

describe('what is written of', () => {
  // The row expected in `cash_mutations`. Readable words stand where the services store ids and
  // times, for example 'Pagi' for the shift and 'Kasir Demo' for the cashier.
  const movement = (type: string, description: string, created_by = 'Kasir Demo') => ({
    shift_id: 'Pagi',
    type,
    amount: 40_000,
    description,
    created_by,
  });
  // Shared by the expense rows paid in cash. The `cash_mutation_id` must refer to a movement,
  // because that link is what marks an expense as taken from a drawer when the day's purchases are
  // summed.
  const spent = {
    outlet_id: 'Sorvena Cafe Pusat',
    category_id: expect.any(String),
    shift_id: 'Pagi',
    cash_mutation_id: 'cash_mutations',
    amount: 40_000,
    expense_date: 'today',
    payment_source: 'cash',
  };
  // Shared by the payment of a receivable and the payment to a supplier, which both keep a link to
  // their cash movement.
  const paid = {
    shift_id: 'Pagi',
    cash_mutation_id: 'cash_mutations',
    amount: 40_000,
    method: 'cash',
    paid_at: 'now',
  };
  // Rows by table for each action. Descriptions and notes are expected without the spaces that the
  // requests carry around them, so trimming is tested along the way.
  const cases: Record<Money, Record<string, unknown[]>> = {
    'a loan paid back': {
      cash_mutations: [
        {
          ...movement('cash_in', 'Pengembalian kasbon Eko'),
          jenis: 'kasbon_kembali',
          pihak_user_id: 'eko',
          pihak_nama: 'Eko',
        },
      ],
    },
    'cash taken out': { cash_mutations: [movement('cash_out', 'parkir')] },
    'an expense': {
      cash_mutations: [movement('cash_out', 'Biaya: Gas', 'dewi')],
      expenses: [
        {
          ...spent,
          description: 'Gas',
          notes: '3 kg',
          is_recurring: 1,
          recurring_period: 'monthly',
          created_by: 'dewi',
        },
      ],
    },
    'an expense taken back': {
      cash_mutations: [movement('cash_in', 'Pembatalan biaya: Gas', 'dewi')],
      expenses: [{ id: 'gas', cancelled_at: 'now' }],
    },
    'a purchase': {
      cash_mutations: [movement('cash_out', 'Belanja: es batu')],
      expenses: [
        {
          ...spent,
          description: 'es batu',
          approved_by: 'dewi',
          foto_lokal: 'nota.jpg',
          created_by: 'Kasir Demo',
        },
      ],
    },
    'the rest of a debt': {
      cash_mutations: [movement('cash_in', 'Pelunasan bon: Bu Sri')],
      receivable_payments: [{ ...paid, receivable_id: 'bon', notes: 'lunas', created_by: 'Kasir Demo' }],
      receivables: [{ id: 'bon', paid_amount: 50_000, status: 'settled' }],
    },
    'an instalment to a supplier': {
      cash_mutations: [movement('cash_out', 'Bayar hutang supplier', 'dewi')],
      purchase_orders: [{ id: 'beli', paid_amount: 90_000 }],
      supplier_payments: [
        {
          ...paid,
          outlet_id: 'Sorvena Cafe Pusat',
          supplier_id: 'sayur',
          purchase_order_id: 'beli',
          notes: 'cicilan',
          created_by: 'dewi',
        },
      ],
    },
  };
  test.each(Object.entries(cases) as [Money, Record<string, Record<string, unknown>[]>][])(
    '%s',
    async (money, expected) => {
      // Must run before `writtenBy`, so that the prepared rows don't count as written by the
      // action.
      await owedAndSpent();
      const told: CommittedChange[] = [];
      const stop = onCommitted((change) => told.push(change));
      // The audit log is taken out because it is checked on its own below. The rest is compared as
      // a whole, so a further table or column reported as written makes the test fail until it is
      // listed in `cases`.
      const { audit_log, ...written } = await writtenBy(THROUGH_THE_DRAWER[money]);
      stop();
      expect(written).toEqual(expected);
      // A drawer opens for it, and its log says why.
      const { shiftId, outlet } = counter;
      // Who made the movement is also who must be named in the announcement. It is derived from
      // the expected row: 'dewi' is kept as it is, while the label 'Kasir Demo' is turned back
      // into the cashier's id.
      const userId = expected.cash_mutations![0]!.created_by === 'dewi' ? 'dewi' : counter.seller;
      const cash = { kind: 'cash', userId, outletId: outlet.id, shiftId };
      const amount = [{ method: 'cash', amount: 40_000 }];
      // Compares the full list, so a second announcement fails as much as a missing one.
      expect(told).toEqual(TOLD[money].map(([reason, note]) => ({ ...cash, money: amount, reason, note })));
      // Only these three actions are given an approval in the table. For the others the log must
      // not name an approver at all.
      const isApproved = ['a loan paid back', 'cash taken out', 'a purchase'].includes(money);
      const { category, action, approved_by } = audit_log![0]!;
      expect(auditActionLabel(category as string, action as string)).toBe(LOGGED[money]);
      expect(approved_by).toBe(isApproved ? 'dewi' : undefined);
    },
  );
});

// Each statement runs after the action has read its facts and before it writes. The check made on
// reading has passed by then, so the refusal has to come from conditions tested together with the
// write.
describe('what comes between the checks and the change is told, and nothing is written over it:', () => {
  const CLOSED = "UPDATE shifts SET status = 'closed'";
  // The prepared movement has already taken out 40,000, so an opening cash of 79,999 leaves
  // 39,999: one rupiah too little for the 40,000 that each action wants.
  const EMPTIED = 'UPDATE shifts SET opening_cash = 79999';
  const onlyOpen = 'hanya dapat dicatat ke shift aktif';
  // The remainders in the messages are worked out from the changed rows, not from those read
  // first. With 10,001 paid of 50,000 there is 39,999 left; with the debt lowered to 40,000 there
  // is 30,000. For the order, 200,000 − 170,000 gives 30,000 and 60,000 − 50,000 gives 10,000.
  test.each<[Money, string, string]>([
    ['a loan paid back', CLOSED, 'pada shift yang sudah ditutup'],
    ['cash taken out', EMPTIED, 'Kas keluar melebihi uang'],
    ['an expense', CLOSED, onlyOpen],
    ['an expense', EMPTIED, 'Biaya tunai melebihi uang'],
    ['an expense taken back', CLOSED, 'shift yang sudah ditutup tidak boleh dihapus'],
    ['an expense taken back', "UPDATE expenses SET cancelled_at = '2026'", 'sudah dibatalkan'],
    ['a purchase', CLOSED, 'shift'],
    ['a purchase', EMPTIED, 'Belanja melebihi uang'],
    ['the rest of a debt', CLOSED, onlyOpen],
    ['the rest of a debt', 'UPDATE receivables SET paid_amount = 10001', '(sisa: 39999)'],
    ['the rest of a debt', 'UPDATE receivables SET amount = 40000', '(sisa: 30000)'],
    ['an instalment to a supplier', CLOSED, onlyOpen],
    ['an instalment to a supplier', EMPTIED, 'Bayar pemasok tunai melebihi uang'],
    ['an instalment to a supplier', 'UPDATE purchase_orders SET paid_amount = 170000', '(sisa: 30000)'],
    ['an instalment to a supplier', 'UPDATE purchase_orders SET total_amount = 60000', '(sisa: 10000)'],
    [
      'an instalment to a supplier',
      "UPDATE purchase_orders SET dibatalkan_pada = '2026'",
      'sudah dibatalkan',
    ],
  ])('%s, %s', async (money, arrives, told) => {
    // Each case needs its own prepared rows, since the statement that arrives changes every row of
    // its table.
    await owedAndSpent();
    expect(await refusalAfter(arrives, THROUGH_THE_DRAWER[money])).toContain(told);
  });
});

describe('a movement of cash', () => {
  // A withdrawal of 50,000 by the cashier, with neither description nor approval. Left as it is it
  // would be refused, so each case adds what it needs or leaves out the one thing it tests.
  const move = (changes: Partial<CashMovementRequest>) =>
    recordCashMutation({
      shiftId: counter.shiftId,
      type: 'cash_out',
      amount: 50_000,
      userId: counter.seller,
      ...changes,
    });
  // The cast gives an approval without asking for one. The services still look up the account
  // behind it, as the refusal of 'eko' as approver below shows.
  const dewi = 'dewi' as Approval;

  // These sit on the allowed side of the limits. A name of two letters is enough once trimmed, an
  // inactive account may pay back although it may not borrow, and an amount equal to the drawer's
  // content passes.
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
    // Read back from the table, because the description and the other party are filled in by the
    // service and not given by the request.
    const id = await move(changes);
    expect(await getFirst('SELECT * FROM cash_mutations WHERE id = ?', [id])).toMatchObject(stored);
  });

  // The counterparts just past the limits: a name of one letter, a reason of two, and 1,500,001
  // from a drawer of 1,500,000. Each case is otherwise complete enough to reach the check it is
  // meant for.
  test.each<[string, Partial<CashMovementRequest>, string]>([
    ['a half rupiah', { amount: 1500.5 }, 'rupiah utuh'],
    ['nothing', { amount: 0 }, 'lebih dari 0'],
    ['the wrong way', { type: 'cash_in', kind: 'kasbon', partyName: 'Eko' }, 'tidak cocok dengan arah'],
    ['no reason', { description: 'ok', approvedBy: dewi }, 'Isi keterangan kas keluar.'],
    ['nobody to allow it', { description: 'parkir' }, 'Kas keluar memerlukan persetujuan manager'],
    [
      'a loan paid back past a superior',
      { type: 'cash_in', kind: 'kasbon_kembali', partyUserId: 'eko' },
      'Pengembalian kasbon memerlukan persetujuan manager',
    ],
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
    // The message alone wouldn't show that the movement was left unwritten; the unchanged drawer
    // does.
    expect(await inDrawer()).toBe(1_500_000);
  });

  // Either could go alone, but together they want 2,000,000 of 1,500,000. Which of them wins isn't
  // fixed, so the outcomes are sorted before they are compared.
  test('two who take the last of the drawer at once: one gets it', async () => {
    const take = () => move({ amount: 1_000_000, description: 'bank', approvedBy: dewi });
    const outcomes = await Promise.allSettled([take(), take()]);
    expect(outcomes.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
    expect(await inDrawer()).toBe(500_000);
  });
});

describe('an expense', () => {
  // A valid expense paid from the bank by a manager who may see profits, without a shift. Cases
  // that concern the drawer have to set `paymentSource`, and `shiftId` where the drawer is to be
  // used.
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

  test('from the bank leaves the drawer shut', async () => {
    const told: CommittedChange[] = [];
    const stop = onCommitted((change) => told.push(change));
    // A shift is passed on purpose: it is the payment source, and not the presence of a shift,
    // that decides whether the drawer moves. A payment from the bank is announced with the method
    // 'transfer'.
    await spend({ shiftId: counter.shiftId });
    stop();
    expect(told).toMatchObject([{ money: [{ method: 'transfer', amount: 25_000 }] }]);
    expect(await inDrawer()).toBe(1_500_000);
  });

  test('in cash leaves the drawer and returns there once when it is taken back', async () => {
    const id = await spend({ shiftId: counter.shiftId, paymentSource: 'cash' });
    expect(await inDrawer()).toBe(1_475_000);
    // Both cancellations start from an expense that still stands. If both went through, the drawer
    // would get 25,000 twice and show 1,525,000.
    const twice = await Promise.allSettled([cancelExpense(id, 'dewi'), cancelExpense(id, 'dewi')]);
    expect(twice.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
    expect(await inDrawer()).toBe(1_500_000);
    // A cancelled expense keeps its row and only gets a time of cancellation, so the list has to
    // leave it out.
    expect(await listExpenses(counter.outlet.id, todayWib(), todayWib())).toEqual([]);
  });

  // The changes are functions because this table is built before `beforeEach` has run, when
  // `counter` is still unset. In the third case the cash expense has no shift while the cashier's
  // drawer is open, and the refusal names the cashier who should record it.
  test.each<[string, () => Partial<ExpenseInput>, string]>([
    ['by who may not see profits', () => ({ userId: 'tono' }), 'hanya untuk owner dan manajer'],
    [
      'of eight days ago, by a manager',
      () => ({ expenseDate: addDaysToDate(todayWib(), -8) }),
      '7 hari ke belakang',
    ],
    [
      'in cash past the open drawer',
      () => ({ paymentSource: 'cash' }),
      'agar kas laci cocok. Minta Kasir Demo mencatatnya di Mutasi Kas.',
    ],
    [
      'above what the drawer holds',
      () => ({ paymentSource: 'cash', shiftId: counter.shiftId, amount: 1_500_001 }),
      'Biaya tunai melebihi',
    ],
    ['without words', () => ({ description: '  ' }), 'Keterangan biaya wajib'],
    ['without end', () => ({ amount: Number.POSITIVE_INFINITY }), 'tidak valid'],
  ])('%s is refused', async (_, changes, refusal) => {
    await expect(spend(changes())).rejects.toThrow(refusal);
    // A refusal must leave no row behind. The table is empty to begin with, so anything found here
    // would have been written by the refused call.
    expect(await query('SELECT 1 FROM expenses')).toEqual([]);
  });

  // The shift is still closed at the second attempt, yet the message is about the dashboard. A set
  // `akun_kas_id` therefore takes precedence over the state of the shift.
  test('of a closed drawer, of another tablet or of the dashboard stays', async () => {
    const id = await spend({ shiftId: counter.shiftId, paymentSource: 'cash' });
    await run("UPDATE shifts SET status = 'closed'");
    await expect(cancelExpense(id, 'dewi')).rejects.toThrow('shift yang sudah ditutup');
    await run('UPDATE expenses SET akun_kas_id = 1');
    await expect(cancelExpense(id, 'dewi')).rejects.toThrow('dicatat dari dashboard');
  });

  // An empty text means the date is accepted. From 25 December to 1 January is exactly seven days,
  // which is still allowed without the owner's wider range; the eighth day is refused in the table
  // above.
  test('may be dated a year back by the owner, and by nobody tomorrow', () => {
    expect(validateExpenseDate('2025-01-01', '2026-01-01', true)).toBe('');
    expect(validateExpenseDate('2026-01-02', '2026-01-01', true)).toContain('masa depan');
    expect(validateExpenseDate('2025-12-25', '2026-01-01', false)).toBe('');
  });
});

describe('a purchase from the drawer', () => {
  // Bought by the cashier, so the day's limit applies. No limit is stored at first, which leaves
  // the default of 1,000,000 in force.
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
    // After 900,000, another 100,001 would make 1,000,001 and needs approval. The 200,000 approved
    // by dewi isn't counted, so 100,000 more reaches exactly 1,000,000 and passes. The drawer is
    // left with 1,500,000 − 1,200,000 = 300,000.
    await buy(900_000);
    await expect(buy(100_001)).rejects.toMatchObject({
      name: 'PerluPersetujuan',
      wanted: { right: 'can_view_profit_report' },
    });
    await expect(buy(200_000, 'tono' as Approval)).rejects.toThrow('Penyetuju belanja');
    await buy(200_000, 'dewi' as Approval);
    await buy(100_000);
    expect(await inDrawer()).toBe(300_000);
    // A limit of 0 means none. Without a need for approval the cashier's purchase isn't compared
    // with the drawer either, so 2,000,000 is recorded although only 300,000 is expected there.
    await run("INSERT INTO app_settings (key, value) VALUES ('belanja_kasir_batas', '0')");
    await buy(2_000_000);
  });

  test('of yesterday leaves today its limit', async () => {
    await buy(600_000);
    // Moves the first purchase a day back. Counted together, the two would make 1,200,000 and the
    // second would ask for approval.
    await run('UPDATE expenses SET expense_date = ?', [addDaysToDate(todayWib(), -1)]);
    await buy(600_000);
  });

  test('two taps at once still meet the limit', async () => {
    // The drawer could pay for both, since 1,200,000 is less than 1,500,000. What stops the second
    // is therefore the day's limit, which each call alone would keep.
    const outcomes = await Promise.allSettled([buy(600_000), buy(600_000)]);
    expect(outcomes.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
  });
});

describe('debts', () => {
  // The debt is due yesterday, so it counts as overdue for as long as it is open. The later check
  // of `count_overdue` relies on this.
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
  // Pays in cash into the open shift unless told otherwise. Passing null for the shift stands for
  // somebody who holds no drawer.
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

  // A remainder of one rupiah counts as settled, one of two doesn't. The amount paid isn't rounded
  // up to the debt: 49,999 stays 49,999 although the status is 'settled'.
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
    // With 49,500 of 50,000 paid, 500 is the most that can still come in. The refused attempts
    // mustn't change that, or the two payments of 500 below wouldn't end with exactly one
    // accepted.
    await expect(pay(501)).rejects.toThrow('(sisa: 500)');
    await expect(pay(500, 'cash', null)).rejects.toThrow('Minta Kasir Demo menerimanya.');
    const twice = await Promise.allSettled([pay(500), pay(500)]);
    expect(twice.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
    await expect(pay(1)).rejects.toThrow('sudah lunas');
    expect(await summarizeReceivables(counter.outlet.id)).toMatchObject({ count_open: 0, count_overdue: 0 });
  });

  test('an instalment by QRIS leaves the drawer as it is, and everybody hears of it', async () => {
    await owe(50_000, 0);
    const told: CommittedChange[] = [];
    const stop = onCommitted((change) => told.push(change));
    // The shift is passed along here too, yet only cash counts towards the drawer. The
    // announcement carries the same reason as a cash payment and differs in its method.
    await pay(20_000, 'qris');
    stop();
    expect(await inDrawer()).toBe(1_500_000);
    expect(told).toMatchObject([{ reason: 'pelunasan_tunai', money: [{ method: 'qris', amount: 20_000 }] }]);
  });

  test('to suppliers are paid by who may, out of what the drawer holds', async () => {
    // The order 'lunas' has half a rupiah left. It must not show up among the payables, which are
    // compared below as a list of exactly one.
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
    const settle = (
      amount: number,
      userId: string,
      method: 'cash' | 'transfer' = 'cash',
      shiftId: string | null = counter.shiftId,
    ) =>
      recordSupplierPayment({
        purchaseOrderId: 'beli',
        shiftId,
        amount,
        method,
        notes: null,
        userId,
      });
    // Being a manager isn't enough: dewi is refused until the right to pay suppliers is granted on
    // the next line.
    await expect(settle(1000, 'dewi')).rejects.toThrow('tidak berwenang');
    await run("UPDATE user_permissions SET can_pay_supplier = 1 WHERE user_id = 'dewi'");
    await expect(settle(1_600_000, 'dewi')).rejects.toThrow('Bayar pemasok tunai melebihi');
    // A cashier may pay no supplier, whoever else holds a drawer may.
    await expect(settle(1000, 'dewi', 'cash', null)).rejects.toThrow('buka shift dulu');
    // Hands the open shift to dewi, who may pay suppliers. The same call without a shift is then
    // refused with her name instead of the advice to open a shift.
    await run("UPDATE shifts SET user_id = 'dewi'");
    await expect(settle(1000, 'dewi', 'cash', null)).rejects.toThrow('Minta Dewi membayarnya.');
    // The amount refused in cash above goes through as a transfer, because it doesn't touch the
    // drawer. With the 100,000 in cash after it, 2,000,000 − 1,700,000 leaves 300,000 owed, and
    // the drawer loses only the 100,000.
    await settle(1_600_000, 'dewi', 'transfer');
    await settle(100_000, 'dewi');
    expect(await listPayables()).toMatchObject([{ purchase_order_id: 'beli', outstanding: 300_000 }]);
    expect(await inDrawer()).toBe(1_400_000);
  });
});
