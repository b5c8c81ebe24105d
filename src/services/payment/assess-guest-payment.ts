/*
 * Judges whether money that a guest has paid for named orders can settle their bill now, must
 * wait, needs the cashier, or came for a bill that is already closed. It reads and decides but
 * writes nothing; the caller acts on the judgement. The checks run from the payment itself to its
 * orders and then to the whole bill, and later ones rely on what earlier ones ruled out. For a
 * closed bill it looks first for an open debt that the money could still cover, then for an order
 * already paid by QRIS.
 */
import { getFirst, query } from '@/db/database';
import { BATAS_TOLAK } from '@/db/refused-rows';
import { marks } from '@/db/statements';
import { formatRupiah } from '@/lib/money/money';
import {
  guestMoneyOf,
  guestPaymentAmount,
  type PembayaranTamu,
  type SettledBill,
} from '@/lib/order/guest-payment';
import { guestPaymentProof } from '@/lib/order/guest-payment-proof';
import { notaSatuTagihan } from '@/services/bills/bill-orders';
import { barangBelumDibuat } from '@/services/kitchen/kitchen-queue';
import { billsMadeItemsOnly } from '@/services/order/bill/amounts-due';
import { belumLunas } from '@/services/order/ground/order-row';
import { readOrdersNow } from './guest-claims';
import { readQrisMoney, takenByQris } from './qris-money';
import { returnedOf } from './returned-guest-money';

/** Whether the bill can be settled with what its guest has paid. */
export type GuestPaymentJudgement =
  | { jenis: 'siap'; orderIds: string[] }
  /** Later by itself, or not before a person has looked. */
  | { jenis: 'tunda' | 'kasir'; alasan: string }
  /** It was paid or called off before, perhaps with an order paid by QRIS, perhaps by this very payment. */
  | ({ jenis: 'selesai'; alasan: string; sudahDipakai: boolean } & SettledBill);

export const PESAN_BILL_DI_KASIR = 'Bill ini sedang dibuka di layar kasir.';

export async function assessGuestPayment(
  payment: PembayaranTamu,
  /** The bill in the cashier's cart. */
  cartOrderId: string | null,
): Promise<GuestPaymentJudgement> {
  const { nota, nominal, nominal_penyedia: received } = payment;
  const paidFor = new Set(nota);
  // A payment that names no order would otherwise find none open and be taken for one whose bill
  // is closed.
  if (paidFor.size === 0) return forCashier('Pembayaran ini tidak menyebut bill.');
  if (guestPaymentAmount(payment) === null) {
    return forCashier(
      `Penyedia melaporkan ${formatRupiah(received)}, tagihan tamu ${formatRupiah(nominal)}.`,
    );
  }
  const { orders, isHere, isFree } = await readOrdersNow(payment);
  // Must come before the search for open orders: a bill that hasn't arrived has none either, and
  // would look settled.
  if (!isHere) return later('Bill belum sampai di tablet ini. Menunggu sinkron.');
  // An open order that the guest didn't name has taken over the guest's items. Found later, it
  // would be reported as a bill that has grown, without saying where to look.
  const joined = orders.find(({ id, status }) => !paidFor.has(id) && belumLunas(status));
  if (joined) {
    const { local_order_number: number, customer_name: name } = joined;
    const bill = `nota ${number}${name ? ` atas nama ${name}` : ''}`;
    if (isFree) {
      return forCashier(`Menu yang dibayar tamu ini dibatalkan. Buka bill untuk memakai uangnya di ${bill}.`);
    }
    return forCashier(
      `Pesanan tamu ini sudah digabung ke ${bill}. Buka bill itu, pilih Bayar campuran: uang tamu sebagai QRIS, sisanya seperti biasa.`,
    );
  }
  const open = orders.filter(({ status }) => belumLunas(status));
  const [first] = open;
  if (!first) {
    // Named orders and those found are searched together, since a merge can leave the sale under
    // an id that the guest never named.
    const ids = [...new Set([...nota, ...orders.map(({ id }) => id)])];
    const bon = await findStillDebt(payment, ids);
    if (bon) {
      const alasan = 'Bill ini dicatat sebagai bon. Catat uangnya di Piutang, metode QRIS.';
      return { jenis: 'selesai', alasan, bon, lunasQris: null, sudahDipakai: false };
    }
    const alasan = 'Bill ini sudah lunas atau dibatalkan di kasir.';
    return { jenis: 'selesai', alasan, ...(await findPaidByQris(payment, ids)) };
  }
  const bill = new Set((await notaSatuTagihan(first.id)).map(({ id }) => id));
  // Waiting comes before the comparisons below, because the cashier may still be changing the
  // bill. Any order of the bill in the cart is enough, not just the first.
  if (cartOrderId && (bill.has(cartOrderId) || open.some(({ id }) => id === cartOrderId))) {
    return later(PESAN_BILL_DI_KASIR);
  }
  // The two checks look in opposite directions. If the guest paid for A and B, a bill of A, B and
  // C stops here, while a bill of A alone with B still open stops at the next one.
  if ([...bill].some((id) => !paidFor.has(id))) {
    return forCashier('Bill bertambah sesudah tamu membayar. Periksa tagihannya.');
  }
  if (open.some(({ id }) => !bill.has(id))) {
    return forCashier('Nota tamu ini ada di beberapa bill. Periksa tagihannya.');
  }
  // Any QRIS money already entered for these orders stops the automatic way, even if it covers a
  // part of the bill.
  const used = (await takenByQris(orders)).reduce((sum, amount) => sum + amount, 0);
  if (used > 0) {
    return forCashier(`${formatRupiah(used)} dari bill tamu ini sudah dibayar QRIS. Periksa tagihannya.`);
  }
  if (first.order_type === 'delivery') return forCashier('Pesanan antar dibayar lewat layar bayar.');
  const orderIds = open.map(({ id }) => id);
  // The kitchen is asked only where the outlet bills made items alone; one unfinished item is then
  // enough to hold the payment back.
  if ((await billsMadeItemsOnly(first.outlet_id)) && (await barangBelumDibuat(orderIds)).length > 0) {
    return forCashier('Masih ada menu yang belum ditandai sudah dibuat.');
  }
  // Orders that the guest named but that are already closed are left out.
  return { jenis: 'siap', orderIds };
}

/** The oldest order for which the guest has paid and that still waits for its money. */
export async function findStillOwed(payment: PembayaranTamu): Promise<string | null> {
  return (await readOrdersNow(payment)).orders.find(({ status }) => belumLunas(status))?.id ?? null;
}

/** The sale for which the guest could be asked once more, as nobody has entered the money or given it back. */
async function findStillDebt(
  payment: PembayaranTamu,
  orderIds: readonly string[],
): Promise<SettledBill['bon']> {
  // A credit sale may lack a receivable row. Its joined status is then NULL, which IS NOT
  // 'settled' lets through where an ordinary comparison would drop it, and the amount falls back
  // to the total less the deposit.
  const debt = await getFirst<{ number: string; amount: number }>(
    `SELECT local_order_number AS number,
       COALESCE(bon.amount - bon.paid_amount, total - deposit_amount) AS amount
     FROM orders LEFT JOIN receivables AS bon ON bon.order_id = orders.id
     WHERE orders.id IN (${marks(orderIds)}) AND orders.status = 'paid' AND payment_method = 'credit'
       AND bon.status IS NOT 'settled' AND NOT (orders.is_dirty = 1 AND push_gagal >= ${BATAS_TOLAK})`,
    orderIds,
  );
  if (!debt) return undefined;
  const entered = (await readQrisMoney(orderIds)).reduce((sum, { amount }) => sum + amount, 0);
  // With a debt of 80.000, guest money of 100.000, 30.000 of it entered and none returned, 70.000
  // is left to record. At zero or below there is nothing to ask for.
  const amount = Math.min(debt.amount, guestMoneyOf(payment) - entered - (await returnedOf(payment)));
  return amount > 0 ? { ...debt, amount } : undefined;
}

/** The latest of the bill; its orders may have become one that the guest didn't name. */
async function findPaidByQris(
  payment: PembayaranTamu,
  orderIds: readonly string[],
): Promise<{ lunasQris: string | null; sudahDipakai: boolean }> {
  // An order that carries this payment's own proof sorts first, then the latest. COALESCE turns
  // the NULL of an order without proof into 0.
  const paid = await query<{ id: string; sudahDipakai: number }>(
    `SELECT id, COALESCE(payment_proof_image = ?, 0) AS sudahDipakai FROM orders
     WHERE status = 'paid' AND (id IN (${marks(orderIds)}) OR tagihan_tamu_id = ?)
     ORDER BY sudahDipakai DESC, updated_at DESC`,
    [guestPaymentProof(payment), ...orderIds, payment.tagihan_tamu_id],
  );
  const byQris = new Set((await readQrisMoney(paid.map(({ id }) => id))).map(({ orderId }) => orderId));
  // Keeps the order of the query, so the order with this payment's proof is preferred if it was
  // paid by QRIS. With none found, the answers are null and false.
  const found = paid.find(({ id }) => byQris.has(id));
  return { lunasQris: found?.id ?? null, sudahDipakai: found?.sudahDipakai === 1 };
}

const forCashier = (alasan: string) => ({ jenis: 'kasir', alasan }) as const;
const later = (alasan: string) => ({ jenis: 'tunda', alasan }) as const;
