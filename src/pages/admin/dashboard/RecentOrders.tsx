import { useQuery } from '@tanstack/react-query';
import { useNavigate } from 'react-router';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { paymentMethodLabel } from '@/lib/money/payment-methods';
import { pathOf } from '@/lib/shell/screens';
import { formatClockOrDay } from '@/lib/time';
import { loadRecentPaidOrders, type RecentOrder } from '@/reports/dashboard';
import { useMenuModel } from '@/stores/menu-model';

/** The newest of any day: early in the morning they are yesterday's, and say so. */
export function RecentOrders({ outletId, today }: { outletId: string; today: string }) {
  const navigate = useNavigate();
  const { menu } = useMenuModel();
  const orders = useQuery({
    queryKey: ['transaksi-terakhir', outletId],
    queryFn: () => loadRecentPaidOrders(outletId),
    enabled: outletId !== '',
  });
  return (
    <QueryView query={orders} rows={1}>
      {(found) => (
        <Panel
          title="5 Transaksi Terakhir"
          flush
          aside={
            menu?.laporan && (
              <Button
                kind="polos"
                size="sedang"
                className="-my-3 -mr-4"
                onClick={() => void navigate(pathOf('reports'))}
              >
                Lihat semua
              </Button>
            )
          }
        >
          {found.length === 0 ? (
            <p className="px-4 pb-4 text-tinta-2">Belum ada transaksi hari ini</p>
          ) : (
            found.map((order) => (
              <ListRow
                key={order.id}
                title={<OrderNumber order={order} />}
                detail={`${timeOf(order, today)} · ${paymentMethodLabel(order.payment_method)}`}
                amount={<Amount value={order.total} />}
              />
            ))
          )}
        </Panel>
      )}
    </QueryView>
  );
}

/** What tells it from the others of its day stands out. */
function OrderNumber({ order }: { order: RecentOrder }) {
  const number = order.local_order_number || order.id.slice(0, 8);
  const own = number.lastIndexOf('-') + 1;
  return (
    <>
      <span className="font-biasa">#{number.slice(0, own)}</span>
      <b className="font-tebal">{number.slice(own)}</b>
    </>
  );
}

function timeOf({ created_at: created }: RecentOrder, today: string): string {
  return created ? formatClockOrDay(created, today) : '—';
}
