import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { KitchenPrintAlerts } from '@/components/KitchenPrintAlerts';
import { QueryView } from '@/components/QueryView';
import { Notice } from '@/components/ui/Notice';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { wayOn } from '@/components/ui/WayOn';
import { useScreenFacts } from '@/components/use-screen-facts';
import { useViewport } from '@/components/use-viewport';
import { titleOf } from '@/lib/shell/screens';
import { PlanButton } from '@/pages/kasir/PlanButton';
import { openBillsQuery } from '@/services/bills/open-bills.queries';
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
              filter={history.filter}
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
  const facts = useScreenFacts();
  const { data: bills = [] } = useQuery({
    ...openBillsQuery(outletId, { semuaNota: true }),
    enabled: outletId !== '',
  });
  const nothing = 'Belum ada order untuk filter ini.';
  if (isSearched || !facts || bills.length === 0) return <EmptyState message={nothing} />;
  const atTables = bills.filter(({ diDenah }) => diDenah).length;
  const others = bills.length - atTables;
  const listed = others > 0 && `${others} bill yang belum dibayar ada di Open Bill.`;
  const seated = atTables > 0 && `${atTables} bill yang belum dibayar ada di ${titleOf('floorPlan', facts)}.`;
  return (
    <EmptyState
      title={nothing}
      message={[listed, seated].filter(Boolean).join('\n')}
      action={
        <div className="flex flex-wrap justify-center gap-2 empty:hidden">
          {listed && wayOn(listed)}
          {seated && <PlanButton />}
        </div>
      }
    />
  );
}
