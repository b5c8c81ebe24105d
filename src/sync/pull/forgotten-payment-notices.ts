import { formatRupiah } from '@/lib/money/money';
import type { KeptNotice } from '@/services/kitchen/kept-notices';
import { billNotices } from '@/sync/bills/bill-notices';
import type { PulledRow } from '@/sync/ground/statement';

/** Taken here, though another payment of the bill counts. */
export interface ForgottenPayment {
  orderId: string;
  number: string;
  guest: string | null;
  /** Whose drawer the cash went into, and whether it is still to be counted. */
  drawer: string | null;
  isOpen: number;
  /** Cash that nobody has given back. */
  left: number;
  /** Dishes that only this payment had. */
  dishes: PulledRow[];
}

/** The guest gets all of the money back, and owes what the other payment didn't have. */
export function forgottenPaymentNotices(payment: ForgottenPayment): KeptNotice[] {
  const { orderId, number, guest, dishes } = payment;
  const order = { id: orderId, customer_name: guest, local_order_number: number };
  return [
    ...(payment.left > 0 ? [cashNotice(payment)] : []),
    ...billNotices(dishes.map((line) => ({ kind: 'late', line, order, quantity: Number(line.quantity) }))),
  ];
}

function cashNotice({ orderId, number, guest, drawer, isOpen, left }: ForgottenPayment): KeptNotice {
  const money = `${formatRupiah(left)} tunai di laci ${drawer ?? 'kasir'}`;
  // A drawer that was closed before was held against this money, too.
  const record = isOpen
    ? '. Kalau sudah pergi, catat lewat Mutasi Kas (Cash In).'
    : ', lalu catat lewat Mutasi Kas (Cash Out).';
  return {
    orderId: `tidak-dihitung:${orderId}`,
    judul: 'Pembayaran tidak dihitung',
    pesan: `Owner tidak menghitung ${money} untuk nota ${number}. Kembalikan uangnya kepada ${guest ?? 'tamu'}${record}`,
  };
}
