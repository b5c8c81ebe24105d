import { useState } from 'react';
import { rememberBillKind, rememberedBillKind } from '@/components/show-bills';
import type { BillKind } from '@/lib/order/open-bill';

/** Which bills the cashier sees: those last looked at, unless only the other list has any. */
export function useBillKind(counts: Record<BillKind, number>): [BillKind, (kind: BillKind) => void] {
  const [chosen, setChosen] = useState<BillKind | null>(null);
  const before = rememberedBillKind();
  const other = before === 'kafe' ? 'arena' : 'kafe';
  return [
    chosen ?? (counts[before] === 0 && counts[other] > 0 ? other : before),
    (kind) => {
      setChosen(kind);
      rememberBillKind(kind);
    },
  ];
}
