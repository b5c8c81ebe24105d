import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import type { CheckoutReadiness } from '@/pages/kasir/checkout/checkout-readiness';
import { useFeatureFlags } from '@/stores/feature-flags';
import { askForTable } from './TableChoice';

/** The way to payment. Where the table is missing it is asked for first, and choosing one leads on. */
export function PayButton({
  readiness,
  amount,
  disabled,
  className,
  onPay,
}: {
  readiness: CheckoutReadiness;
  /** Where the total isn't shown above the button. */
  amount?: number;
  disabled: boolean;
  className: string;
  onPay: () => void;
}) {
  const { labels } = useFeatureFlags();
  const needsTable = readiness.kolom === 'tableId';
  const label = needsTable ? `Pilih ${labels.table.toLowerCase()}` : 'Bayar Sekarang';
  return (
    <Button
      kind="aksi"
      className={className}
      disabled={disabled}
      onClick={needsTable ? () => askForTable('bayar') : onPay}
    >
      {amount === undefined ? label : <WithAmount label={label} amount={amount} />}
    </Button>
  );
}

/** What the guest owes, in the button that deals with it. */
export function WithAmount({ label, amount }: { label: string; amount: number }) {
  return (
    <span className="flex flex-wrap items-baseline justify-center gap-x-2 leading-[1.2]">
      {label} <Amount value={amount} className="font-tebal" />
    </span>
  );
}
