import type { QueryClient } from '@tanstack/react-query';
import { countNewCartUnits } from '@/lib/order/cart-line';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import { isPhoneEmptyOrValid, rapikanHP } from '@/lib/people/phone-field';
import type { PelangganPusat } from '@/services/customers/pelanggan-pusat';
import { catatPelangganDiNota } from '@/services/customers/pelanggan.service';
import type { ItemCancellation } from '@/services/order/item-cancellation';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { priceLevelApprover, useCartStore, type AddMode, type Cart } from '@/stores/cart.store';
import { findBillCustomer } from './bill-customer';
import type { ReducedLine } from './CancelSavedItemsDialog';
import { cartTariff } from '@/pages/kasir/use-cart-totals';

/** Who the bill is for, as typed when the cashier was asked. */
export interface BuyerOverride {
  nama: string;
  hp: string;
  /** As the central server knows the buyer. */
  pusat: PelangganPusat | null;
}

export interface StoredBill {
  /** A bill that existed already. */
  isUpdate: boolean;
  name: string;
  phone: string;
  /** Known to the central server, with a code of their own. */
  customer: PelangganPusat | null;
  newUnits: number;
  addMode: AddMode | null;
}

/** What must be known before the bill can be stored. */
export type BillQuestion =
  | { about: 'nama'; cancellation?: ItemCancellation }
  | { about: 'barang'; lines: readonly ReducedLine[]; orderId: string };

/** Keeps the cart as an open bill, or saves its changes to the bill it came from; then the cart is empty. */
export async function storeBill(
  queries: QueryClient,
  cancellation?: ItemCancellation,
  buyer?: BuyerOverride,
): Promise<StoredBill | BillQuestion | null> {
  const cart = useCartStore.getState();
  const outlet = useAppStore.getState().outlet;
  const user = useAuthStore.getState().currentUser;
  // Whoever signs in while the server is asked about the buyer brings another shift.
  const shiftId = useActiveShiftStore.getState().activeShift?.id ?? null;
  if (cart.items.length === 0 || !outlet || !user) return null;
  const billId = cart.isResumed ? cart.currentOrderId : null;
  const name = (buyer?.nama ?? cart.customerName).trim();
  const typedPhone = (buyer?.hp ?? cart.customerPhone).trim();
  const hasTable = cart.orderType === 'dine_in' && cart.tableId !== null;
  // A bill must be found again: by its table, or by a name.
  if (!name && !billId && !cart.modeTambah && !hasTable) return { about: 'nama', cancellation };
  if (!isPhoneEmptyOrValid(typedPhone)) {
    throw new Error('Nomor HP belum benar. Kosongkan bila tidak ada.');
  }
  const orders = await import('@/services/order/order.service');
  if (billId && !cancellation) {
    const lines = await orders.barangTersimpanYangDikurangi(billId, cart.items);
    if (lines.length > 0) return { about: 'barang', lines, orderId: billId };
  }
  const tariff = cartTariff(cart, outlet);
  const totals = calculateOrderTotals(cart.items, tariff, cart.orderDiscount ? [cart.orderDiscount] : []);
  const { hp, sah } = rapikanHP(typedPhone);
  const phone = sah ? hp : typedPhone;
  const customer = buyer ? buyer.pusat : await findBillCustomer(queries, typedPhone, name);
  const bill = { outlet, user, shiftId, name, phone, totals };
  const orderId = billId ? await updateBill(billId, cart, bill, cancellation) : await openBill(cart, bill);
  // The bill is kept already: without its code it is found by name.
  if (customer) await catatPelangganDiNota(orderId, customer).catch(() => undefined);
  // TODO(arena): join a table's first extra order to its session
  const newUnits = countNewCartUnits(cart.items);
  cart.clearCart();
  return { isUpdate: billId !== null, name, phone, customer, newUnits, addMode: cart.modeTambah };
}

interface Bill {
  outlet: NonNullable<ReturnType<typeof useAppStore.getState>['outlet']>;
  user: NonNullable<ReturnType<typeof useAuthStore.getState>['currentUser']>;
  shiftId: string | null;
  name: string;
  phone: string;
  totals: ReturnType<typeof calculateOrderTotals>;
}

async function updateBill(
  billId: string,
  cart: Cart,
  { user, name, phone, totals }: Bill,
  cancellation?: ItemCancellation,
): Promise<string> {
  const { sesuaikanMejaNota } = await import('@/services/floor/tables.service');
  const { updateOpenOrder } = await import('@/services/order/order.service');
  await sesuaikanMejaNota(billId, cart.orderType, cart.tableId, user.id);
  await updateOpenOrder(billId, cart.items, totals, cart.orderDiscount, {
    userId: user.id,
    pembatalan: cancellation,
    potonganDimuat: cart.potonganDimuat,
    customerId: cart.customerId,
    customerName: name,
    customerPhone: phone,
    notes: cart.notes,
    ...(cart.orderType === 'delivery' ? { customerAddress: cart.customerAddress } : {}),
  });
  return billId;
}

async function openBill(cart: Cart, { outlet, user, shiftId, name, phone, totals }: Bill): Promise<string> {
  const { getDeviceCodeUntukOrder, saveOrderOpen } = await import('@/services/order/order.service');
  const { orderId } = await saveOrderOpen({
    outletId: outlet.id,
    userId: user.id,
    deviceCode: await getDeviceCodeUntukOrder(),
    shiftId,
    orderType: cart.orderType,
    tableId: cart.tableId,
    priceLevelId: cart.priceLevelId,
    priceLevelApprovedBy: priceLevelApprover(cart, user.id),
    memberHarga: cart.memberHarga,
    customerName: name,
    customerPhone: phone,
    customerAddress: cart.customerAddress,
    customerId: cart.customerId,
    notes: cart.notes,
    items: cart.items,
    totals,
    orderDiscount: cart.orderDiscount,
    reservationId: cart.reservationId,
    waiterId: user.role === 'waiter' ? user.id : null,
    deliveryPartnerId: cart.orderType === 'delivery' ? cart.deliveryPartnerId : null,
  });
  return orderId;
}
