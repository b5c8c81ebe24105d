import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { orderForOthers } from '@/pages/kasir/choose-place';
import type { CheckoutReadiness } from '@/pages/kasir/checkout/checkout-readiness';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';
import { useFeatureFlags } from '@/stores/feature-flags';
import { TablePickerDialog } from './TablePickerDialog';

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
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { labels } = useFeatureFlags();
  const [isPicking, setPicking] = useState(false);
  const needsTable = readiness.kolom === 'tableId';
  const label = needsTable ? `Pilih ${labels.table.toLowerCase()}` : 'Bayar Sekarang';
  return (
    <>
      <Button
        kind="aksi"
        className={className}
        disabled={disabled}
        onClick={needsTable ? () => setPicking(true) : onPay}
      >
        {amount === undefined ? label : <WithAmount label={label} amount={amount} />}
      </Button>
      {isPicking && (
        <TablePickerDialog
          outletId={outletId}
          chosenId={null}
          onCancel={() => setPicking(false)}
          onSelect={(tableId, isForOthers) => {
            useCartStore.getState().setTable(tableId);
            if (isForOthers) orderForOthers();
            setPicking(false);
            onPay();
          }}
        />
      )}
    </>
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
