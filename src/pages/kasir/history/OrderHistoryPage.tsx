import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { KitchenPrintAlerts } from '@/components/KitchenPrintAlerts';
import { QueryView } from '@/components/QueryView';
import { Notice } from '@/components/ui/Notice';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { useViewport } from '@/components/use-viewport';
import { openOrdersQuery } from '@/services/order/lists/open-orders.queries';
import { useAppStore } from '@/stores/app.store';
import { OrderDetailDialog } from './OrderDetailDialog';
import { HistoryFilters, PeriodChoice, periodText } from './HistoryFilters';
import { OrderList } from './OrderList';
import { useOrderHistory } from './use-order-history';

/** Every order that is no open bill any more; all that may be done with one starts here. */
export function OrderHistoryPage() {
  const history = useOrderHistory();
  const { read, choices, change, isHidden } = history;
  const orders = read.data;
  const [openedId, setOpenedId] = useState<string | null>(null);
  const { isPhone } = useViewport();
  const opened = orders?.find(({ id }) => id === openedId);
  const close = () => setOpenedId(null);
  return (
    <>
      <Screen
        subtitle={isPhone && periodText(choices)}
        news={<KitchenPrintAlerts brief />}
        wide
        beside={
          orders?.length !== 0 && !opened ? (
            <EmptyState drawing="riwayat" message="Ketuk satu order untuk melihat rinciannya." />
          ) : null
        }
        aside={<>{!isPhone && <PeriodChoice choices={choices} onChange={change} />}</>}
      >
        <HistoryFilters choices={choices} onChange={change} />
        {history.isConfined && (
          <Notice>
            Menampilkan transaksi dari shift Anda sendiri dan pesanan yang belum dibayar. Owner dan manajer
            melihat semua transaksi.
          </Notice>
        )}
        {orders?.some(isHidden) && (
          <Notice>
            Uang nota di laci yang masih terbuka hanya tampil untuk owner dan manajer sampai laci itu ditutup,
            supaya laci dihitung tanpa patokan.
          </Notice>
        )}
        <QueryView query={read} empty={<NoOrders isSearched={choices.search.trim() !== ''} />}>
          {(rows) => (
            <OrderList
              orders={rows}
              filter={choices}
              openedId={openedId}
              isPhone={isPhone}
              isHidden={isHidden}
              onOpen={setOpenedId}
            />
          )}
        </QueryView>
      </Screen>
      {opened && (
        <OrderDetailDialog
          key={opened.id}
          order={opened}
          uangTertutup={isHidden(opened)}
          onClose={close}
          onChanged={close}
        />
      )}
    </>
  );
}

/** Whoever looks for today's first guests finds them where they are still to pay. */
function NoOrders({ isSearched }: { isSearched: boolean }) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { data: open = [] } = useQuery({ ...openOrdersQuery(outletId), enabled: outletId !== '' });
  const nothing = 'Belum ada order untuk filter ini.';
  if (isSearched || open.length === 0) return <EmptyState message={nothing} />;
  return (
    <EmptyState title={nothing} message={`${open.length} pesanan yang belum dibayar ada di Open Bill.`} />
  );
}
