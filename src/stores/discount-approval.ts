import { useMemo } from 'react';
import { formatRupiah } from '@/lib/money';
import { useAppStore } from './app.store';
import { useAuthStore } from './auth.store';

export interface TypedDiscount {
  valueType: 'percent' | 'nominal';
  /** As typed, not as capped by what it applies to. */
  value: number;
  baseAmount: number;
}

/** Tells, while a discount is typed, whether a superior must approve it. */
export function useDiscountApproval() {
  const settings = useAppStore((state) => state.settings);
  const canBypass = useAuthStore((state) => state.permissions?.can_discount_bypass_approval === 1);
  return useMemo(() => {
    const thresholdPct = limitOf(settings.discount_approval_threshold_pct, 10);
    const thresholdAmount = limitOf(settings.discount_approval_threshold_amount, 50_000);
    const evaluate = ({ valueType, value, baseAmount }: TypedDiscount): string | null => {
      if (canBypass) return null;
      const typed = Math.max(0, value);
      const amount = valueType === 'nominal' ? typed : (baseAmount * typed) / 100;
      const percent = valueType === 'percent' ? typed : baseAmount > 0 ? (typed / baseAmount) * 100 : 0;
      // Compared in rupiah, as at payment: a quotient of exactly the limit comes out above it.
      const isOverPct =
        valueType === 'percent' ? typed > thresholdPct : amount > (baseAmount * thresholdPct) / 100 + 0.01;
      if (thresholdPct > 0 && isOverPct) {
        return `Diskon ${percent.toFixed(1)}% melebihi batas ${thresholdPct}% — butuh PIN manager.`;
      }
      if (thresholdAmount > 0 && amount > thresholdAmount) {
        return `Diskon ${formatRupiah(amount)} melebihi batas ${formatRupiah(thresholdAmount)} — butuh PIN manager.`;
      }
      return null;
    };
    return { thresholdPct, thresholdAmount, canBypass, evaluate };
  }, [settings, canBypass]);
}

function limitOf(text: string | null | undefined, fallback: number): number {
  const value = Number(text);
  return text?.trim() && Number.isFinite(value) ? value : fallback;
}
