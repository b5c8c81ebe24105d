import { formatRupiah } from '@/lib/money/money';
import { paymentMethodLabel } from '@/lib/money/payment-methods';
import { textOf } from '@/lib/parse-object';
import type { PulledRow } from '@/sync/ground/statement';
import type { Crossed } from './notices';

/**
 * Whether another tablet took a deposit before the server could hear of the one that was taken here. What came to two
 * drawers is seen there. `known` is all that the server may have had of the reservation: with a deposit, it may be the same.
 */
export function isReceivedTwice(known: readonly PulledRow[], mine: PulledRow, theirs: PulledRow): boolean {
  const isReceived = ({ deposit_amount }: PulledRow) => Number(deposit_amount) > 0;
  const isCash = ({ deposit_method }: PulledRow) => deposit_method === 'cash';
  return (
    isReceived(mine) && isReceived(theirs) && !(isCash(mine) && isCash(theirs)) && !known.some(isReceived)
  );
}

/** The other one stands with the reservation: it pays the bill. */
export function receivedTwice(known: readonly PulledRow[], mine: PulledRow, theirs: PulledRow): Crossed[] {
  if (!isReceivedTwice(known, mine, theirs)) return [];
  const [name, money] = [textOf(mine.customer_name), formatRupiah(Number(mine.deposit_amount))];
  const method = paymentMethodLabel(textOf(mine.deposit_method));
  return [
    {
      id: `dp:${textOf(mine.id)}`,
      judul: 'DP diterima dua kali',
      pesan: `DP ${name} juga diterima di tablet lain. Kembalikan ${money} (${method}) kepada ${name}.`,
    },
  ];
}
