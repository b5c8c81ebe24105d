import { groupBy } from '@/lib/group-by';
import { messageOf } from '@/lib/message-of';
import { formatRupiah } from '@/lib/money/money';
import { formatQtyTimes, subtractQty } from '@/lib/money/quantity';
import { amountDueWithTip } from '@/lib/money/order-totals';
import type { CartLine } from '@/lib/order/cart-line';
import type { BillNews } from '@/lib/order/server-bill';
import { readCartTotals } from '@/pages/kasir/use-cart-totals';
import { closedBillNews } from '@/services/bills/central-check';
import { withoutSpentBirthday } from '@/services/customers/member-benefits';
import { whyDiscountIsOver } from '@/services/order/pay/checkout-checks';
import type { PartWithProof, PaymentInput, ShownBill } from '@/services/payment/process-payment';
import { useCartStore } from '@/stores/cart.store';
import type { BillWatch } from './bill-watch';

/** Of which only the server may have heard yet. */
export class BillIsOver extends Error {
  constructor({ isi: { status } }: BillNews) {
    super(`Bill ini sudah ${status === 'paid' ? 'dibayar' : 'dibatalkan'} di tempat lain.`);
  }
}

/**
 * A guest has paid what can't be stored as it was asked for. What has changed is taken into the cart, so that the next
 * press stores it. Tells the cashier that, and what to do with the money.
 */
export async function refusedAfterPayment(
  failure: unknown,
  watch: BillWatch,
  { cart: sale, toPay, deposit: deposit_amount, tip: tip_amount }: ShownBill,
  input: PaymentInput,
): Promise<string> {
  const given = input.parts ?? [{ jumlah: toPay, hasCome: input.hasCome }];
  const paid = sumOf(given);
  const takenHere = sumOf(given.filter((part) => !part.hasCome));
  const { currentOrderId: orderId } = sale;
  const closed = orderId && (await closedBillNews(orderId).catch(() => null));
  const end = closed ? new BillIsOver(closed) : failure;
  if (end instanceof BillIsOver) {
    // What has come by phone may have paid it there.
    const back =
      takenHere > 0
        ? `Kembalikan ${formatRupiah(takenHere)} ke tamu.`
        : 'Di sini tidak ada uang yang diterima.';
    return `${end.message} ${back}`;
  }
  const asBefore = `${messageOf(failure)} Tamu sudah membayar ${formatRupiah(paid)}: jangan tagih lagi. Simpan sekali lagi${takenHere > 0 ? ', atau kembalikan uangnya' : ''}.`;
  const { saleId, items: before, takeNews } = useCartStore.getState();
  // Whoever has left may have another guest's sale in the cart, which owes nothing to this money.
  if (saleId !== sale.saleId) return asBefore;
  const ended = [await dropSpentBirthday().catch(() => []), await dropEndedDiscount().catch(() => [])].flat();
  const changed = await watch.readChangesOfPaid();
  if (typeof changed === 'string' || (!changed && ended.length === 0)) return asBefore;
  if (changed) takeNews(changed);
  const due = amountDueWithTip({ total: readCartTotals()!.total, deposit_amount, tip_amount });
  const news = [...ended, ...(changed ? [whatHasChanged(before, changed.items)] : [])];
  return `${news.join(' ')} ${whatNow(due, paid, input)}`;
}

const sumOf = (parts: readonly Pick<PartWithProof, 'jumlah'>[]) =>
  parts.reduce((sum, { jumlah }) => sum + jumlah, 0);

/** The year's one discount may have been given elsewhere while the guest paid: what is left is the everyday one. */
async function dropSpentBirthday(): Promise<string[]> {
  const { loyaltyInfo: found, setLoyaltyInfo } = useCartStore.getState();
  const left = found && (await withoutSpentBirthday(found));
  if (!left) return [];
  setLoyaltyInfo(left);
  return ['Diskon ulang tahun member ini sudah dipakai di tempat lain.'];
}

/** So may the voucher's last use, or the owner has switched it off. What is left is a promotion, if there is one. */
async function dropEndedDiscount(): Promise<string[]> {
  const cart = useCartStore.getState();
  const why = await whyDiscountIsOver(cart);
  if (why) cart.setOrderDiscount(null);
  return why ? [why] : [];
}

function whatHasChanged(before: readonly CartLine[], now: readonly CartLine[]): string {
  const left = byDish(now);
  const gone = [...byDish(before)].flatMap(([name, lines]) => {
    const still = portionsOf(left.get(name) ?? []);
    const less = subtractQty(portionsOf(lines), still);
    if (less <= 0) return [];
    const { satuan } = lines[0]!;
    return still > 0 ? `${formatQtyTimes(less, satuan)} ${name}` : name;
  });
  if (gone.length === 0) return 'Bill ini berubah di tempat lain.';
  return `${gone.join(', ')} sudah dibayar, dipindah atau dibatalkan di tempat lain.`;
}

/** Equal dishes may stand in several rows, and in others once they were divided. */
const byDish = (lines: readonly CartLine[]) => groupBy(lines, ({ name }) => name);

const portionsOf = (lines: readonly CartLine[]) => lines.reduce((sum, { quantity }) => sum + quantity, 0);

function whatNow(due: number, paid: number, { parts, hasCome }: PaymentInput): string {
  if (due > paid) return `Tamu masih kurang ${formatRupiah(due - paid)}. Terima sisanya, lalu simpan.`;
  // The stored bill tells what goes back of a payment by phone, and a partner's app gives back its own.
  if (due === paid || hasCome) return 'Simpan sekali lagi.';
  if (parts) return tooMuchInParts(paid - due);
  return `${formatRupiah(paid - due)} kembali ke tamu. Lalu simpan sekali lagi.`;
}

export const tooMuchInParts = (amount: number) =>
  `${formatRupiah(amount)} kembali ke tamu. Hapus bagian terakhir, lalu masukkan lagi dengan jumlah yang baru.`;
