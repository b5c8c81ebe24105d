import { ArrowLeftRight, Combine, Printer, ReceiptText, Split } from 'lucide-react';
import type { ReactNode } from 'react';
import { Amount } from '@/components/ui/Amount';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { isPastArrivalGrace } from '@/lib/floor/reservation-times';
import { TABLE_STATE_STYLES, tableStateWord, type FloorTableStatus } from '@/lib/floor/table-status';
import { formatClockText } from '@/lib/floor/clock';
import { formatRupiah } from '@/lib/money/money';
import { billNumberLabel } from '@/lib/order/open-bill';
import { dueOfBill, sumOfBills, unmadeText } from '@/lib/order/unpaid-orders';
import { PESAN_TANPA_HAK_BATAL } from '@/lib/people/hak-akses';
import { useMayManageReservations } from '@/pages/kasir/reservations/use-may-manage-reservations';
import type { FloorTable } from '@/services/floor/rooms';
import { useHasCancelRight, useHasPermission } from '@/stores/hak-akses';
import { ReservationCountdownLabel } from './ReservationCountdownLabel';
import { TableSign } from './TableSign';
import type { useTableActions } from './use-table-actions';

type Actions = ReturnType<typeof useTableActions>;

interface TableSheetProps {
  table: FloorTable;
  status: FloorTableStatus;
  actions: Actions;
  onMove: () => void;
  onMerge: () => void;
  onPrint: () => void;
  onCancelOrder: () => void;
  onClose: () => void;
}

/** What is going on at a table, and all that can be done about it. */
export function TableSheet(props: TableSheetProps) {
  const { table, status, actions, onClose } = props;
  const { body, footer } = useContents(props);
  return (
    <BottomSheet
      title={`Meja ${table.table_number}`}
      subtitle={
        <>
          {table.room_name} · {table.capacity} kursi ·{' '}
          <b style={{ color: TABLE_STATE_STYLES[status.kode].garis }}>{tableStateWord(status.kode)}</b>
        </>
      }
      onClose={onClose}
      footer={footer}
      busy={actions.isBusy}
    >
      {body}
    </BottomSheet>
  );
}

function useContents(props: TableSheetProps): { body: ReactNode; footer?: ReactNode } {
  const { table, actions, status } = props;
  const maySeeNoShow = useMayMarkNoShow(table.reservasi_berikut);
  const sign = (
    <TableSign
      number={table.table_number}
      seats={table.capacity ?? 0}
      isRound={table.bentuk === 'bulat'}
      kode={status.kode}
    />
  );
  if (table.open_order) {
    return {
      body: <OpenOrder {...props} order={table.open_order} sign={sign} />,
      footer: <OrderSteps {...props} />,
    };
  }
  const { reservasi_duduk: seated, reservasi_berikut: next } = table;
  const guests = seated ?? next;
  if (!guests) return { body: sign };
  const steps = seated ? (
    <Button
      kind="aksi"
      className="w-full"
      disabled={actions.isBusy}
      onClick={() => actions.orderForReservation(table, seated)}
    >
      Buat Pesanan {seated.customer_name}
    </Button>
  ) : (
    <div className="flex gap-3">
      {maySeeNoShow && (
        <Button disabled={actions.isBusy} onClick={() => actions.markNoShow(guests)}>
          No Show
        </Button>
      )}
      <Button
        kind="aksi"
        className="min-w-0 flex-1"
        busy={actions.isBusy && 'Memproses…'}
        onClick={() => actions.seatReservation(table, guests)}
      >
        Seat · Tamu sudah datang
      </Button>
    </div>
  );
  return {
    footer: steps,
    body: (
      <div className="flex flex-col gap-3">
        <div className="flex items-center gap-4 py-2">
          {sign}
          <div className="min-w-0">
            <p className="flex flex-wrap items-baseline gap-x-3">
              <b className="text-uang font-tebal">{formatClockText(guests.arrival_time)}</b>
              <ReservationCountdownLabel reservation={guests} />
            </p>
            <p className="text-judul font-tebal">{guests.customer_name}</p>
            <p className="text-tinta-2">
              {[
                guests.party_size && `${guests.party_size} orang`,
                guests.deposit_amount && `DP ${formatRupiah(guests.deposit_amount)}`,
              ]
                .filter(Boolean)
                .join(' · ')}
            </p>
          </div>
        </div>
        {guests.notes && <p className="rounded-tombol bg-baki px-4 py-3">{guests.notes}</p>}
        {!seated && table.status === 'available' && (
          <Button disabled={actions.isBusy} onClick={() => actions.startOrder(table)}>
            Pesanan tamu lain di meja ini
          </Button>
        )}
      </div>
    ),
  };
}

function OpenOrder({
  table,
  order,
  sign,
  actions,
  onMove,
  onMerge,
  onPrint,
  onCancelOrder,
}: TableSheetProps & { order: NonNullable<FloorTable['open_order']>; sign: ReactNode }) {
  const mayCancel = useHasCancelRight();
  const maySettle = useHasPermission('can_settle_payment');
  const { isBusy } = actions;
  const bills = table.tagihan;
  const bill = bills[0]!;
  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-center justify-between gap-4 py-2">
        {sign}
        <div className="min-w-0 text-right">
          <p className="text-label text-tinta-2">
            {order.status === 'ready' ? 'Siap diantar' : 'Belum dibayar'}
          </p>
          <Amount value={bill.total} size="uang" />
          <p className="text-label text-balance text-tinta-2 empty:hidden">{unmadeText(dueOfBill(bill))}</p>
          <p className="text-label text-tinta-2">Nota {billNumberLabel(bill)}</p>
        </div>
      </div>
      {bills.length > 1 && (
        <p className="rounded-tombol bg-baki px-4 py-3 text-label">
          Meja ini punya {bills.length} bill belum dibayar, total{' '}
          {formatRupiah(sumOfBills(bills.map(dueOfBill)).total)}. Bill lainnya ada di Open Bill.
        </p>
      )}
      <div className="grid grid-cols-2 gap-2">
        {maySettle && (
          <>
            <Button
              disabled={isBusy}
              icon={<Split aria-hidden />}
              onClick={() => actions.continueOrder(table, 'split')}
            >
              Bagi rata
            </Button>
            <Button
              disabled={isBusy}
              icon={<ReceiptText aria-hidden />}
              onClick={() => actions.continueOrder(table, 'sebagian')}
            >
              Bayar per menu
            </Button>
          </>
        )}
        <Button disabled={isBusy} icon={<ArrowLeftRight aria-hidden />} onClick={onMove}>
          Pindah meja
        </Button>
        <Button disabled={isBusy} icon={<Combine aria-hidden />} onClick={onMerge}>
          Gabung ke bill lain
        </Button>
        <Button className="col-span-2" disabled={isBusy} icon={<Printer aria-hidden />} onClick={onPrint}>
          Cetak Tagihan
        </Button>
      </div>
      <Button
        kind="polos"
        className="self-center text-bahaya"
        disabled={isBusy || !mayCancel}
        onClick={onCancelOrder}
      >
        Batalkan Pesanan
      </Button>
      {!mayCancel && <p className="text-center text-label text-tinta-2">{PESAN_TANPA_HAK_BATAL}</p>}
    </div>
  );
}

function OrderSteps({ table, actions }: TableSheetProps) {
  const maySettle = useHasPermission('can_settle_payment');
  return (
    <div className="flex gap-3">
      <Button
        kind={maySettle ? 'garis' : 'aksi'}
        className={maySettle ? 'px-3!' : 'min-w-0 flex-1'}
        disabled={actions.isBusy}
        onClick={() => actions.continueOrder(table)}
      >
        Lanjutkan Pesanan
      </Button>
      {maySettle && (
        <Button
          kind="aksi"
          className="min-w-0 flex-1"
          disabled={actions.isBusy}
          onClick={() => actions.continueOrder(table, 'bayar')}
        >
          Bayar
        </Button>
      )}
    </div>
  );
}

/** Before the guests are late, only whoever manages reservations may say that they won't come. */
function useMayMarkNoShow(reservation: FloorTable['reservasi_berikut']): boolean {
  const mayManage = useMayManageReservations();
  return mayManage || (reservation !== null && isPastArrivalGrace(reservation));
}
