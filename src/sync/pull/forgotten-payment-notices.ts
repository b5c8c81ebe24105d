import type { MovedMoney } from '@/lib/committed';
import { formatRupiah } from '@/lib/money/money';
import { paymentMethodLabel, type PaymentMethod } from '@/lib/money/payment-methods';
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
  /** What nobody has given back, by the way in which it was paid. */
  left: MovedMoney['money'];
  /** Dishes that only this payment had. */
  dishes: PulledRow[];
}

/** The guest gets all of the money back, and owes what the other payment didn't have. */
export function forgottenPaymentNotices(payment: ForgottenPayment): KeptNotice[] {
  const { orderId, number, guest, dishes } = payment;
  const order = { id: orderId, customer_name: guest, local_order_number: number };
  return [
    ...payment.left.filter(({ amount }) => amount > 0).map((money) => moneyNotice(payment, money)),
    ...billNotices(dishes.map((line) => ({ kind: 'late', line, order, quantity: Number(line.quantity) }))),
  ];
}

function moneyNotice(payment: ForgottenPayment, { method, amount }: MovedMoney['money'][number]): KeptNotice {
  const { orderId, number } = payment;
  const [place, whatToDo] = method === 'cash' ? cashBack(payment) : cashlessBack(payment, method);
  return {
    orderId: `tidak-dihitung:${orderId}:${method}`,
    judul: 'Pembayaran tidak dihitung',
    pesan: `Owner tidak menghitung ${formatRupiah(amount)} ${place} untuk nota ${number}. ${whatToDo}`,
  };
}

function cashBack({ drawer, isOpen, guest }: ForgottenPayment): [string, string] {
  // A drawer that was closed before was held against this money, too.
  const record = isOpen
    ? '. Kalau tamunya sudah pergi, catat lewat Mutasi Kas (Cash In).'
    : ', lalu catat lewat Mutasi Kas (Cash Out).';
  return [`tunai di laci ${drawer ?? 'kasir'}`, `Kembalikan uangnya kepada ${guest ?? 'tamu'}${record}`];
}

function cashlessBack({ guest }: ForgottenPayment, method: PaymentMethod): [string, string] {
  // Only the central server knows what members have left.
  if (method === 'saldo') return ['dari saldo member', 'Periksa saldonya di dashboard.'];
  const way = `lewat ${paymentMethodLabel(method)}`;
  return [way, `Uangnya tidak ada di laci. Kembalikan kepada ${guest ?? 'tamu'} ${way} secara manual.`];
}
