/*
 * Shows one order with a deposit in a detail panel: its pickup time, status, dishes, sums and,
 * while it is active, the buttons of Steps. Nothing is loaded or stored here; the order comes in
 * as a prop and the buttons call the actions handed in by the parent. Cancelling only reports to
 * the parent through onCancel, which has to ask and carry it out.
 */
import { Printer } from 'lucide-react';
import { SyncButton } from '@/components/SyncButton';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { DetailPanel } from '@/components/ui/DetailPanel';
import { Notice } from '@/components/ui/Notice';
import { formatClockText } from '@/lib/floor/clock';
import { dpPreOrderStatusLabel, isActiveDpPreOrder, isDpPreOrderCancellable } from '@/lib/floor/pre-order';
import { paymentMethodLabel } from '@/lib/money/payment-methods';
import { priceTimesQty } from '@/lib/money/quantity';
import type { DpPreOrder } from '@/services/floor/dp-pre-order';
import { DepositBar } from './DepositBar';
import { OrderedRow } from './OrderedRow';
import { pickupDateText } from './pickup-date';
import type { useDepositOrderActions } from './use-deposit-order-actions';

interface DetailsProps {
  order: DpPreOrder;
  today: string;
  /**
   * Permission alone; Steps also asks isDpPreOrderCancellable before it offers the button.
   */
  mayCancel: boolean;
  /**
   * Shared with the parent, which also renders the question these actions may raise.
   */
  actions: ReturnType<typeof useDepositOrderActions>;
  onCancel: () => void;
  onClose: () => void;
}

/** What was ordered, what of it is paid, and the next step towards whoever fetches it. */
export function DepositOrderDetails(props: DetailsProps) {
  const { order, today, onClose } = props;
  // The deposit is shown below as a negative amount, since it goes off the total. Its payment
  // method is named only when something was paid and a method is recorded.
  const { deposit_amount: deposit, deposit_method: method, items } = order;
  const pickup = `Ambil ${pickupDateText(order.tanggal_ambil, today)} pukul ${formatClockText(order.jam_ambil)}`;
  // Parts that are missing, such as the phone number or the bill number, are filtered out before
  // joining, so no stray separator is left. The bar and the remainder appear for an active order
  // only, the reason only for a cancelled one that has a reason.
  return (
    <DetailPanel
      title={order.customer_name}
      subtitle={[pickup, order.customer_phone].filter(Boolean).join(' · ')}
      onClose={onClose}
      footer={isActiveDpPreOrder(order) && <Steps {...props} />}
    >
      <p className="text-label text-tinta-2">
        {[dpPreOrderStatusLabel(order), order.order_number && `Nota ${order.order_number}`]
          .filter(Boolean)
          .join(' · ')}
      </p>
      {items.length === 0 && (
        <Notice tone="awas" action={<SyncButton inSentence onlyLinked label="Sinkron" />}>
          Barangnya belum ada di tablet ini. Tekan Sinkron.
        </Notice>
      )}
      <ul>
        {items.map(({ id, quantity, satuan, item_name, variant_name, modifiers, notes, unit_price }) => (
          <OrderedRow
            key={id}
            {...{ quantity, satuan }}
            name={variant_name ? `${item_name} (${variant_name})` : item_name}
            amount={priceTimesQty(unit_price, quantity)}
          >
            {modifiers.length > 0 && ` · ${modifiers.map(({ option_name }) => option_name).join(', ')}`}
            {notes && <span className="block text-tinta-2">{notes}</span>}
          </OrderedRow>
        ))}
      </ul>
      {order.notes && <p className="text-label whitespace-pre-line text-tinta-2">{order.notes}</p>}
      <div className="flex flex-col gap-1 text-label">
        <p className="flex justify-between">
          Total <Amount value={order.total} size="baris" />
        </p>
        <p className="flex justify-between text-tinta-2">
          {deposit > 0 && method ? `DP ${paymentMethodLabel(method)}` : 'DP'}
          <Amount value={-deposit} size="baris" />
        </p>
        {isActiveDpPreOrder(order) && (
          <>
            <DepositBar paid={deposit} total={order.total} />
            <p className="flex items-baseline justify-between pt-1 text-judul font-tebal">
              Sisa <Amount value={order.sisa} size="uang" />
            </p>
          </>
        )}
        {order.status === 'cancelled' && order.dp_alasan && <p>Alasan: {order.dp_alasan}</p>}
      </div>
    </DetailPanel>
  );
}

/**
 * Which main button appears follows order.status: 'confirmed' offers serve, and 'seated' offers
 * openBill as long as the bill is unpaid. Printing needs a deposit above zero. Serving is disabled
 * while the order has no items, the same case in which the panel above asks for a sync. The upper
 * row hides itself when it holds neither button.
 */
function Steps({ order, mayCancel, actions, onCancel }: DetailsProps) {
  // Null when nothing is in progress, otherwise the name of the step. Whatever runs disables all
  // the buttons here, so a second step can't start on top of it, but the busy text shows only on
  // the button whose step it is: 'serve' or 'open'.
  const { running, serve, openBill, print } = actions;
  // With any other order_status a seated order gets no main button.
  const isUnpaid = order.order_status === 'open' || order.order_status === 'ready';
  return (
    <div className="flex flex-col gap-2">
      <div className="flex gap-2 *:flex-auto empty:hidden">
        {order.deposit_amount > 0 && (
          <Button
            size="sedang"
            icon={<Printer aria-hidden />}
            disabled={running !== null}
            onClick={() => print(order)}
          >
            Cetak tanda terima DP
          </Button>
        )}
        {mayCancel && isDpPreOrderCancellable(order) && (
          <Button size="sedang" className="text-bahaya" disabled={running !== null} onClick={onCancel}>
            Batalkan
          </Button>
        )}
      </div>
      {order.status === 'confirmed' && (
        <Button
          kind="aksi"
          disabled={running !== null || order.items.length === 0}
          busy={running === 'serve' && 'Memproses...'}
          onClick={() => serve(order)}
        >
          Proses, pelanggan mengambil
        </Button>
      )}
      {order.status === 'seated' && isUnpaid && (
        <Button
          kind="aksi"
          disabled={running !== null}
          busy={running === 'open' && 'Membuka...'}
          onClick={() => openBill(order)}
        >
          Buka nota untuk dilunasi
        </Button>
      )}
    </div>
  );
}
