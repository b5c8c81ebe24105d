import { formatRupiah } from '@/lib/money/money';
import { textOf } from '@/lib/parse-object';
import type { Crossed } from './notices';
import type { PulledRow } from '@/sync/ground/statement';

/** A deposit that two people have given back by transfer. What left two drawers is seen there. */
export function refundedTwice(mine: PulledRow, theirs: PulledRow): Crossed[] {
  const isBack = ({ dp_nasib, deposit_method }: PulledRow) =>
    dp_nasib === 'dikembalikan' && deposit_method !== 'cash';
  if (!isBack(mine) || !isBack(theirs) || mine.dp_selesai_pada === theirs.dp_selesai_pada) return [];
  const [name, money] = [textOf(mine.customer_name), formatRupiah(Number(mine.deposit_amount))];
  return [
    {
      id: textOf(mine.id),
      judul: 'DP dikembalikan dua kali',
      pesan: `DP ${name} dikembalikan di dua perangkat. Minta kembali ${money} dari ${name}.`,
    },
  ];
}
