import { afterEach, beforeEach, expect, test } from 'vitest';
import { query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { PerluPersetujuan } from '@/lib/people/approval';
import { depositApplied } from '@/lib/money/order-totals';
import { formatRupiah } from '@/lib/money/money';
import { asTask, latestTask } from '@/lib/server-wait';
import { nowIso, todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { mergeOpenOrders } from '@/services/bills/merge-orders';
import { pisahNotaTerbuka } from '@/services/bills/split-bill';
import { createLoyaltyMember } from '@/services/customers/loyalty-members';
import { saveLoyaltyTiers } from '@/services/customers/loyalty.service';
import { lookupMemberBenefits } from '@/services/customers/member-benefits';
import { readCartTotals } from '@/pages/kasir/use-cart-totals';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { processPayment, type PaymentInput } from '@/services/payment/process-payment';
import { useAppStore } from '@/stores/app.store';
import { useCartStoring } from '@/stores/cart-storing';
import { useCartStore } from '@/stores/cart.store';
import { useBayarTamuStore } from '@/stores/guest-payments.store';
import { loadOffers } from '@/stores/offers.store';
import { sinkronSedangBerjalan, startSyncEngine, syncNow } from '@/sync/sync.service';
import { keepCart, shownBill, startSale } from '#test/cashier';
import { connectToServer } from '#test/central-server/connected';
import { payAsGuest } from '#test/central-server/guest-payments';
import type { CentralServer } from '#test/central-server/server';
import { keepFilesInMemory } from '#test/files';
import { promotion, voucher } from '#test/promotions';
import { approvalBy } from '#test/accounts';
import { userOf, type Counter } from '#test/sale';
import { leaveSyncIdle } from '#test/sync-engine';
import { createWayToMoney, type Charged, type Till } from './way-to-money';

let server: CentralServer;
let counter: Counter;
let orderId: string;
let told: string[];
const cart = useCartStore.getState;
const bills = () => server.business.sync.records;

beforeEach(async () => {
  counter = await startSale([2], { customerName: 'Ratna' });
  server = await connectToServer();
  await useAppStore.getState().hydrateFromDb();
  counter.outlet = useAppStore.getState().outlet!;
  useBayarTamuStore.setState({ daftar: [], keadaan: {}, kabar: null });
  keepFilesInMemory();
  startSyncEngine();
  told = [];
  asked = [];
});
afterEach(async () => {
  await server.close();
  await expect.poll(sinkronSedangBerjalan).toBe(false);
  leaveSyncIdle();
});

/** Who stands there says yes to whatever is asked, and remembers the questions. */
let asked: string[];
const till: Till = {
  isThere: () => true,
  tell: (message) => void told.push(message),
  showChanges: () => void asked.push('totals'),
  answerDoubt: async ({ news }) => {
    asked.push(news.jenis);
    return { reason: null };
  },
  answerGuestMoney: async ({ text }) => {
    asked.push(text);
    return null;
  },
  sayWhyTakenOff: async (lines) => {
    asked.push(`taken off: ${lines.map(({ name }) => name).join()}`);
    return { alasan: 'Salah pesan' };
  },
  allowDebt: async () => ({ bonApprovedBy: null }),
  withApproval: async (operation) => {
    try {
      return await operation(null);
    } catch (failure) {
      if (!(failure instanceof PerluPersetujuan)) throw failure;
      asked.push(failure.message);
      return operation(approvalBy(counter.owner));
    }
  },
};

const TEN_OFF: AppliedDiscount = {
  source: 'manual',
  value_type: 'percent',
  value: 10,
  amount: 0,
  label: '',
  promotion_id: null,
  voucher_id: null,
  approved_by: null,
};
const GAME = "arena_sesi_id = 'main', arena_meja = 'Meja 1'";
const RENT = { menu_item_id: 'sewa', variant_id: 'sewa-main' };
const OF_OTHERS = { type: 'manual', value_type: 'nominal', value: 1000, amount: 1000 };

const TIER = {
  tier_order: 1,
  name: 'Perak',
  color: '#94A3B8',
  min_points: 0,
  discount_cap: 0,
  birthday_discount_cap: 0,
  birthday_window_days: 7,
};

/** The saved bill lies open at the checkout. */
async function openBill(discount?: Partial<AppliedDiscount>) {
  if (discount) cart().setOrderDiscount({ ...TEN_OFF, ...discount });
  orderId = (await keepCart()).orderId;
  await syncNow(true);
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
}

function bill() {
  const deposit = Number(bills().find('orders', orderId)?.data.deposit_amount ?? 0);
  const shown = { ...shownBill(counter), totals: readCartTotals()! };
  return {
    ...shown,
    deposit,
    toPay: shown.totals.total - depositApplied({ ...shown.totals, deposit_amount: deposit }),
  };
}
const ways = { namedId: null, mayMix: true, mayTakeQris: true, counted: [] };
const store = async (...paid: Parameters<typeof processPayment>) => {
  const { warning } = await processPayment(...paid);
  if (warning) told.push(warning);
  return true;
};

function guestAdds(dish: object = {}): void {
  const [known] = bills().rows('order_items');
  const created_at = new Date(Date.now() + 1000).toISOString();
  bills().store('order_items', {
    ...known,
    id: newId(),
    name: 'Es Krim',
    quantity: 1,
    unit_price: 10_000,
    subtotal: 10_000,
    created_at,
    ...dish,
  });
  bills().change('orders', orderId, { updated_at: created_at });
}

const photo = () => new Blob(['foto']);
const PAID: Readonly<Record<string, (toPay: number) => PaymentInput>> = {
  cash: (received) => ({ method: 'cash', received }),
  qris: () => ({ method: 'qris', proof: photo() }),
  transfer: () => ({ method: 'transfer', proof: photo() }),
};

async function duesAfterwards() {
  for (let round = 0; round < 3; round += 1) {
    await expect.poll(sinkronSedangBerjalan).toBe(false);
    await syncNow(true);
  }
  return query(
    `SELECT o.status, o.total, o.arena_sesi_id AS game, SUM(CASE barang.cancelled WHEN 0 THEN barang.quantity ELSE 0 END) AS dishes
     FROM orders AS o JOIN order_items AS barang ON barang.order_id = o.id GROUP BY o.id ORDER BY o.status`,
  );
}

test.each<
  [
    string,
    {
      by?: 'cash' | 'qris';
      before?: boolean;
      discount?: Partial<AppliedDiscount>;
      more?: string;
      dish?: object;
    },
  ]
>([
  ['before, and the guest pays without it', { by: 'cash', before: true }],
  ['before, and the guest pays without it by QRIS', { before: true, discount: {} }],
  ['while the guest pays', {}],
  ['while the guest pays with a discount', { discount: {} }],
  [
    'while the guest pays with a voucher of some percent',
    { discount: { source: 'voucher', voucher_id: 'v' } },
  ],
  ['while the guest pays with a member’s discount', { more: 'loyalty_discount_amount = 5000' }],
  ['while the guest pays what a deposit has left', { more: 'deposit_amount = 5000' }],
  ['while the guest pays, and another tablet opens the bill', { more: 'held' }],
  ['while players pay for their game', { more: GAME }],
  ['while players pay, and is an hour more of their game', { more: GAME, dish: RENT }],
])('a dish that comes %s stays due', async (_, { by = 'qris', before = false, discount, more, dish }) => {
  if (discount?.voucher_id) {
    await runBatch([
      insertRow('promotions', promotion({ type: 'voucher' })),
      insertRow('vouchers', voucher({ id: 'v' })),
    ]);
  }
  if (dish) {
    await runBatch([
      insertRow('menu_items', { id: 'sewa', name: 'Sewa', base_price: 0, is_active: 0 }),
      insertRow('item_variants', { id: 'sewa-main', item_id: 'sewa', name: 'Main', price: 0, is_active: 0 }),
    ]);
  }
  await openBill(discount);
  if (more && more !== 'held') {
    await run(`UPDATE orders SET ${more}, is_dirty = 1`);
    await syncNow(true);
    cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  }
  const way = createWayToMoney();
  if (before) guestAdds();
  const shown = bill();
  const charged = await way.charge({ ...ways, by, bill: shown }, till);
  expect(asked).toEqual(before ? ['berubah'] : []);
  if (!before) {
    guestAdds(dish);
    if (more === 'held') bills().change('orders', orderId, { owner_device_id: 'perangkat-2' });
    await syncNow(true);
  }
  const input = { ...PAID[by]!(shown.toPay), agreed: charged!.agreed };
  expect(await way.pay(shown, input, till, store)).toBe(true);
  expect(told).toEqual([expect.stringMatching(/^Es Krim baru dipesan dan belum dibayar: nota /)]);
  expect(asked).toHaveLength(before ? 1 : 0);
  const game = more === GAME ? 'main' : null;
  expect(await duesAfterwards()).toEqual([
    { status: 'open', total: expect.any(Number), dishes: 1, game },
    { status: 'paid', total: shown.totals.total, dishes: 2, game },
  ]);
});

test('a dish that the guest first wants to pay later, and then now, is paid', async () => {
  await openBill();
  const way = createWayToMoney();
  guestAdds();
  await way.charge({ ...ways, by: 'cash', bill: bill() }, till);
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  expect(await way.charge({ ...ways, by: 'cash', bill: bill() }, till)).not.toBeNull();
  expect(cart().items.map(({ name }) => name)).toContain('Es Krim');
});

/** A guest has paid by QRIS, and the bill is no longer what was asked for. */
async function payMeanwhile(
  meanwhile: () => Promise<unknown>,
  by: 'qris' | 'transfer' = 'qris',
  hasCome = false,
) {
  const way = createWayToMoney();
  const shown = bill();
  const { agreed } = (await way.charge({ ...ways, by, bill: shown }, till)) as Charged;
  await meanwhile();
  const input = { ...PAID[by]!(shown.toPay), hasCome };
  expect(await way.pay(shown, { ...input, agreed }, till, store)).toBe(false);
  const payAgain = () => way.pay(bill(), { ...input, agreed: null }, till, store);
  return { payAgain, paid: shown.toPay, watch: way.watch };
}

test.each<[string, number, (dish: CartLine) => void]>([
  ['nothing', 2, () => undefined],
  ['a dish more', 3, (dish) => cart().addItem({ ...dish, notes: 'Pedas', quantity: 1 })],
  ['a portion less', 1, ({ line_id }) => cart().updateQty(line_id, 1)],
  ['less of what was called off', 2, () => cart().updateQty(cart().items[1]!.line_id, 1)],
  [
    'a discount that another tablet gives as well',
    2,
    () => cart().setOrderDiscount({ ...TEN_OFF, amount: 6000 }),
  ],
])(
  'with %s in the cart, what was called off while the guest paid goes back, what was ordered stays due, and the next press stores the payment',
  async (_, left, change) => {
    useCartStore.setState({
      items: [...cart().items, { ...cart().items[0]!, line_id: 'kedua', name: 'Roti', quantity: 2 }],
    });
    await openBill();
    change(cart().items[0]!);
    const [dish] = await query<{ id: string; subtotal: number }>(
      "SELECT id, subtotal FROM order_items WHERE name = 'Roti'",
    );
    const { payAgain, watch } = await payMeanwhile(async () => {
      const updated_at = new Date(Date.now() + 1000).toISOString();
      bills().change('order_items', dish!.id, { cancelled: 1, cancel_reason: 'Menu habis' });
      guestAdds();
      const isGiven = cart().orderDiscount !== null;
      if (isGiven) bills().store('order_discounts', { id: 'lain', order_id: orderId, ...OF_OTHERS });
      bills().change('orders', orderId, { updated_at, discount_amount: isGiven ? 1000 : 0 });
      await syncNow(true);
    });
    expect(told).toEqual([
      expect.stringMatching(
        /^Roti sudah .* di tempat lain\. Rp\s[\d.]+ kembali ke tamu\. Lalu simpan sekali lagi\.$/,
      ),
    ]);
    // Nobody is asked about what isn't paid here.
    expect(await watch.hear(orderId)).toBeNull();
    expect(await payAgain()).toBe(true);
    expect(await duesAfterwards()).toMatchObject([
      { status: 'open', dishes: 1 },
      { status: 'paid', dishes: left },
    ]);
  },
);

test.each([
  ['on it', true],
  ['on the whole bill', false],
])(
  'what was weighed anew is paid with the discount %s that was allowed, though others change the bill while the guest pays',
  async (_, isOnDish) => {
    const [dish] = cart().items;
    const isAllowed = dish!.unit_price / 5;
    const discount = { ...TEN_OFF, amount: isAllowed };
    useCartStore.setState({
      items: [{ ...dish!, satuan: 'kg', discount: isOnDish ? discount : null }],
      orderDiscount: isOnDish ? null : discount,
    });
    await runBatch([
      { statement: "UPDATE menu_items SET jual_pecahan = 1, satuan_jual = 'kg'" },
      settingUpsertStatement('discount_approval_threshold_amount', String(isAllowed)),
    ]);
    await openBill();
    counter.seller = await userOf('cashier');
    cart().updateQty(cart().items[0]!.line_id, 3);
    const { payAgain } = await payMeanwhile(async () => {
      const updated_at = new Date(Date.now() + 1000).toISOString();
      bills().change('orders', orderId, { updated_at, delivery_fee: 1000 });
      await syncNow(true);
    });
    expect(asked).toEqual([expect.stringContaining('persetujuan')]);
    expect(await payAgain()).toBe(true);
    expect(asked).toHaveLength(1);
    expect(await duesAfterwards()).toMatchObject([{ status: 'paid', dishes: 3 }]);
  },
);

/** The member who pays has their birthday. Gives the way to use up the year's discount at another tablet. */
async function celebrate(): Promise<() => Promise<void>> {
  const outletId = counter.outlet.id;
  await saveLoyaltyTiers(outletId, [{ ...TIER, discount_pct: 5, birthday_discount_pct: 20 }], counter.owner);
  const { id: memberId } = await createLoyaltyMember(
    outletId,
    { name: 'Ratna', phone: '08123456789', birthDate: `1990${todayWib().slice(4)}` },
    counter.owner,
  );
  cart().setLoyaltyInfo((await lookupMemberBenefits(outletId, '08123456789', bill().totals.subtotal))!);
  const claim = { member_id: memberId, claim_year: Number(todayWib().slice(0, 4)), claimed_at: nowIso() };
  return () => runBatch([insertRow('loyalty_birthday_claims', { id: 'lain', order_id: 'lain', ...claim })]);
}

test('a member whose birthday discount was used elsewhere while they paid is told what is missing, and pays that', async () => {
  await openBill();
  const { payAgain, paid } = await payMeanwhile(await celebrate());
  const missing = formatRupiah(bill().toPay - paid);
  expect(told).toEqual([
    `Diskon ulang tahun member ini sudah dipakai di tempat lain. Tamu masih kurang ${missing}. Terima sisanya, lalu simpan.`,
  ]);
  expect(bill().totals.loyaltyDiscountAmount).toBe(bill().totals.subtotal / 20);
  expect(await payAgain()).toBe(true);
});

const USED_UP = 'UPDATE vouchers SET used_count = max_uses';
test.each<
  [
    string,
    { end?: string; isSaved?: boolean; isBirthday?: boolean; promoted?: number; by?: 'transfer' },
    string,
  ]
>([
  ['is used up elsewhere', {}, 'Voucher sudah habis terpakai.'],
  ['with which the bill was saved is used up', { isSaved: true }, 'Voucher sudah habis terpakai.'],
  [
    'with which the bill was saved is switched off',
    { isSaved: true, end: 'UPDATE vouchers SET is_active = 0' },
    'Voucher sudah tidak aktif.',
  ],
  [
    'expires during a transfer',
    { by: 'transfer', end: "UPDATE vouchers SET valid_to = '2000-01-01'" },
    'Voucher sudah kedaluwarsa.',
  ],
  [
    'of a new sale is used up, and a promotion takes its place',
    { promoted: 10 },
    'Voucher sudah habis terpakai.',
  ],
  [
    'is used up together with the birthday discount',
    { isBirthday: true },
    'Diskon ulang tahun member ini sudah dipakai di tempat lain. Voucher sudah habis terpakai.',
  ],
])(
  'where a voucher %s while the guest pays, it leaves the cart, and what is missing is told and paid',
  async (_, { end = USED_UP, isSaved, isBirthday, promoted = 0, by }, why) => {
    await runBatch([
      insertRow('promotions', promotion({ type: 'voucher', value: 50 })),
      insertRow('vouchers', voucher({})),
      ...(promoted
        ? [insertRow('promotions', promotion({ id: 'semua', type: 'discount_order', value: promoted }))]
        : []),
    ]);
    const half = { source: 'voucher', value: 50, voucher_id: 'voucher' } as const;
    if (promoted) await loadOffers();
    else await openBill(isSaved ? half : undefined);
    if (!isSaved) cart().setOrderDiscount({ ...TEN_OFF, ...half });
    const claimBirthday = isBirthday && (await celebrate());
    const { payAgain, paid } = await payMeanwhile(async () => {
      await run(end);
      if (claimBirthday) await claimBirthday();
    }, by);
    const { totals, toPay } = bill();
    expect(totals.discountAmount).toBe((totals.subtotal * promoted) / 100);
    expect(told).toEqual([
      `${why} Tamu masih kurang ${formatRupiah(toPay - paid)}. Terima sisanya, lalu simpan.`,
    ]);
    expect(await payAgain()).toBe(true);
    expect(await query('SELECT voucher_id FROM order_discounts WHERE voucher_id IS NOT NULL')).toEqual([]);
  },
);

const NO_PORTION_LESS = /^Bill ini berubah di tempat lain\. Simpan sekali lagi\.$/;

test.each([
  ['one portion is paid elsewhere', 3, false, 2, /^1x .+ di tempat lain\. Rp\s[\d.]+ kembali ke tamu\. Lalu/],
  ['one portion has been on another bill', 3, true, 3, NO_PORTION_LESS],
  ['two portions were taken off here, and one is paid elsewhere', 1, false, 1, NO_PORTION_LESS],
])('a guest pays for what is left of three portions: %s', async (_, wanted, comesBack, left, sentence) => {
  cart().updateQty(cart().items[0]!.line_id, 3);
  await openBill();
  const [dish] = cart().items;
  cart().updateQty(dish!.line_id, wanted);
  const { payAgain, paid } = await payMeanwhile(async () => {
    const choices = [{ id: dish!.line_id, jumlah: 1 }];
    const { baruId } = await pisahNotaTerbuka(orderId, choices, counter.owner);
    if (comesBack) await mergeOpenOrders(orderId, [baruId]);
  });
  expect(told).toEqual([expect.stringMatching(sentence)]);
  if (left < wanted) expect(told[0]).toContain(formatRupiah(paid - bill().toPay));
  expect(await payAgain()).toBe(true);
  expect(await duesAfterwards()).toContainEqual(expect.objectContaining({ status: 'paid', dishes: left }));
});

test('of equal dishes that stand apart on a bill, only so many are called gone as are', async () => {
  cart().addItem({ ...cart().items[0]!, notes: 'Pedas', quantity: 1 });
  await openBill();
  const [, spicy] = cart().items;
  await payMeanwhile(() => pisahNotaTerbuka(orderId, [{ id: spicy!.line_id, jumlah: 1 }], counter.owner));
  expect(told).toEqual([expect.stringContaining(`1x ${spicy!.name} sudah`)]);
});

async function payElsewhere(): Promise<void> {
  const updated_at = new Date(Date.now() + 1000).toISOString();
  bills().change('orders', orderId, { status: 'paid', payment_method: 'qris', updated_at });
  await syncNow(true);
}

test('the money for a bill that was paid elsewhere meanwhile goes back', async () => {
  await openBill();
  await payMeanwhile(payElsewhere);
  expect(told).toEqual([
    expect.stringMatching(/^Bill ini sudah dibayar di tempat lain\. Kembalikan Rp\s[\d.]+ ke tamu\.$/),
  ]);
});

test.each([
  ['is paid elsewhere', payElsewhere, /dibayar di tempat lain\. Di sini tidak ada uang yang diterima\.$/],
  [
    'becomes less',
    () => pisahNotaTerbuka(orderId, [{ id: cart().items[0]!.line_id, jumlah: 1 }], counter.owner),
    /di tempat lain\. Simpan sekali lagi\.$/,
  ],
])('nothing is given back of what has come by phone for a bill that %s', async (_, meanwhile, sentence) => {
  await openBill();
  await payMeanwhile(meanwhile, 'qris', true);
  expect(told).toEqual([expect.stringMatching(sentence)]);
});

test.each<[string, () => Promise<unknown>, number]>([
  ['while the bill is still checked', openBill, 0],
  [
    'at the question about money from a phone',
    async () => {
      await openBill();
      payAsGuest(server.business, { nota: [orderId], nominal: bill().toPay });
    },
    1,
  ],
  [
    'at the question why a dish was taken off',
    async () => {
      await openBill();
      cart().updateQty(cart().items[0]!.line_id, 1);
    },
    1,
  ],
])('whoever goes on to another screen %s hears that it isn’t paid', async (_, begin, questions) => {
  await begin();
  const leave = async () => {
    asked.push('left');
    return null;
  };
  const leaving: Till = {
    ...till,
    isThere: () => asked.length < questions,
    answerGuestMoney: leave,
    sayWhyTakenOff: leave,
  };
  const way = createWayToMoney();
  const shown = bill();
  const charged = await way.charge({ ...ways, by: 'cash', bill: shown }, leaving);
  if (charged) {
    const input = { ...PAID.cash!(shown.toPay), agreed: charged.agreed };
    expect(await way.pay(shown, input, leaving, store)).toBe(false);
  }
  expect(told).toEqual(['Layar bayar ditutup saat bill masih diperiksa.']);
});

test.each<[string, () => unknown, (paid: string) => string[]]>([
  ['is stored', () => {}, () => []],
  [
    'goes back where another tablet has taken the money',
    () => bills().change('orders', orderId, { status: 'paid', updated_at: nowIso() }),
    (paid) => [`Bill ini sudah dibayar di tempat lain. Kembalikan ${paid} ke tamu.`],
  ],
  [
    'goes back where only the server has heard so far that another tablet has taken the money',
    () => {
      bills().change('orders', orderId, { status: 'paid', updated_at: nowIso() });
      void server.disturb('/api/v1/mobile/sync/pull', { status: 500 });
    },
    (paid) => [`Bill ini sudah dibayar di tempat lain. Kembalikan ${paid} ke tamu.`],
  ],
  [
    'is told where it is refused',
    () => run('UPDATE outlets SET payment_cash = 0'),
    (paid) => [expect.stringContaining(`Tamu sudah membayar ${paid}: jangan tagih lagi.`)],
  ],
])(
  'what friends have paid %s, and the next guest’s sale stays as it is, though their cashier leaves while the bill is still checked',
  async (_, change, outcome) => {
    await openBill();
    const shown = bill();
    const way = createWayToMoney();
    const { agreed } = (await way.charge({ ...ways, by: 'bagi-rata', bill: shown }, till)) as Charged;
    const parts = halvesOf(shown.toPay);
    await change();
    const leaving: Till = { ...till, isThere: () => false, answerDoubt: async () => null };
    const paying = way.pay(shown, { method: 'split', parts, agreed }, leaving, store);
    // Nobody begins the next sale meanwhile.
    expect(useCartStoring.getState().isStoring).toBe(true);
    cart().clearCart();
    const orderDiscount: AppliedDiscount = { ...TEN_OFF, source: 'voucher', voucher_id: 'habis' };
    useCartStore.setState({ orderDiscount });
    const expected = outcome(formatRupiah(shown.toPay));
    expect([await paying, ...told]).toEqual([expected.length === 0, ...expected]);
    expect(cart().orderDiscount).toBe(orderDiscount);
  },
);

function halvesOf(toPay: number) {
  const half = toPay / 2;
  const share = {
    metode: 'cash',
    payment_method_id: null,
    jumlah: half,
    diterima: half,
    kembalian: 0,
  } as const;
  return [1, 2].map((urutan) => ({
    ...share,
    id: newId(),
    urutan,
    bagian_ke: urutan,
    bagian_dari: 2,
    bukti: null,
    foto: null,
  }));
}

test('once the last friend has paid, whoever gives up waiting for the tablet that holds the bill ends the payment', async () => {
  await openBill();
  const shown = bill();
  const way = createWayToMoney();
  const { agreed } = (await way.charge({ ...ways, by: 'bagi-rata', bill: shown }, till)) as Charged;
  bills().change('orders', orderId, { owner_device_id: 'perangkat-2' });
  await syncNow(true);
  const path = `/api/v1/mobile/sync/orders/${orderId}/ambil-alih`;
  const isAsked = server.disturb(path, 'silent');
  const input = { method: 'split', parts: halvesOf(shown.toPay), agreed } as const;
  const paying = asTask(() => way.pay(shown, input, till, store), 'money');
  await isAsked;
  latestTask().giveUp();
  expect(await paying).toBe(false);
  expect(told).toEqual([
    expect.stringMatching(
      /^Server belum menjawab\..*jangan tagih lagi\. Simpan sekali lagi, atau kembalikan/,
    ),
  ]);
  expect(server.calls.filter((call) => call.path === path)).toHaveLength(1);
  expect(await way.pay(shown, input, till, store)).toBe(true);
});

test('money that a guest has sent a moment ago is known before cash is taken', async () => {
  await openBill();
  const shown = bill();
  payAsGuest(server.business, { id: 'hp', nota: [orderId], nominal: shown.toPay });
  expect(await createWayToMoney().charge({ ...ways, by: 'cash', bill: shown }, till)).toBeNull();
  expect(asked).toEqual([expect.stringContaining('sudah bayar QRIS')]);
});

test('without a server nobody waits, and dishes that were taken off want their reason before the guest pays', async () => {
  await openBill();
  await run("UPDATE app_settings SET value = 'offline' WHERE key = 'mode'");
  server.calls.length = 0;
  cart().updateQty(cart().items[0]!.line_id, 1);
  const charged = await createWayToMoney().charge({ ...ways, by: 'qris', bill: bill() }, till);
  expect(charged?.agreed.cancellation).toEqual({ alasan: 'Salah pesan' });
  expect(server.calls).toEqual([]);
});
