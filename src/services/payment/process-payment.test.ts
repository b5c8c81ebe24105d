import { expect, test, vi } from 'vitest';
import { getFirst, query, run, runBatch } from '@/db/database';
import { insertRow, updateRow } from '@/db/statements';
import type * as Turns from '@/db/turns';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import { todayWib } from '@/lib/time';
import { createLoyaltyMember } from '@/services/customers/loyalty-members';
import { saveLoyaltyProgram, saveLoyaltyTiers } from '@/services/customers/loyalty.service';
import { lookupMemberBenefits } from '@/services/customers/member-benefits';
import { changedSinceOpened } from '@/services/bills/bill-news';
import { cartTotals } from '@/services/order/bill/cart-content';
import { orderBillSummary } from '@/services/order/bill/amounts-due';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { PerluPembatalanBarang } from '@/services/order/ground/refusals';
import { useCartStore } from '@/stores/cart.store';
import { approvalBy } from '#test/accounts';
import { keepCart, NOBODY, payCart as pay, startSale } from '#test/cashier';
import { keepFilesInMemory } from '#test/files';
import { userOf } from '#test/sale';
import { writtenBy } from '#test/written';
import { paidInParts } from './paid-in-parts';
import { processPayment, type PartWithProof, type PaymentInput } from './process-payment';

/** How often anything has waited for the database. */
const turns = vi.hoisted(() => ({ taken: 0 }));
vi.mock('@/db/turns', async (original) => {
  const { createTurns, ...others } = await original<typeof Turns>();
  return {
    ...others,
    createTurns: () => {
      const inTurn = createTurns();
      return <T>(lane: Turns.Lane, task: () => Promise<T>) => {
        turns.taken += 1;
        return inTurn(lane, task);
      };
    },
  };
});

const cart = useCartStore.getState;
const bronze = { tier_order: 1, name: 'Perunggu', color: '#94A3B8', min_points: 0 };
const gifts = { discount_pct: 0, discount_cap: 0, birthday_discount_cap: 0, birthday_window_days: 0 };

test.each([
  ['the buyer', 'budi', '0812'],
  ['somebody else', 'Bu Sri', null],
])("a debt of %s has no other person's phone number", async (_, name, customer_phone) => {
  const counter = await startSale([1], { customerName: 'Budi', customerPhone: '0812' });
  await run('UPDATE outlets SET payment_credit = 1');
  await pay(counter, { method: 'credit' }, { customerId: null, name, phone: '', due: '' });
  expect(await getFirst('SELECT customer_phone FROM receivables')).toEqual({ customer_phone });
});

const part = (urutan: number, metode: PartWithProof['metode'], jumlah: number, diterima = 0) => ({
  id: `bagian-${urutan}`,
  urutan,
  metode,
  payment_method_id: null,
  jumlah,
  diterima,
  kembalian: diterima && diterima - jumlah,
  bagian_ke: urutan,
  bagian_dari: 3,
  bukti: null,
  foto: null,
});

test('a divided payment keeps what each guest gave and got back, with his own proof', async () => {
  const { kept } = keepFilesInMemory();
  const counter = await startSale([2], { customerName: 'Ratna', notes: 'Meja luar' }, 'cashier');
  await addProvider(counter.outlet.id);
  const [qris, transfer] = [new Blob(['qris']), new Blob(['transfer'])];
  const parts = [
    part(1, 'cash', 17_800, 20_000),
    { ...part(2, 'qris', 25_000), payment_method_id: 'bca', foto: qris },
    { ...part(3, 'transfer', 15_000), foto: transfer },
  ];
  const { orders, order_payments } = await writtenBy(() => pay(counter, { method: 'split', parts }));
  const [ofQris, ofTransfer] = [...kept.keys()];
  expect([kept.get(ofQris!), kept.get(ofTransfer!)]).toEqual([qris, transfer]);
  const money = { payment_method: 'split', cash_tendered: 20_000, change_amount: 2200 };
  expect(orders).toMatchObject([{ ...money, total: 57_800, payment_proof_image: ofQris }]);
  const share = { order_id: 'orders', bagian_dari: 3 };
  expect(order_payments).toEqual([
    { ...share, urutan: 1, bagian_ke: 1, metode: 'cash', jumlah: 17_800, diterima: 20_000, kembalian: 2200 },
    {
      ...share,
      urutan: 2,
      bagian_ke: 2,
      metode: 'qris',
      payment_method_id: 'bca',
      jumlah: 25_000,
      bukti: ofQris,
    },
    { ...share, urutan: 3, bagian_ke: 3, metode: 'transfer', jumlah: 15_000, bukti: ofTransfer },
  ]);
});

test('a sale keeps all that came with it: the member, the voucher, the tip, the provider and who shares it', async () => {
  const { kept } = keepFilesInMemory();
  const buyer = { customerName: 'Ani', notes: 'Meja luar', splitCount: 3 };
  const { outlet, owner, seller: userId, shiftId } = await startSale([2], buyer, 'cashier');
  const program = { programName: 'Teman Kopi', pointsPerRupiah: 0.001, inactivityMonths: 12 };
  await saveLoyaltyProgram(outlet.id, program, owner);
  await saveLoyaltyTiers(outlet.id, [{ ...bronze, ...gifts, birthday_discount_pct: 5 }], owner);
  const ani = { name: 'Ani', phone: '0811111111', birthDate: todayWib() };
  await createLoyaltyMember(outlet.id, ani, owner);
  cart().setLoyaltyInfo((await lookupMemberBenefits(outlet.id, ani.phone, 0))!);
  await addProvider(outlet.id);
  const voucher = (await getFirst<{ id: string }>('SELECT id FROM vouchers'))!;
  const orderDiscount = {
    source: 'voucher',
    value_type: 'percent',
    value: 10,
    amount: 5000,
    label: '',
    promotion_id: null,
    voucher_id: voucher.id,
    approved_by: null,
  } as const;
  useCartStore.setState({ orderDiscount });
  const totals = calculateOrderTotals(cart().items, outlet, [orderDiscount], 2000);
  const sale = { cart: cart(), outletId: outlet.id, userId, shiftId, totals, toPay: totals.total + 2000 };
  const shown = { deposit: 0, tip: 2000, tippedId: await userOf('manager'), debtor: NOBODY };
  const { orders, ...written } = await writtenBy(() =>
    processPayment({ ...sale, ...shown }, { method: 'qris', namedId: 'bca', proof: new Blob(['foto']) }),
  );
  expect(orders).toMatchObject([
    {
      notes: 'Meja luar · Bagi rata 3 orang',
      discount_amount: 5000,
      loyalty_discount_amount: 2000,
      loyalty_member_id: 'Ani',
      tip_amount: 2000,
      waiter_id: 'Manajer Demo',
      payment_method: 'qris',
      payment_method_id: 'bca',
      payment_proof_image: [...kept.keys()][0],
    },
  ]);
  expect(written).toEqual({
    audit_log: [expect.objectContaining({ action: 'create_paid' })],
    inventory_postings: [expect.objectContaining({ kind: 'deduct' })],
    order_items: [expect.objectContaining({ subtotal: 50_000 })],
    loyalty_birthday_claims: [
      { member_id: 'Ani', order_id: 'orders', claim_year: Number(todayWib().slice(0, 4)), claimed_at: 'now' },
    ],
    loyalty_members: [
      {
        id: 'Ani',
        total_points: 43,
        total_spend: 43_000,
        visit_count: 1,
        last_transaction_at: 'now',
        is_dirty: 0,
      },
    ],
    loyalty_point_logs: [{ member_id: 'Ani', order_id: 'orders', points_delta: 43, reason: 'purchase' }],
    order_discounts: [
      {
        order_id: 'orders',
        voucher_id: 'vouchers',
        type: 'voucher',
        value_type: 'percent',
        value: 10,
        amount: 5000,
        is_dirty: 0,
      },
    ],
    voucher_usages: [{ voucher_id: 'vouchers', order_id: 'orders', used_at: 'now', used_by: 'Kasir Demo' }],
    vouchers: [{ id: 'vouchers', used_count: 1 }],
  });
});

test.each<[string, (lineId: string) => void]>([
  ['as it was opened', () => undefined],
  ['with more of a dish', (lineId) => cart().updateQty(lineId, 3)],
])('what another tablet takes off a bill after it was opened is paid too, %s', async (_, change) => {
  const counter = await startSale([2, 1], { customerName: 'Ratna' });
  const { orderId } = await keepCart();
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  change(cart().items[0]!.line_id);
  const before = cartTotals(cart(), counter.outlet).subtotal;
  await run(`INSERT INTO order_discounts (id, order_id, type, value_type, value, amount)
    SELECT 'lain', id, 'discount_order', 'nominal', 10000, 10000 FROM orders`);
  await expect(pay(counter)).rejects.toThrow('Diskon bill ini berubah di tablet lain.');
  cart().takeNews((await changedSinceOpened(cart(), new Set()))!);
  expect(await changedSinceOpened(cart(), new Set())).toBeNull();
  await pay(counter);
  expect(await query('SELECT status, subtotal, discount_amount FROM orders')).toEqual([
    { status: 'paid', subtotal: before, discount_amount: 10_000 },
  ]);
  // Its row has a new id here: the server is to drop the old one.
  expect(await query('SELECT discount_id FROM potongan_dilepas')).toEqual([{ discount_id: 'lain' }]);
});

test.each([
  ['new sale', false],
  ['kept bill', true],
])('of a %s the change is shown when the money is stored, before the stock has moved', async (_, isKept) => {
  const counter = await startSale([1], { customerName: 'Ratna' });
  if (isKept) cart().hydrateFromOrder(await resumeOrderToCart((await keepCart()).orderId));
  let atChange: unknown;
  await pay(counter, undefined, undefined, async () => {
    atChange = await getFirst(`SELECT orders.status, posting.status AS stock FROM orders
      JOIN inventory_postings AS posting ON posting.order_id = orders.id`);
  });
  expect(atChange).toEqual({ status: 'paid', stock: 'pending' });
});

test('a bill costs what the dashboard has stored with it, and its member collects points', async () => {
  const counter = await startSale([2], { customerName: 'Ratna', orderType: 'delivery' });
  const { outlet, owner } = counter;
  const program = { programName: 'Teman Kopi', pointsPerRupiah: 0.001, inactivityMonths: 12 };
  await saveLoyaltyProgram(outlet.id, program, owner);
  const { id } = await createLoyaltyMember(outlet.id, { name: 'Ratna', phone: '0811111111' }, owner);
  const { orderId } = await keepCart();
  const stored = { loyalty_discount_amount: 5000, loyalty_member_id: id, delivery_fee: 9000 };
  await runBatch([updateRow('orders', orderId, stored)]);
  const { total } = await orderBillSummary(orderId, false);
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  await pay(counter);
  expect(await getFirst('SELECT * FROM orders')).toMatchObject({ ...stored, status: 'paid', total });
  expect(await getFirst('SELECT total_points, total_spend FROM loyalty_members')).toEqual({
    total_points: 45,
    total_spend: 45_000,
  });
});

test('what is typed for the delivery, and a member who was let go, stay so on a bill that is paid later', async () => {
  const { outlet } = await startSale([2], { customerName: 'Ratna', orderType: 'delivery' });
  const { orderId } = await keepCart();
  await run('UPDATE orders SET loyalty_discount_amount = 5000, delivery_fee = 9000');
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  cart().clearLoyalty();
  cart().setDeliveryFee(12_000);
  const { total } = cartTotals(cart(), outlet);
  await keepCart();
  const kept = { loyalty_discount_amount: 0, delivery_fee: 12_000, total };
  expect(await getFirst('SELECT * FROM orders')).toMatchObject(kept);
});

const CHARGES = {
  tax_type_snapshot: 'pb1',
  tax_rate_snapshot: 10,
  service_charge_rate_snapshot: 5,
  price_mode_snapshot: 'exclude',
  struk_kode: expect.any(String),
};
test.each<[PaymentInput, object, object[] | undefined]>([
  [{ method: 'cash', received: 60_000 }, { cash_tendered: 60_000, change_amount: 2200 }, undefined],
  [paidInParts([part(1, 'cash', 57_800, 60_000)]), { cash_tendered: 60_000, change_amount: 2200 }, undefined],
  [
    { method: 'credit' },
    {},
    [
      {
        order_id: 'orders',
        outlet_id: 'Sorvena Cafe Pusat',
        customer_name: 'Bu Sri',
        customer_phone: '0822',
        amount: 57_800,
        due_date: '2030-01-01',
        status: 'open',
        notes: 'Order T1-today-0001',
        created_by: 'Kasir Demo',
      },
    ],
  ],
])('a saved bill that is paid as %o takes on just that', async (input, money, receivables) => {
  const counter = await startSale([2], { customerName: 'Ratna', notes: 'Meja luar' }, 'cashier');
  await run('UPDATE outlets SET payment_credit = 1');
  const { orderId } = await keepCart();
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  const debtor = { customerId: null, name: 'Bu Sri', phone: '0822', due: '2030-01-01' };
  const bonApprovedBy = approvalBy(counter.owner);
  const { audit_log, ...written } = await writtenBy(() => pay(counter, { ...input, bonApprovedBy }, debtor));
  const allowed = audit_log!.filter(({ action }) => action === 'bon_disetujui_pemilik');
  const detail = { pelanggan: 'Bu Sri', jumlah: 57_800 };
  expect(allowed).toMatchObject(receivables ? [{ detail, approved_by: 'Owner Sorvena' }] : []);
  expect(written).toEqual({
    inventory_postings: [
      { order_id: 'orders', outlet_id: 'Sorvena Cafe Pusat', kind: 'deduct', status: 'done' },
    ],
    order_items: [{ id: 'Nasi Goreng Spesial', hpp_snapshot: 9000 }],
    orders: [{ id: 'orders', status: 'paid', payment_method: input.method, ...money, ...CHARGES }],
    receivables,
  });
});

test('a bill moves to the table of its cart in the very change that pays it, and frees both', async () => {
  const counter = await startSale([1], {});
  const [from, to] = (await query<{ id: string }>('SELECT id FROM dining_tables LIMIT 2')).map(
    ({ id }) => id,
  );
  useCartStore.setState({ orderType: 'dine_in', tableId: from });
  const { orderId } = await keepCart();
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  cart().setTable(to!);

  await run("CREATE TRIGGER penuh BEFORE UPDATE OF status ON orders BEGIN SELECT RAISE(ABORT, 'penuh'); END");
  await expect(pay(counter)).rejects.toThrow('penuh');
  const place = () => getFirst('SELECT table_id, status FROM orders');
  expect(await place()).toEqual({ table_id: from, status: 'open' });

  await run('DROP TRIGGER penuh');
  await pay(counter);
  expect(await place()).toEqual({ table_id: to, status: 'paid' });
  expect(await query("SELECT id FROM dining_tables WHERE status = 'occupied'")).toEqual([]);
});

test('a member whom the server knows under another id is credited all the same, and one who is gone is told', async () => {
  const counter = await startSale([1], {});
  const { id: outlet } = counter.outlet;
  await createLoyaltyMember(outlet, { name: 'Ani', phone: '0811111111' }, counter.owner);
  cart().setLoyaltyInfo((await lookupMemberBenefits(outlet, '0811111111', 0))!);
  await run("UPDATE loyalty_members SET id = 'pusat', phone = '0822222222'");
  await expect(pay(counter)).rejects.toThrow('Member Ani sudah tidak terdaftar');
  await run("UPDATE loyalty_members SET phone = '0811111111'");
  await pay(counter);
  expect(await getFirst('SELECT loyalty_member_id FROM orders')).toEqual({ loyalty_member_id: 'pusat' });
});

test('a birthday that takes nothing off a sale is kept for another', async () => {
  const { outlet, owner, ...counter } = await startSale([1], {});
  await saveLoyaltyTiers(outlet.id, [{ ...bronze, ...gifts, birthday_discount_pct: 5 }], owner);
  await createLoyaltyMember(outlet.id, { name: 'Ani', phone: '0811111111', birthDate: todayWib() }, owner);
  const found = () => lookupMemberBenefits(outlet.id, '0811111111', 0);
  cart().setLoyaltyInfo((await found())!);
  await pay({ ...counter, outlet, owner });
  expect(await found()).toMatchObject({ isBirthday: true, member: { visit_count: 1 } });
});

test('a birthday discount that another tablet has given since the member was looked up is refused', async () => {
  const counter = await startSale([1], {});
  const { id: outlet } = counter.outlet;
  await saveLoyaltyTiers(outlet, [{ ...bronze, ...gifts, birthday_discount_pct: 5 }], counter.owner);
  await createLoyaltyMember(
    outlet,
    { name: 'Ani', phone: '0811111111', birthDate: todayWib() },
    counter.owner,
  );
  const lookUp = async () => {
    cart().setLoyaltyInfo((await lookupMemberBenefits(outlet, '0811111111', 20_000))!);
    useCartStore.setState({ memberDiscount: cart().loyaltyDiscountAmount });
  };
  await lookUp();
  await run(`INSERT INTO loyalty_birthday_claims (id, member_id, claim_year, order_id, claimed_at)
    SELECT 'lain', id, ${todayWib().slice(0, 4)}, 'nota-lain', '' FROM loyalty_members`);
  await expect(pay(counter)).rejects.toThrow('Diskon ulang tahun member ini sudah dipakai');
  await lookUp();
  await pay(counter);
  expect(await getFirst('SELECT loyalty_discount_amount FROM orders')).toEqual({
    loyalty_discount_amount: 0,
  });
});

test('a payment takes back nothing that another tablet has entered since the bill was opened', async () => {
  const counter = await startSale([1], { customerName: 'Ratna' });
  const { orderId } = await keepCart();
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  await run("UPDATE orders SET notes = 'Ulang tahun'");
  await run("UPDATE order_items SET notes = 'Tanpa kacang'");
  await pay(counter);
  expect(await getFirst('SELECT notes FROM orders')).toEqual({ notes: 'Ulang tahun' });
  expect(await getFirst('SELECT notes FROM order_items')).toEqual({ notes: 'Tanpa kacang' });
});

test('what was taken off a saved bill needs its reason before any photo is kept', async () => {
  const counter = await startSale([2], { customerName: 'Ratna' });
  const { orderId } = await keepCart();
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  cart().updateQty(cart().items[0]!.line_id, 1);
  await expect(pay(counter)).rejects.toThrow(PerluPembatalanBarang);
  await pay(counter, { method: 'cash', cancellation: { alasan: 'Habis' } });
  expect(await getFirst('SELECT status FROM orders')).toEqual({ status: 'paid' });
});

test('paying a saved bill waits for the database at most twelve times, however many dishes it has', async () => {
  const counter = await startSale([1, 2, 3, 1, 2, 3, 1, 2], { customerName: 'Ratna' });
  const { orderId } = await keepCart();
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  turns.taken = 0;
  await pay(counter);
  // What goes on after the answer counts too.
  await query('SELECT 1');
  expect(turns.taken - 1).toBeLessThanOrEqual(12);
});

test.each([
  [
    'without the right to take money',
    'UPDATE user_permissions SET can_settle_payment = 0',
    'tidak berhak menerima',
  ],
  ['switched off meanwhile', 'UPDATE users SET is_active = 0', 'tidak berhak menerima'],
  [
    'alone, where debts are an owner’s matter',
    'UPDATE outlets SET bon_wajib_pemilik = 1',
    'wajib disetujui owner',
  ],
])('a cashier %s sells nothing on account', async (_, change, refusal) => {
  const counter = await startSale([1], { customerName: 'Budi' }, 'cashier');
  await run('UPDATE outlets SET payment_credit = 1');
  await run(change);
  const debtor = { ...NOBODY, name: 'Budi' };
  await expect(pay(counter, { method: 'credit' }, debtor)).rejects.toThrow(refusal);
  expect(await query('SELECT id FROM orders')).toEqual([]);
  const bonApprovedBy = approvalBy(counter.owner);
  const approved = pay(counter, { method: 'credit', bonApprovedBy }, debtor);
  if (refusal.endsWith('owner')) expect((await approved).orderId).toBeTruthy();
  else await expect(approved).rejects.toThrow(refusal);
});

function addProvider(outlet_id: string): Promise<void> {
  const provider = { id: 'bca', outlet_id, name: 'QRIS BCA', settlement_type: 'qris', is_active: 1 } as const;
  return runBatch([insertRow('payment_methods', provider)]);
}
