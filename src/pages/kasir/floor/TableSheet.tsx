import { ArrowLeftRight, Combine, Printer, ReceiptText, Split } from 'lucide-react';
import type { ReactNode } from 'react';
import { TableBills } from '@/pages/kasir/TableBills';
import { Amount } from '@/components/ui/Amount';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { isPastArrivalGrace } from '@/lib/floor/reservation-times';
import { TABLE_STATE_STYLES, tableStateWord, type FloorTableStatus } from '@/lib/floor/table-status';
import { formatClockText } from '@/lib/floor/clock';
import { formatRupiah } from '@/lib/money/money';
import { billNumberLabel, canCancelBill, type OpenBillCard } from '@/lib/order/open-bill';
import { dueOfBill, unmadeText } from '@/lib/order/unpaid-orders';
import { PESAN_TANPA_HAK_BATAL } from '@/lib/people/hak-akses';
import { WithAmount } from '@/pages/kasir/counter/PayButton';
import { useMayManageReservations } from '@/pages/kasir/reservations/use-may-manage-reservations';
import type { FloorTable } from '@/services/floor/rooms';
import { useHasCancelRight, useHasPermission } from '@/stores/hak-akses';
import { ReservationCountdownLabel } from './ReservationCountdownLabel';
import { TableSign } from './TableSign';
import type { useTableActions } from './use-table-actions';

type Actions = ReturnType<typeof useTableActions>;

interface TableSheetProps {
  table: FloorTable;
  /** Of those that its guests have to pay; null where nobody has ordered. */
  bill: OpenBillCard | null;
  status: FloorTableStatus;
  actions: Actions;
  onShow: (bill: OpenBillCard) => void;
  onMove: (bill: OpenBillCard) => void;
  onMerge: (bill: OpenBillCard) => void;
  onPrint: (bill: OpenBillCard) => void;
  onCancelOrder: (bill: OpenBillCard) => void;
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
  const { table, bill, actions, status } = props;
  const maySeeNoShow = useMayMarkNoShow(table.reservasi_berikut);
  const sign = (
    <TableSign
      number={table.table_number}
      seats={table.capacity}
      isRound={table.bentuk === 'bulat'}
      kode={status.kode}
    />
  );
  if (bill) {
    return {
      body: <OpenOrder {...props} bill={bill} sign={sign} />,
      footer: (
        <OrderSteps
          bill={bill}
          namesAmount={table.tagihan.length > 1 && unmadeText(dueOfBill(bill)) === null}
          actions={actions}
        />
      ),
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
        {(seated || table.status === 'available') && (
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
  bill,
  sign,
  actions,
  onShow,
  onMove,
  onMerge,
  onPrint,
  onCancelOrder,
}: TableSheetProps & { bill: OpenBillCard; sign: ReactNode }) {
  const mayCancel = useHasCancelRight();
  const maySettle = useHasPermission('can_settle_payment');
  const { isBusy, opensFor } = actions;
  const { open_order: order, tagihan: bills } = table;
  const isReady = order?.status === 'ready' && bill.orderIds.includes(order.id);
  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-center justify-between gap-4 py-2">
        {sign}
        <div className="min-w-0 text-right">
          <p className="text-label text-tinta-2">{isReady ? 'Siap diantar' : 'Belum dibayar'}</p>
          <Amount value={bill.total} size="uang" />
          <p className="text-label text-balance text-tinta-2 empty:hidden">{unmadeText(dueOfBill(bill))}</p>
          <p className="text-label text-tinta-2">Nota {billNumberLabel(bill)}</p>
        </div>
      </div>
      {bills.length > 1 && <TableBills bills={bills} shown={bill} disabled={isBusy} onShow={onShow} />}
      <div className="grid grid-cols-2 gap-2">
        {maySettle && (
          <>
            <Button
              size="sedang"
              disabled={isBusy}
              busy={opensFor === 'split' && 'Bagi rata'}
              icon={<Split aria-hidden />}
              onClick={() => actions.continueOrder(bill, 'split')}
            >
              Bagi rata
            </Button>
            <Button
              size="sedang"
              disabled={isBusy}
              busy={opensFor === 'sebagian' && 'Bayar per menu'}
              icon={<ReceiptText aria-hidden />}
              onClick={() => actions.continueOrder(bill, 'sebagian')}
            >
              Bayar per menu
            </Button>
          </>
        )}
        <Button
          size="sedang"
          disabled={isBusy}
          icon={<ArrowLeftRight aria-hidden />}
          onClick={() => onMove(bill)}
        >
          Pindah meja
        </Button>
        <Button size="sedang" disabled={isBusy} icon={<Combine aria-hidden />} onClick={() => onMerge(bill)}>
          Gabung ke bill lain
        </Button>
        <Button
          size="sedang"
          className="col-span-2"
          disabled={isBusy}
          icon={<Printer aria-hidden />}
          onClick={() => onPrint(bill)}
        >
          Cetak Tagihan
        </Button>
      </div>
      {canCancelBill(bill) && (
        <Button
          kind="polos"
          className="self-center text-bahaya"
          disabled={isBusy || !mayCancel}
          onClick={() => onCancelOrder(bill)}
        >
          Batalkan Pesanan
        </Button>
      )}
      {canCancelBill(bill) && !mayCancel && (
        <p className="text-center text-label text-tinta-2">{PESAN_TANPA_HAK_BATAL}</p>
      )}
    </div>
  );
}

function OrderSteps({
  bill,
  namesAmount,
  actions,
}: {
  bill: OpenBillCard;
  /** Whose bill is paid then, though the choice may be out of sight. More than it says may be asked for what isn't made. */
  namesAmount: boolean;
  actions: Actions;
}) {
  const { isBusy, opensFor } = actions;
  const maySettle = useHasPermission('can_settle_payment');
  return (
    <div className="flex gap-3">
      <Button
        kind={maySettle ? 'garis' : 'aksi'}
        className={maySettle ? 'px-3!' : 'min-w-0 flex-1'}
        disabled={isBusy}
        busy={opensFor === 'tambah' && 'Membuka…'}
        onClick={() => actions.continueOrder(bill)}
      >
        Lanjutkan Pesanan
      </Button>
      {maySettle && (
        <Button
          kind="aksi"
          className="min-w-0 flex-1"
          disabled={isBusy}
          busy={opensFor === 'bayar' && 'Membuka…'}
          onClick={() => actions.continueOrder(bill, 'bayar')}
        >
          {namesAmount ? <WithAmount label="Bayar" amount={bill.total} /> : 'Bayar'}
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
