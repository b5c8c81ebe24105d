import { textOf } from '@/lib/parse-object';
import type { Business } from './business';
import { payAsGuest, type ServerGuestPayment } from './guest-payments';
import { guestBillOf } from './sync/guest-bills';
import { isSettledHere, newBill } from './sync/new-bill';
import type { Row } from './sync/records';

/** So long a code for paying by QRIS is good. */
const GOOD_FOR_MS = 5 * 60_000;
const SHARED = ['tagihan_tamu_id', 'tagihan_kode', 'tagihan_rahasia', 'tagihan_jalur'];

/** What a phone asks its guest for. */
export interface PhoneBill {
  nota: string[];
  nominal: number;
}

/** A guest's order, still without dishes. It stands beside what the same guests have ordered before. */
export function orderByPhone(business: Business, columns: Row, beside: unknown = null): Row {
  const { records } = business.sync;
  const bill = beside ? guestBillOf(records, beside) : {};
  const shared = Object.fromEntries(SHARED.map((column) => [column, bill[column]]));
  const { id } = newBill(business, { ...columns, ...shared, asal_publik: 1 });
  return guestBillOf(records, id);
}

/**
 * The guests' orders that nobody has paid, also not by phone. Until the money comes or the code has expired, whoever
 * asks for an order of their bill hears that they are paying.
 */
export function askByPhone(business: Business, billId: unknown, isWanted = (_order: Row) => true): PhoneBill {
  const { sync, guestPayments, payingByPhone } = business;
  const paid = guestPayments.flatMap(({ nota, hasil }) => (hasil === null ? nota : []));
  const orders = sync.records
    .rows('orders')
    .filter(({ id, tagihan_tamu_id }) => tagihan_tamu_id === billId && !isSettledHere(business, id))
    .filter((order) => !paid.includes(textOf(order.id)) && isWanted(order));
  const nota = orders.map(({ id }) => textOf(id));
  const until = new Date(Date.parse(sync.records.now()) + GOOD_FOR_MS).toISOString();
  if (nota.length > 0) payingByPhone.set(textOf(billId), until);
  return { nota, nominal: orders.reduce((sum, { total }) => sum + Number(total), 0) };
}

/** The guest has paid, or says so. */
export function payByPhone(
  business: Business,
  { nota, nominal }: PhoneBill,
  guest: Pick<ServerGuestPayment, 'jenis' | 'nama'>,
): ServerGuestPayment {
  const { tagihan_tamu_id, tagihan_kode } = business.sync.records.find('orders', nota[0])!.data;
  business.payingByPhone.delete(textOf(tagihan_tamu_id));
  return payAsGuest(business, {
    nota,
    nominal,
    ...guest,
    tagihan_tamu_id: textOf(tagihan_tamu_id),
    tagihan_kode: `T-${textOf(tagihan_kode)}`,
  });
}

/** Until when a guest may still be paying the order's bill. */
export function paidByPhoneUntil({ sync, payingByPhone }: Business, orderId: unknown): string | null {
  const until = payingByPhone.get(textOf(sync.records.find('orders', orderId)?.data.tagihan_tamu_id));
  return until && until > sync.records.now() ? until : null;
}
