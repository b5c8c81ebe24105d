import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { getFirst, run } from '@/db/database';
import type { Tables } from '@/db/rows';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { saveOrder } from '@/services/order/pay/save-paid';
import { openTestDatabase } from '#test/database';
import { keepFilesInMemory } from '#test/files';
import { stored } from '#test/local-storage';
import { cartOf, cashSale, openCounter, userOf, type Counter } from '#test/sale';
import { useActiveShiftStore } from './active-shift.store';
import { useAppStore } from './app.store';
import { useAuthStore } from './auth.store';
import { useCartStore, type Cart } from './cart.store';
import { keepPhoto } from './kept-photos';
import {
  forgetMoney,
  keepSale,
  leaveWordOfMoney,
  takeBackSale,
  tellOfMoney,
  useLostMoney,
} from './kept-sale';
import { loadOffers } from './offers.store';
import { goOnWith, stepsOf } from './payment-steps';

const KEY = 'sorvena-keranjang';

const page = Object.assign(new EventTarget(), { hidden: false });
const show = (isShown: boolean) => {
  page.hidden = !isShown;
  page.dispatchEvent(new Event('visibilitychange'));
};
const cart = () => useCartStore.getState();
const signIn = async (userId: string) =>
  useAuthStore.setState({
    currentUser: await getFirst<Tables['users']>('SELECT * FROM users WHERE id = ?', [userId]),
  });
let stop: () => void;
let counter: Counter;
let photos: Map<string, Blob | string>;

beforeAll(() => {
  vi.stubGlobal('document', page);
  vi.stubGlobal('location', { hash: '#/pos/checkout?aksi=split' });
  stop = keepSale();
});
afterAll(() => {
  stop();
  vi.unstubAllGlobals();
  cart().clearCart();
  useAuthStore.setState({ currentUser: null });
});

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  photos = keepFilesInMemory().kept;
  show(true);
  counter = await openCounter();
  useAppStore.setState({ outlet: counter.outlet });
  await signIn(counter.seller);
  await useActiveShiftStore.getState().reload();
  await loadOffers();
  cart().clearCart();
});

/** One guest has paid their part by QRIS, and the next one is about to, when the system throws the page away behind the bank's app. */
async function losePage(): Promise<Cart> {
  const photo = new Blob(['bukti']);
  keepPhoto(photo);
  const before = cart();
  goOnWith({
    [`${before.saleId} parts`]: [{ jumlah: 10_000, foto: photo }],
    [`${before.saleId} asked`]: 5000,
  });
  show(false);
  const [texts, files] = [[...stored], [...photos]];
  show(true);
  cart().clearCart();
  // The lost page had no time for that.
  for (const [key, text] of texts) stored.set(key, text);
  for (const [path, file] of files) photos.set(path, file);
  return before;
}

const sellTwo = async () => {
  for (const line of await cartOf(2, 1)) cart().addItem(line);
};
const openBill = async () => {
  const { payment: _, ...bill } = cashSale(counter, await cartOf(2, 1));
  const { orderId } = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
  cart().hydrateFromOrder(await resumeOrderToCart(orderId));
};

const withoutPart = (part: string) => {
  expect(stored.get(KEY)).toContain(part);
  stored.set(KEY, stored.get(KEY)!.replace(part, ''));
};

test.each<[string, () => Promise<void>, (() => void)?]>([
  ['a new sale', sellTwo],
  ['a saved bill', openBill],
  ['a sale from before an update', sellTwo, () => withoutPart('"strangersTo":[],')],
])(
  'the same cashier goes on with the payment of %s, which costs what it costs now',
  async (_, begin, update) => {
    await begin();
    const { items, saleId, currentOrderId } = await losePage();
    update?.();
    await run('UPDATE menu_items SET base_price = base_price + 1000');
    await loadOffers();
    expect(await takeBackSale()).toBe('/pos/checkout');
    const rise = currentOrderId ? 0 : 1000;
    expect(cart()).toMatchObject({ saleId, currentOrderId, declinedFreePromos: new Set() });
    expect(cart().items.map(({ unit_price }) => unit_price)).toEqual(
      items.map(({ unit_price }) => unit_price + rise),
    );
    const [part] = Object.values(stepsOf(saleId)).flat() as { jumlah: number; foto: Blob }[];
    expect([part!.jumlah, await part!.foto.text()]).toEqual([10_000, 'bukti']);
    expect(useLostMoney.getState().unread).toEqual([]);
  },
);

const pay = async ({ saleId, items }: Cart) =>
  saveOrder({ ...cashSale(counter, [...items]), orderId: saleId });
const closeShift = () => run("UPDATE shifts SET status = 'closed', closed_at = '2026-12-29T10:00:00.000Z'");

test.each<[string, () => Promise<void>, (lost: Cart) => unknown, 'told' | 'silent']>([
  ['somebody else', sellTwo, async () => signIn(await userOf('cashier')), 'told'],
  ['the same cashier in another shift', sellTwo, closeShift, 'told'],
  ['whoever has begun the next sale', sellTwo, sellTwo, 'told'],
  ['a bill that another tablet has closed', openBill, () => run("UPDATE orders SET status = 'paid'"), 'told'],
  ['a sale that was stored just in time', sellTwo, pay, 'silent'],
  [
    'a version of the app that keeps it in another form',
    sellTwo,
    () => withoutPart('"splitCount":1,'),
    'told',
  ],
])('%s: nobody goes on, and the money of guests is known', async (_, begin, meanwhile, expected) => {
  await begin();
  const lost = await losePage();
  await meanwhile(lost);
  const now = cart();
  expect(await takeBackSale()).toBeNull();
  expect(cart()).toBe(now);
  const { unread } = useLostMoney.getState();
  if (expected === 'silent') return expect(unread).toEqual([]);
  expect(unread).toMatchObject([{ taken: 10_000, maybePaid: 5000, sale: expect.stringMatching(/^2× /) }]);
  // Until somebody has read it, also after one more start.
  useLostMoney.setState({ unread });
  await takeBackSale();
  expect(useLostMoney.getState()).toEqual({ unread });
  useLostMoney.setState({ unread: [] });
  expect(stored.has(KEY)).toBe(false);
});

test('what guests have paid is known, though their cashier has gone on before it was stored, also where the app ends then', async () => {
  await sellTwo();
  const before = cart();
  const leave = () => {
    goOnWith({ [`${before.saleId} parts`]: [{ jumlah: 10_000, foto: null }] });
    leaveWordOfMoney(before, 'Sari', true);
  };
  leave();
  await takeBackSale();
  const { unread } = useLostMoney.getState();
  expect(unread).toMatchObject([{ taken: 10_000, maybePaid: 0 }]);
  useLostMoney.setState({ unread: [] });

  forgetMoney(before.saleId);
  expect(stored.has(KEY)).toBe(false);
  expect(tellOfMoney(before.saleId, 'Bill ini sudah dibayar di tempat lain.')).toBe(false);

  leave();
  expect(useLostMoney.getState().unread).toEqual([]);
  expect(tellOfMoney(before.saleId, 'Bill ini sudah dibayar di tempat lain.')).toBe(true);
  expect(useLostMoney.getState().unread).toMatchObject([
    { taken: 10_000, why: 'Bill ini sudah dibayar di tempat lain.' },
  ]);
});
