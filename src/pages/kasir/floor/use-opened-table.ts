import { useState } from 'react';
import { useOnArrival } from '@/components/use-on-arrival';
import type { OpenBillCard } from '@/lib/order/open-bill';
import type { FloorTable } from '@/services/floor/rooms';

/** Whoever is sent here for a bill knows no table. */
interface Opened {
  tableId?: string;
  orderId?: string;
}

/** The table whose sheet is open, and the one of its bills that it shows. */
export function useOpenedTable(tables: readonly FloorTable[]) {
  const [opened, setOpened] = useState<Opened>({});
  useOnArrival('orderId', (orderId) => setOpened({ orderId }));
  const { tableId, orderId = '' } = opened;
  const isWanted = ({ orderIds }: OpenBillCard) => orderIds.includes(orderId);
  const table = tables.find(({ id, tagihan }) => (tableId ? id === tableId : tagihan.some(isWanted))) ?? null;
  return {
    table,
    bill: table?.tagihan.find(isWanted) ?? table?.tagihan[0] ?? null,
    open: setOpened,
    show: (bill: OpenBillCard) => setOpened({ tableId: table!.id, orderId: bill.orderIds[0]! }),
    close: () => setOpened({}),
  };
}
