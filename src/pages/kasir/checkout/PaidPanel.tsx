import { paymentMethodLabel } from '@/lib/money/payment-methods';
import { useQuery } from '@tanstack/react-query';
import { CircleCheck } from 'lucide-react';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { amountDueWithTip } from '@/lib/money/order-totals';

/** The sale is done: what was paid, the change to hand over, and on to the next guest. */
export function PaidPanel({
  orderId,
  warning,
  onClose,
}: {
  orderId: string;
  warning: string | null;
  onClose: () => void;
}) {
  const { data: order } = useQuery({
    queryKey: ['nota-lunas', orderId],
    meta: { reads: ['orders'] },
    queryFn: async () => (await import('@/services/order/money-rules')).getOrderOrFail(orderId),
  });
  // TODO(printing): print the receipt again, or send it
  return (
    <section
      data-uji="lunas"
      className="flex h-full flex-col gap-4 overflow-y-auto bg-kertas p-4 tegak:max-lebar:pendek:gap-2"
    >
      {/* On a phone lying down, the way on would else lie out of sight. */}
      <header className="flex flex-col items-center gap-1 pt-6 text-center text-baik tegak:max-lebar:pendek:flex-row tegak:max-lebar:pendek:justify-center tegak:max-lebar:pendek:gap-3 tegak:max-lebar:pendek:pt-0">
        <CircleCheck className="size-14 tegak:max-lebar:pendek:size-8" aria-hidden />
        <h2 className="text-layar font-tebal">Lunas</h2>
        <p className="text-label text-tinta-2">{order?.local_order_number ?? ' '}</p>
      </header>
      {order && (
        <>
          <div className="flex items-baseline justify-between gap-2 text-label">
            <span className="text-tinta-2">Dibayar {paymentMethodLabel(order.payment_method)}</span>
            <Amount value={amountDueWithTip(order)} size="judul" />
          </div>
          {order.change_amount !== null && (
            <div className="flex flex-col gap-1 rounded-tombol bg-baik-muda p-4 text-baik">
              <span className="text-judul font-tebal">Kembalian</span>
              <Amount
                value={order.change_amount}
                size={order.change_amount < 1_000_000 ? 'besar' : 'uang'}
                className="self-end"
              />
            </div>
          )}
        </>
      )}
      {warning && <Notice tone="awas">{warning}</Notice>}
      <Button kind="aksi" className="sticky bottom-0 mt-auto shrink-0" onClick={onClose}>
        Pesanan berikutnya
      </Button>
    </section>
  );
}
