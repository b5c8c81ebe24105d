import { useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { showToast } from '@/components/ui/Toast';
import type { FloorTableStatus } from '@/lib/floor/table-status';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { todayWib } from '@/lib/time';
import { BillDialogs, openBillMove, type BillDialog } from '@/pages/kasir/open-bill/BillDialogs';
import { printOpenBill } from '@/pages/kasir/open-bill/use-open-bill';
import { floorPlanQuery, type FloorTable } from '@/services/floor/rooms';
import { useAppStore } from '@/stores/app.store';
import { TableSheet } from './TableSheet';
import type { useTableActions } from './use-table-actions';

/** What follows a tap on a table: its sheet and, from there, one of the dialogs. */
export function TableDialogs({
  table,
  bill,
  statusOf,
  actions,
  onShow,
  onClose,
}: {
  table: FloorTable | null;
  /** The one of its bills that is shown. */
  bill: OpenBillCard | null;
  statusOf: (table: FloorTable) => FloorTableStatus;
  actions: ReturnType<typeof useTableActions>;
  onShow: (bill: OpenBillCard) => void;
  onClose: () => void;
}) {
  const [opened, setOpened] = useState<BillDialog | null>(null);
  const tellEmptied = useTellEmptied();
  const open = (next: BillDialog) => {
    onClose();
    setOpened(next);
  };
  return (
    <>
      {table && (
        <TableSheet
          table={table}
          bill={bill}
          status={statusOf(table)}
          actions={actions}
          onShow={onShow}
          onClose={onClose}
          onMove={(card) => actions.run(async () => open(await openBillMove(card)))}
          onMerge={(card) => open({ view: 'gabung', card })}
          onPrint={(card) => actions.run(() => printOpenBill(card))}
          onCancelOrder={(card) => setOpened({ view: 'batal', card })}
        />
      )}
      {opened && (
        <BillDialogs
          opened={opened}
          onClose={() => setOpened(null)}
          onCancelled={(message) => {
            onClose();
            void tellEmptied(table?.id, message);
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
  return async (tableId: string | undefined, message: string) => {
    const outletId = useAppStore.getState().outlet?.id ?? '';
    const rooms = await queries.fetchQuery(floorPlanQuery(outletId, todayWib())).catch(() => []);
    const table = rooms.flatMap(({ meja }) => meja).find(({ id }) => id === tableId);
    showToast(table && !table.open_order ? `${message} Meja kembali kosong.` : message);
  };
}
