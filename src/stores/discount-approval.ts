import { useMemo } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { discountLimits, isOverAmountLimit, isOverPercentLimit } from '@/lib/money/discount-limit';
import { formatRupiah } from '@/lib/money/money';
import { useAppStore } from './app.store';
import { useHasPermission } from './hak-akses';

export interface TypedDiscount {
  valueType: 'percent' | 'nominal';
  /** As typed, not as capped by what it applies to. */
  value: number;
  baseAmount: number;
}

/** Tells, while a discount is typed, whether a superior must approve it. */
export function useDiscountApproval() {
  const limits = useAppStore(useShallow(({ settings }) => discountLimits(settings)));
  const canBypass = useHasPermission('can_discount_bypass_approval');
  return useMemo(() => {
    const evaluate = ({ valueType, value, baseAmount }: TypedDiscount): string | null => {
      if (canBypass) return null;
      const typed = Math.max(0, value);
      const amount = valueType === 'nominal' ? typed : (baseAmount * typed) / 100;
      if (isOverPercentLimit(amount, baseAmount, limits)) {
        const percent = valueType === 'percent' ? typed : (typed / baseAmount) * 100;
        return `Diskon ${percent.toFixed(1)}% melebihi batas ${limits.percent}% — butuh PIN manager.`;
      }
      if (isOverAmountLimit(amount, limits)) {
        return `Diskon ${formatRupiah(amount)} melebihi batas ${formatRupiah(limits.amount)} — butuh PIN manager.`;
      }
      return null;
    };
    return { evaluate };
  }, [limits, canBypass]);
}
