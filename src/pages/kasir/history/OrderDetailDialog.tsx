import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { auditActionLabel, auditPeople } from '@/lib/audit-labels';
import { isUndone } from '@/lib/order/order-values';
import { unmadeText } from '@/lib/order/unpaid-orders';
import { formatDateTime } from '@/lib/time';
import type { ListedOrder, OrderDetail } from '@/services/order/lists/order-history';
import { orderDetailQuery } from '@/services/order/lists/order-history.queries';
import { DetailPanel } from '@/components/ui/DetailPanel';
import { HiddenMoney, Money } from '@/pages/kasir/Money';
import { OrderDiscounts } from './OrderDiscounts';
import { OrderOfferButtons } from './OrderOfferButtons';
import { OrderStepDialog, type OrderStep } from './OrderStepDialog';
import { OrderTotals } from './OrderTotals';
import { PaymentProof } from './PaymentProof';
import { orderPlaceLabel, orderStatusLabel } from './order-labels';
import { OrderItemLine } from './OrderItemLine';
import { ReceiptAgain } from './ReceiptAgain';
import { ReprintReceiptButton } from './ReprintReceiptButton';

/** A past order with everything that was done to it, and what may still be done. */
export function OrderDetailDialog({
  order,
  uangTertutup,
  onClose,
  onChanged,
}: {
  order: ListedOrder;
  /** Its money lies in a drawer that this user is still to count. */
  uangTertutup: boolean;
  onClose: () => void;
  /** An action has changed the order. */
  onChanged: () => void;
}) {
  const read = useQuery(orderDetailQuery(order.id));
  const detail = read.data;
  const [step, setStep] = useState<OrderStep | null>(null);
  const about = [
    formatDateTime(order.created_at),
    orderPlaceLabel(order),
    orderStatusLabel(order),
    uangTertutup ? null : unmadeText(order),
  ].filter(Boolean);
  return (
    <HiddenMoney value={uangTertutup}>
      <DetailPanel
        title={`Order #${order.local_order_number}`}
        subtitle={about.join(' • ')}
        amount={<Money value={order.total} size="judul" struck={isUndone(order)} />}
        footer={
          detail && (
            <>
              <ReprintReceiptButton order={detail.order} />
              <OrderOfferButtons detail={detail} onChoose={setStep} />
            </>
          )
        }
        onClose={onClose}
      >
        <QueryView query={read} rows={4}>
          {(found) => <Contents detail={found} />}
        </QueryView>
        {detail && step && (
          <OrderStepDialog
            step={step}
            detail={detail}
            hideMoney={uangTertutup}
            onClose={() => setStep(null)}
            onChanged={onChanged}
          />
        )}
      </DetailPanel>
    </HiddenMoney>
  );
}

function Contents({ detail }: { detail: OrderDetail }) {
  const { order, lines, discounts, events } = detail;
  return (
    <>
      {order.void_reason && <p className="text-label">Alasan: {order.void_reason}</p>}
      <section>
        <h3 className="mb-2 text-label font-tebal text-tinta-2">Item</h3>
        <ul className="flex flex-col gap-3 text-label">
          {lines.map((line) => (
            <OrderItemLine key={line.id} line={line} />
          ))}
        </ul>
      </section>
      {discounts.length > 0 && <OrderDiscounts discounts={discounts} />}
      <hr className="border-t border-dashed border-garis-kuat" />
      <OrderTotals detail={detail} />
      {order.payment_proof_image && <PaymentProof proof={order.payment_proof_image} />}
      <ReceiptAgain order={order} />
      <section>
        <h3 className="mb-2 text-label font-tebal text-tinta-2">Riwayat Aksi</h3>
        <ul className="flex flex-col gap-1 text-kecil text-tinta-2">
          {events.map((event) => (
            <li key={event.id}>
              {auditActionLabel(event.category, event.action)} • {auditPeople(event)} •{' '}
              {formatDateTime(event.created_at)}
            </li>
          ))}
          {events.length === 0 && <li>Belum ada audit trail.</li>}
        </ul>
      </section>
    </>
  );
}
