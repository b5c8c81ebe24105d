/*
 * Opens a past order with its lines, discounts, totals and events, and runs the actions still
 * offered on it. The list's order draws the frame and totals at once, while lines, events and
 * action buttons wait for the detail query. Choosing an action sets a step, and that step decides
 * which dialog lies on top. One flag hides the money throughout: by context for the amounts drawn
 * here, by a prop for the action dialogs.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { CancelOrderDialog } from '@/components/CancelOrderDialog';
import { CancelVoidRefundDialog } from '@/components/CancelVoidRefundDialog';
import { orderActionLabel, orderTypeLabel } from '@/lib/kasir';
import type { HistoryOrder, OrderDetail } from '@/services/order/order-history';
import { orderDetailQuery } from '@/services/order/order-history.queries';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { OrderItemLine } from './OrderItemLine';
import { PartialReturnDialog } from './PartialReturnDialog';
import { DetailFrame } from './history/DetailFrame';
import { HiddenMoney, MoneyRow, useMoneyText } from './history/Money';
import { OrderOfferButtons, type OrderStep } from './history/OrderOfferButtons';
import { OrderTotals } from './history/OrderTotals';
import { PaymentProof } from './history/PaymentProof';
import { localDateTime, orderStatusLabel } from './history/order-labels';
import { useOrderActions } from './history/use-order-actions';

interface OrderDetailDialogProps {
  order: HistoryOrder;
  /** Its money lies in a drawer that this user is still to count. */
  uangTertutup: boolean;
  onClose: () => void;
  /** An action has changed the order. */
  onChanged: () => void;
}

/** A past order with everything that was done to it, and what may still be done. */
export function OrderDetailDialog({ order, uangTertutup, onClose, onChanged }: OrderDetailDialogProps) {
  // Undefined until the answer is there. Meanwhile the totals get an empty list of payment parts,
  // and no action can be chosen because the footer isn't drawn.
  const { data: detail } = useQuery(orderDetailQuery(order));
  // Null means that no action dialog is open; closing one returns to the order itself, not to the
  // list.
  const [step, setStep] = useState<OrderStep | null>(null);
  return (
    <HiddenMoney value={uangTertutup}>
      <DetailFrame
        title={`Order #${order.local_order_number}`}
        subtitle={[
          localDateTime(order.created_at),
          orderTypeLabel(order.order_type),
          orderStatusLabel(order),
        ].join(' • ')}
        footer={detail && <OrderOfferButtons order={order} detail={detail} onChoose={setStep} />}
        dialog={
          detail &&
          step && (
            <StepDialog {...{ step, order, detail, uangTertutup, onChanged }} onClose={() => setStep(null)} />
          )
        }
        onClose={onClose}
      >
        {order.void_reason && <p className="text-label">Alasan: {order.void_reason}</p>}
        {detail && <Lines detail={detail} />}
        <OrderTotals order={order} parts={detail?.parts ?? []} />
        {order.payment_proof_image && <PaymentProof proof={order.payment_proof_image} />}
        {detail && <Events events={detail.events} />}
      </DetailFrame>
    </HiddenMoney>
  );
}

/**
 * Cancelling and returning items have dialogs of their own. Any other step falls through to the
 * last one, which takes the step as its action.
 */
function StepDialog({
  step,
  order,
  detail,
  uangTertutup,
  onClose,
  onChanged,
}: Omit<OrderDetailDialogProps, 'onClose'> & { step: OrderStep; detail: OrderDetail; onClose: () => void }) {
  // Both hooks stand above the branches because React needs them called in the same order for
  // every step. Undoing and returning go through these functions, which are given onChanged; the
  // cancel dialog gets onChanged directly.
  const { undoOrder, returnItems } = useOrderActions(order, onChanged);
  const activeShiftId = useActiveShiftStore((state) => state.activeShift?.id ?? null);
  if (step === 'cancel') {
    return (
      <CancelOrderDialog
        pesanan={order}
        sembunyikanUang={uangTertutup}
        onTutup={onClose}
        onSelesai={onChanged}
      />
    );
  }
  if (step === 'return') {
    return (
      <PartialReturnDialog
        order={order}
        sembunyikanUang={uangTertutup}
        onClose={onClose}
        onConfirm={returnItems}
      />
    );
  }
  // Warns that the cash of another shift will go down. It appears only for a void, and only when
  // the order's shift isn't the active one here; without a known cashier it says "kasir lain".
  const catatan =
    step === 'void' && order.shift_id !== activeShiftId
      ? `Transaksi ini tercatat di shift ${detail.shiftCashier ?? 'kasir lain'} yang masih berjalan. Void mengurangi kas shift itu.`
      : undefined;
  // The separate payments are handed over only for a split order; for other payment methods the
  // list is empty.
  return (
    <CancelVoidRefundDialog
      action={step}
      order={order}
      pembayaran={order.payment_method === 'split' ? detail.parts : []}
      sembunyikanUang={uangTertutup}
      catatan={catatan}
      onClose={onClose}
      onConfirm={(reason, approvedBy) => undoOrder(step, reason, approvedBy)}
    />
  );
}

/**
 * Lists what was sold and which discounts were given. Without discounts their heading is left out
 * as well.
 */
function Lines({ detail: { lines, discounts } }: { detail: OrderDetail }) {
  // Follows the hiding context, so a fixed discount named inside a label is masked just like the
  // amounts in the rows.
  const money = useMoneyText();
  return (
    <>
      <section>
        <h3 className="mb-2 text-label font-tebal text-tinta-2">Item</h3>
        <ul className="flex flex-col gap-3 text-label">
          {lines.map((line) => (
            <OrderItemLine key={line.id} line={line} />
          ))}
        </ul>
      </section>
      {discounts.length > 0 && (
        <section>
          <h3 className="mb-2 text-label font-tebal text-tinta-2">Diskon</h3>
          <dl className="flex flex-col gap-1 text-label">
            {discounts.map(({ id, type, value_type, value, amount }) => {
              // A percentage isn't run through the mask: 10 percent reads "10%" even when money is
              // hidden. The amount is negated for its row, so a discount of 5000 shows as minus
              // 5000.
              const size = value_type === 'percent' ? `${value}%` : money(value);
              return (
                <MoneyRow key={id} label={`${DISCOUNT_LABELS[type] ?? type} (${size})`} value={-amount} />
              );
            })}
          </dl>
        </section>
      )}
      <hr className="border-t border-dashed border-garis-kuat" />
    </>
  );
}

/**
 * A type not listed here is shown under its raw name, so an unknown discount still gets a row.
 */
const DISCOUNT_LABELS: Readonly<Record<string, string>> = {
  voucher: 'Voucher',
  discount_item: 'Diskon item',
  discount_order: 'Diskon order',
};

/**
 * An action without a user name, empty or null, is put down to "Sistem". An empty list gets a line
 * saying so, so the heading never stands alone.
 */
function Events({ events }: { events: OrderDetail['events'] }) {
  return (
    <section>
      <h3 className="mb-2 text-label font-tebal text-tinta-2">Riwayat Aksi</h3>
      <ul className="flex flex-col gap-1 text-kecil text-tinta-2">
        {events.map(({ id, action, user_name, created_at }) => (
          <li key={id}>
            {orderActionLabel(action)} • {user_name || 'Sistem'} • {localDateTime(created_at)}
          </li>
        ))}
        {events.length === 0 && <li>Belum ada audit trail.</li>}
      </ul>
    </section>
  );
}
