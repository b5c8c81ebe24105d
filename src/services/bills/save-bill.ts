import type { Tables } from '@/db/rows';
import { hpBisaKodePribadi, isPhoneEmptyOrValid, rapikanHP } from '@/lib/people/phone-field';
import type { PelangganPusat } from '@/services/customers/pelanggan-pusat';
import {
  catatPelangganDiNota,
  pelangganUntukNota,
  type CustomerLookup,
} from '@/services/customers/pelanggan.service';
import { withEntriesOfBill } from '@/services/order/bill/bill-entries';
import { cartTotals, entriesOf, newOrderOf, type CartContent } from '@/services/order/bill/cart-content';
import { assertNothingTakenOff, type ItemCancellation } from '@/services/order/bill/item-cancellation';
import { saveOrderOpen, type OpenOrderRequest } from '@/services/order/bill/keep-bill';
import { PerluNamaPembeli } from '@/services/order/ground/refusals';
import { updateOpenOrder } from '@/services/order/bill/update-bill';
import { withNewsOfBill } from './bill-news';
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
  const saving = { ...request, cart: await withNewsOfBill(await withEntriesOfBill(request.cart)) };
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
  if (billId && !cancellation) await assertNothingTakenOff(billId, { items });
  const { hp, sah } = rapikanHP(typedPhone);
  const phone = sah ? hp : typedPhone;
  const customer = buyer ? buyer.pusat : await findCustomer(typedPhone, name, saving.known);
  const orderId = billId ? await update(billId, saving, name, phone) : await open(saving, name, phone);
  // The bill is kept already: without its code it is found by name.
  if (customer) await catatPelangganDiNota(orderId, customer).catch(() => undefined);
  return { orderId, name, phone, customer };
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
  const { items, orderDiscount, orderType, customerAddress } = cart;
  await updateOpenOrder(billId, items, cartTotals(cart, outlet), orderDiscount, {
    ...entriesOf(cart),
    userId: user.id,
    pembatalan: cancellation,
    potonganDimuat: cart.potonganDimuat,
    customerName: name,
    customerPhone: phone,
    customerAddress: orderType === 'delivery' ? customerAddress : undefined,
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
    orderId: cart.saleId,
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
