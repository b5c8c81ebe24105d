import { CircleQuestionMark } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import type { OrderDetail } from '@/services/order/lists/order-history';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useCanRefundOrders, useCanVoidOrders, useHasCancelRight } from '@/stores/hak-akses';
import type { OrderStep } from './OrderStepDialog';
import { orderOffers } from './order-offers';

export function OrderOfferButtons({
  detail,
  onChoose,
}: {
  detail: OrderDetail;
  onChoose: (step: OrderStep) => void;
}) {
  const offers = orderOffers({
    detail,
    activeShiftId: useActiveShiftStore((state) => state.activeShift?.id ?? null),
    isShiftRequired: useAppStore((state) => (state.settings.shift_required ?? '1') === '1'),
    mayCancel: useHasCancelRight(),
    approvesVoid: useCanVoidOrders(),
    approvesRefund: useCanRefundOrders(),
  });
  const buttons = [
    { step: 'cancel', label: 'Batalkan Pesanan', offer: offers.cancel },
    { step: 'void', label: 'Void', offer: offers.void },
    { step: 'refund', label: 'Refund', offer: offers.refund },
    { step: 'return', label: 'Retur Sebagian', offer: offers.partialReturn },
  ] as const;
  const shown = buttons.filter(({ offer }) => offer !== 'hidden');
  // Whoever misses a button wants to know why; what the others do is known, or asked for.
  const [isExplained, setExplained] = useState(false);
  const notes = isExplained ? offers.notes : offers.reasons;
  if (shown.length + offers.notes.length === 0) return null;
  return (
    <>
      <div className="flex flex-wrap gap-2">
        {shown.map(({ step, label, offer }) => (
          <Button
            key={step}
            size="sedang"
            disabled={offer === 'disabled'}
            className={`flex-auto px-3! max-tegak:px-2! ${offer === 'ready' ? 'text-bahaya' : ''}`}
            onClick={() => onChoose(step)}
          >
            {label}
          </Button>
        ))}
        {offers.notes.length > offers.reasons.length && (
          <IconButton
            label="Penjelasan"
            icon={<CircleQuestionMark />}
            aria-expanded={isExplained}
            onClick={() => setExplained(!isExplained)}
          />
        )}
      </div>
      {notes.length > 0 && (
        <ul className="mt-2 flex flex-col gap-1 text-kecil text-tinta-2">
          {notes.map((note) => (
            <li key={note}>{note}</li>
          ))}
        </ul>
      )}
    </>
  );
}
