import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { UnpaidOrdersList } from '@/components/UnpaidOrders';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { showToast } from '@/components/ui/Toast';
import { useTask } from '@/components/use-task';
import { useBillIntoCart } from '@/pages/kasir/use-bill-into-cart';
import { openOrdersQuery } from '@/services/order/lists/open-orders.queries';

/** The bills that earlier shifts have left, wherever each of them is listed otherwise; a tap opens one at the counter. */
export function InheritedOrdersSheet({ outletId, onClose }: { outletId: string; onClose: () => void }) {
  const orders = useQuery(openOrdersQuery(outletId));
  const { openBill, question } = useBillIntoCart();
  const { run, busy } = useTask((orderId: string) => openBill(orderId), {
    onFailed: (text) => showToast(text, { failed: true }),
  });
  return (
    <BottomSheet title="Dari shift sebelumnya" busy={busy} onClose={onClose}>
      <QueryView query={orders}>
        {(rows) => (
          <UnpaidOrdersList
            orders={rows.filter(({ warisan }) => warisan === 1)}
            max={Infinity}
            onOpen={({ id }) => run(id)}
          />
        )}
      </QueryView>
      {question}
    </BottomSheet>
  );
}
