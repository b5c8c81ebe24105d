import type { ListedOrder } from '@/services/order/lists/order-history';
import { useSteadyOrder } from '@/components/use-steady-order';
import { useGrowingList } from '@/components/use-growing-list';
import { HistoryRow } from './HistoryRow';

export function OrderList({
  orders,
  filter,
  openedId,
  isPhone,
  isHidden,
  onOpen,
}: {
  orders: readonly ListedOrder[];
  /** Another filter starts at the top; fresh data under the same one stays where it was scrolled to. */
  filter: object;
  openedId: string | null;
  isPhone: boolean;
  isHidden: (order: ListedOrder) => boolean;
  onOpen: (id: string) => void;
}) {
  const { shown, isGone, ignoreBlindTap } = useSteadyOrder(orders, ({ id }) => id, JSON.stringify(filter));
  const { visible, end } = useGrowingList(shown, filter);
  return (
    <ul className="relative overflow-hidden rounded-kartu bg-kertas" onClickCapture={ignoreBlindTap}>
      {visible.map((order) => (
        <HistoryRow
          key={order.id}
          order={order}
          isGone={isGone(order)}
          isPhone={isPhone}
          isMoneyHidden={isHidden(order)}
          selected={order.id === openedId}
          onOpen={onOpen}
        />
      ))}
      {end}
    </ul>
  );
}
