import type { Tables } from '@/db/rows';
import { givenByHand } from '@/lib/order/discount';
import { hpBisaKodePribadi, isPhoneEmptyOrValid, rapikanHP } from '@/lib/people/phone-field';
import type { PelangganPusat } from '@/services/customers/pelanggan-pusat';
import {
  catatPelangganDiNota,
  pelangganUntukNota,
  type CustomerLookup,
} from '@/services/customers/pelanggan.service';
import { withEntriesOfBill } from '@/services/order/bill/bill-entries';
import { cartTotals, newOrderOf, type CartContent } from '@/services/order/bill/cart-content';
import { assertNothingTakenOff, type ItemCancellation } from '@/services/order/bill/item-cancellation';
import { saveOrderOpen, type OpenOrderRequest } from '@/services/order/bill/keep-bill';
import { readOffers } from '@/services/order/price/offers';
import { bacaIsiNota } from '@/services/order/ground/bill-content';
import { priceBill } from '@/services/order/price/price-bill';
import { PerluNamaPembeli } from '@/services/order/ground/refusals';
import { updateOpenOrder } from '@/services/order/bill/update-bill';
import { holdOrder } from './take-over';

/** Who the bill is for, as typed when the cashier was asked. */
export interface BuyerOverride {
  nama: string;
  hp: string;
  /** As the central server knows the buyer. */
  pusat: PelangganPusat | null;
}

export interface BillSaving {
  /** In add mode, its dishes are for another bill. */
  cart: CartContent & { modeTambah: { arena?: OpenOrderRequest['arena'] } | null };
  outlet: Tables['outlets'];
  user: Pick<Tables['users'], 'id' | 'role'>;
  shiftId: string | null;
  cancellation?: ItemCancellation;
  buyer?: BuyerOverride;
  /** What the screen has learnt about the typed phone number already. */
  known?: CustomerLookup;
}

export interface SavedBill {
  orderId: string;
  name: string;
  phone: string;
  /** Known to the central server, with a code of their own. */
  customer: PelangganPusat | null;
}

/** Keeps the cart as an open bill, or saves its changes to the bill that it came from. */
export async function saveBillFromCart(request: BillSaving): Promise<SavedBill> {
  // Another tablet may only have looked at it. What that has changed comes with the bill.
  if (request.cart.currentOrderId) await holdOrder(request.cart.currentOrderId);
  const saving = { ...request, cart: await withNews(await withEntriesOfBill(request.cart)) };
  const { cart, buyer, cancellation } = saving;
  const { currentOrderId: billId, items } = cart;
  const name = (buyer?.nama ?? cart.customerName).trim();
  const typedPhone = (buyer?.hp ?? cart.customerPhone).trim();
  const hasTable = cart.orderType === 'dine_in' && cart.tableId !== null;
  if (!name && !billId && !cart.modeTambah && !hasTable) throw new PerluNamaPembeli();
  if (!isPhoneEmptyOrValid(typedPhone)) {
    throw new Error('Nomor HP belum benar. Kosongkan bila tidak ada.');
  }
  // Before the buyer is registered.
  if (billId && !cancellation) await assertNothingTakenOff(billId, items);
  const { hp, sah } = rapikanHP(typedPhone);
  const phone = sah ? hp : typedPhone;
  const customer = buyer ? buyer.pusat : await findCustomer(typedPhone, name, saving.known);
  const orderId = billId ? await update(billId, saving, name, phone) : await open(saving, name, phone);
  // The bill is kept already: without its code it is found by name.
  if (customer) await catatPelangganDiNota(orderId, customer).catch(() => undefined);
  return { orderId, name, phone, customer };
}

/**
 * The cart with what has become of the bill since it was opened: nobody has taken off what a sync has brought,
 * nor the discounts of another tablet.
 */
async function withNews(cart: BillSaving['cart']): Promise<BillSaving['cart']> {
  const { currentOrderId: billId, savedBill } = cart;
  if (!billId || !savedBill) return cart;
  const stored = await bacaIsiNota(billId);
  const before = new Map(savedBill.items.map((line) => [line.line_id, line]));
  const here = new Set(cart.items.map((line) => line.line_id));
  const arrived = stored.items.filter(({ line_id }) => !here.has(line_id) && !before.has(line_id));
  const isKnown = (id: string) => savedBill.potonganDimuat.includes(id);
  if (arrived.length === 0 && stored.potonganDimuat.every(isKnown)) return cart;
  const there = new Map(stored.items.map((line) => [line.line_id, line]));
  const items = cart.items.map((line) => {
    const [opened, now] = [before.get(line.line_id), there.get(line.line_id)];
    const isOurs = givenByHand(line.discount) !== givenByHand(opened?.discount);
    return now && !isOurs ? { ...line, discount: now.discount } : line;
  });
  const opened = givenByHand(savedBill.orderDiscount);
  const isOurs = givenByHand(cart.orderDiscount) !== opened;
  if (isOurs && givenByHand(stored.orderDiscount) !== opened) {
    throw new Error(
      'Diskon nota ini sudah diubah di perangkat lain. Hapus diskon yang diketik di sini, lalu simpan lagi.',
    );
  }
  const bill = {
    ...cart,
    items: [...items, ...arrived],
    orderDiscount: isOurs ? cart.orderDiscount : stored.orderDiscount,
    saved: { ...stored, hadiahDitarik: savedBill.hadiahDitarik },
  };
  const potonganDimuat = [...cart.potonganDimuat, ...stored.potonganDimuat];
  return { ...cart, ...priceBill(bill, await readOffers(), new Date()), potonganDimuat };
}

/** Who the phone on the bill belongs to, registered now when the number is new. It never fails. */
function findCustomer(phone: string, name: string, known?: CustomerLookup): Promise<PelangganPusat | null> {
  // A bill at a table may be named "Ratna · Meja 3".
  const [buyer = ''] = name.split(' · ');
  return hpBisaKodePribadi(phone) ? pelangganUntukNota(phone, buyer, known) : Promise.resolve(null);
}

async function update(
  billId: string,
  { cart, outlet, user, cancellation }: BillSaving,
  name: string,
  phone: string,
): Promise<string> {
  const { items, orderDiscount, orderType } = cart;
  await updateOpenOrder(billId, items, cartTotals(cart, outlet), orderDiscount, {
    userId: user.id,
    orderType,
    tableId: cart.tableId,
    pembatalan: cancellation,
    potonganDimuat: cart.potonganDimuat,
    customerId: cart.customerId,
    customerName: name,
    customerPhone: phone,
    notes: cart.notes,
    ...(orderType === 'delivery' ? { customerAddress: cart.customerAddress } : {}),
  });
  return billId;
}

async function open(
  { cart, outlet, user, shiftId }: BillSaving,
  name: string,
  phone: string,
): Promise<string> {
  const arena = cart.modeTambah?.arena;
  const { orderId } = await saveOrderOpen({
    ...newOrderOf(cart, user.id),
    // It goes to the players, whatever mode the counter sells in.
    ...(arena && { orderType: 'takeaway', tableId: null }),
    outletId: outlet.id,
    userId: user.id,
    shiftId,
    customerName: name,
    customerPhone: phone,
    totals: cartTotals(cart, outlet),
    waiterId: user.role === 'waiter' ? user.id : null,
    deliveryPartnerId: cart.deliveryPartnerId,
    arena,
  });
  return orderId;
}
