import { useQuery } from '@tanstack/react-query';
import { useState, type ReactNode } from 'react';
import { FormSheet } from '@/components/ui/FormSheet';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { TextField } from '@/components/ui/TextField';
import { useWithApproval } from '@/components/use-with-approval';
import type { AppliedDiscount } from '@/lib/order/cart-line';
import type { Approval } from '@/lib/people/approval';
import type { PermissionFlag } from '@/lib/people/hak-akses';
import { discountWorth } from '@/lib/order/discount';
import { discountToApprove } from '@/lib/order/to-approve';
import { formatRupiah } from '@/lib/money/money';
import { afterDiscount } from '@/lib/money/order-totals';
import { diskonWarisanPerluAtasan } from '@/services/accounts/rights/order-approval';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';
import { useDiscountApproval } from '@/stores/discount-approval';
import { MoneyRow } from '@/pages/kasir/Money';

type Kind = 'percent' | 'nominal';

/** A discount typed by staff, on one line or on the whole order. */
export function ManualDiscountDialog({
  title,
  subtitle,
  base,
  baseLabel,
  labelPrefix,
  discounted,
  initial,
  onCancel,
  onApply,
}: {
  title: string;
  subtitle: ReactNode;
  /** What the discount is taken from. */
  base: number;
  baseLabel: string;
  labelPrefix: string;
  /** As a superior reads it who is to allow the discount. */
  discounted: string;
  initial?: AppliedDiscount | null;
  onCancel: () => void;
  onApply: (discount: AppliedDiscount) => void;
}) {
  const [kind, setKind] = useState<Kind>(initial?.value_type ?? 'percent');
  const [typed, setTyped] = useState(initial ? String(initial.value) : '');
  const { askSuperior, pinPad } = useWithApproval();
  const { evaluate } = useDiscountApproval();
  const isInherited = useInheritedDiscountRule();

  const value = Number(typed.replace(',', '.')) || 0;
  const amount = discountWorth(base, { source: 'manual', value_type: kind, value });
  const reason = evaluate({ valueType: kind, value, baseAmount: base });
  const needed: PermissionFlag[] = [
    ...(reason ? (['can_discount_bypass_approval'] as const) : []),
    ...(isInherited ? (['can_cancel_order'] as const) : []),
  ];
  const apply = (approved_by: Approval | null) =>
    onApply({
      source: 'manual',
      value_type: kind,
      value,
      amount,
      label: `${labelPrefix} -${kind === 'percent' ? `${value}%` : formatRupiah(value)}`,
      promotion_id: null,
      voucher_id: null,
      approved_by,
      ...(approved_by && { approval: { by: approved_by, amount, of: base } }),
    });

  const confirm = async () => {
    if (needed.length === 0) return apply(null);
    const approvedBy = await askSuperior(
      reason ?? 'Diskon pada pesanan dari shift sebelumnya butuh persetujuan owner atau manajer.',
      { right: needed, details: [discountToApprove(discounted, amount, base)] },
    );
    if (approvedBy) apply(approvedBy);
  };

  return (
    <FormSheet
      size="small"
      title={title}
      subtitle={subtitle}
      saveLabel="Terapkan"
      disabled={amount <= 0}
      saving={{ save: () => void confirm(), busy: false, error: null }}
      onClose={onCancel}
    >
      <SegmentedChoice<Kind>
        label="Jenis diskon"
        value={kind}
        onChange={(next) => {
          if (next === kind) return;
          setKind(next);
          setTyped('');
        }}
        options={[
          { id: 'percent', label: 'Persen (%)' },
          { id: 'nominal', label: 'Nominal (Rp)' },
        ]}
      />
      {kind === 'percent' ? (
        <TextField
          label="Nilai diskon (%)"
          inputMode="decimal"
          autoFocus
          after="%"
          value={typed}
          onChange={(text) => setTyped(text.replace(/[^\d.,]/g, ''))}
        />
      ) : (
        <RupiahInput label="Nilai diskon (Rp)" autoFocus value={typed} onChange={setTyped} />
      )}
      <dl className="flex flex-col gap-1 text-label">
        <MoneyRow label={baseLabel} value={base} />
        <MoneyRow label="Diskon" value={-amount} />
        <MoneyRow label="Setelah diskon" value={afterDiscount(base, amount)} strong />
      </dl>
      {reason && <p className="text-label font-tegas text-awas">{reason}</p>}
      {pinPad}
    </FormSheet>
  );
}

/** Whether the bill comes from a closed shift, where only superiors add discounts. */
function useInheritedDiscountRule(): boolean {
  const orderId = useCartStore((cart) => cart.currentOrderId);
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const { data } = useQuery({
    queryKey: ['diskon-warisan', orderId, userId],
    queryFn: () => diskonWarisanPerluAtasan(orderId, userId),
    enabled: orderId !== null,
  });
  return data ?? false;
}
