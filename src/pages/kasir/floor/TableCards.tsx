import { Amount } from '@/components/ui/Amount';
import { OneLine } from '@/components/ui/OneLine';
import { EmptyState } from '@/components/ui/StateMessage';
import {
  TABLE_STATE_STYLES,
  tableStateTexts,
  tableStateWord,
  type FloorTableStatus,
} from '@/lib/floor/table-status';
import { shortOrderNumber } from '@/lib/order/order-number';
import { dueOfBill, sumOfBills, unmadeText } from '@/lib/order/unpaid-orders';
import type { FloorTable } from '@/services/floor/rooms';
import { ReservationCountdownLabel } from './ReservationCountdownLabel';

/** The room as a card for each table, for rooms that nobody has drawn and for whoever prefers lists. */
export function TableCards({
  tables,
  statusOf,
  onTap,
}: {
  tables: readonly FloorTable[];
  statusOf: (table: FloorTable) => FloorTableStatus;
  onTap: (tableId: string) => void;
}) {
  if (tables.length === 0) {
    return <EmptyState message="Belum ada meja di ruangan ini. Tambahkan di Kelola Meja." />;
  }
  return (
    <div className="grid grid-cols-3 gap-2 tegak:grid-cols-4 tegak:gap-3 lebar:grid-cols-5">
      {tables.map((table) => {
        const status = statusOf(table);
        const { garis, isi, putus } = TABLE_STATE_STYLES[status.kode];
        return (
          <button
            key={table.id}
            type="button"
            onClick={() => onTap(table.id)}
            className={`flex min-h-28 min-w-0 flex-col items-stretch rounded-kartu border-2 px-2.5 py-1.5 text-left text-kecil shadow-kartu active:translate-y-0.5 active:shadow-none ${putus ? 'border-dashed' : ''}`}
            style={{ borderColor: garis, background: isi }}
          >
            <span className="flex flex-wrap items-baseline justify-between gap-x-2" style={{ color: garis }}>
              <b className="text-layar font-tebal">{table.table_number}</b>
              <span className="font-tebal">{tableStateWord(status.kode)}</span>
            </span>
            <span className="text-tinta-2">{table.capacity} kursi</span>
            <CardDetails table={table} status={status} />
          </button>
        );
      })}
    </div>
  );
}

function CardDetails({ table, status }: { table: FloorTable; status: FloorTableStatus }) {
  const { open_order: order, tagihan: bills, reservasi_berikut, reservasi_duduk } = table;
  const due = sumOfBills(bills.map(dueOfBill));
  const guests = reservasi_duduk ?? reservasi_berikut;
  return (
    <span className="mt-auto flex min-w-0 flex-col pt-1">
      {order && (
        <>
          <span>
            {bills.length > 1
              ? `${bills.length} bill belum dibayar`
              : `Nota ${shortOrderNumber(order.local_order_number)}`}
          </span>
          <OneLine className="self-start">
            <Amount value={due.total} size="baris" />
          </OneLine>
          <span className="text-tinta-2 empty:hidden">{unmadeText(due)}</span>
        </>
      )}
      {status.kode === 'menunggu_dp' && (
        <span className="font-tegas empty:hidden">{tableStateTexts(status)[1]}</span>
      )}
      {guests && (
        <>
          <span className="truncate font-tegas">{guests.customer_name}</span>
          <ReservationCountdownLabel reservation={guests} />
        </>
      )}
    </span>
  );
}
