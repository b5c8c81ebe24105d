import { useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { CancelOrderDialog } from '@/components/CancelOrderDialog';
import { showToast } from '@/components/ui/Toast';
import type { FloorTableStatus } from '@/lib/floor/table-status';
import { wholeBill, type OpenBillCard } from '@/lib/order/open-bill';
import { todayWib } from '@/lib/time';
import { MergeBillDialog } from '@/pages/kasir/open-bill/MergeBillDialog';
import { MoveBillTableDialog } from '@/pages/kasir/open-bill/MoveBillTableDialog';
import { holdWholeBill } from '@/pages/kasir/hold-whole-bill';
import { printOpenBill } from '@/pages/kasir/open-bill/use-open-bill';
import { floorPlanQuery, type FloorTable } from '@/services/floor/rooms';
import { useAppStore } from '@/stores/app.store';
import { TableSheet } from './TableSheet';
import type { useTableActions } from './use-table-actions';

type Opened =
  | { view: 'gabung'; card: OpenBillCard }
  | { view: 'pindah'; card: OpenBillCard; orderId: string }
  | { view: 'batal'; table: FloorTable };

/** What follows a tap on a table: its sheet and, from there, one of the dialogs. */
export function TableDialogs({
  table,
  statusOf,
  actions,
  onClose,
}: {
  table: FloorTable | null;
  statusOf: (table: FloorTable) => FloorTableStatus;
  actions: ReturnType<typeof useTableActions>;
  onClose: () => void;
}) {
  const [opened, setOpened] = useState<Opened | null>(null);
  const close = () => setOpened(null);
  const tellEmptied = useTellEmptied();
  const openWith = (opens: (card: OpenBillCard) => Promise<Opened> | Opened) =>
    actions.run(async () => {
      const next = await opens(await actions.billOf(table!));
      onClose();
      setOpened(next);
    });
  return (
    <>
      {table && (
        <TableSheet
          table={table}
          status={statusOf(table)}
          actions={actions}
          onClose={onClose}
          onMove={() =>
            openWith(async (card) => ({
              view: 'pindah',
              card,
              orderId: await holdWholeBill(table.open_order!.id),
            }))
          }
          onMerge={() => openWith((card) => ({ view: 'gabung', card }))}
          onPrint={() =>
            actions.run(async () =>
              printOpenBill(await actions.billOf(table), await holdWholeBill(table.open_order!.id)),
            )
          }
          onCancelOrder={() => setOpened({ view: 'batal', table })}
        />
      )}
      {opened?.view === 'gabung' && <MergeBillDialog source={opened.card} onClose={close} />}
      {opened?.view === 'pindah' && (
        <MoveBillTableDialog card={opened.card} orderId={opened.orderId} onClose={close} />
      )}
      {opened?.view === 'batal' && (
        <CancelOrderDialog
          {...wholeBill(opened.table.tagihan[0]!)}
          onClose={close}
          onDone={(message) => {
            close();
            onClose();
            void tellEmptied(opened.table.id, message);
          }}
        />
      )}
      {actions.question}
    </>
  );
}

/** A second bill may still keep the guests at their table. */
function useTellEmptied() {
  const queries = useQueryClient();
  return async (tableId: string, message: string) => {
    const outletId = useAppStore.getState().outlet?.id ?? '';
    const rooms = await queries.fetchQuery(floorPlanQuery(outletId, todayWib())).catch(() => []);
    const table = rooms.flatMap(({ meja }) => meja).find(({ id }) => id === tableId);
    showToast(table && !table.open_order ? `${message} Meja kembali kosong.` : message);
  };
}
