import { useQuery } from '@tanstack/react-query';
import { Play } from 'lucide-react';
import { useEffect, useState } from 'react';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { noteNextScreen } from '@/components/ui/stray-clicks';
import { showToast } from '@/components/ui/Toast';
import { useBusinessDate } from '@/components/use-business-date';
import { useTask } from '@/components/use-task';
import { bookedTableText, payingGuestsQuestion, type MealTimes } from '@/lib/floor/table-status';
import { pathOf } from '@/lib/shell/screens';
import { useFloorStatus } from '@/pages/kasir/floor/use-floor-status';
import { useTableActions } from '@/pages/kasir/floor/use-table-actions';
import { floorPlanQuery, type FloorTable } from '@/services/floor/rooms';
import { RoomTables } from '@/pages/kasir/RoomTables';
import { TableBills } from '@/pages/kasir/TableBills';
import { useBillIntoCart } from '@/pages/kasir/use-bill-into-cart';
import { useCartStore } from '@/stores/cart.store';
import { useNewSale } from './use-new-sale';

export function TablePickerDialog({
  outletId,
  chosenId,
  onCancel,
  onSelect,
}: {
  outletId: string;
  chosenId: string | null;
  onCancel: () => void;
  /** For others than the given guests, who sit there without a bill. */
  onSelect: (tableId: string, seatedId?: string) => void;
}) {
  const isBill = useCartStore((cart) => cart.isResumed);
  const rooms = useQuery(floorPlanQuery(outletId, useBusinessDate()));
  const { now, mealTimes, statusOf } = useFloorStatus();
  const [paying, setPaying] = useState<FloorTable | null>(null);
  const [taken, setTaken] = useState<FloorTable | null>(null);
  const choose = (table: FloorTable) => {
    setPaying(null);
    if (table.status === 'available' && !table.reservasi_berikut) onSelect(table.id);
    else setTaken(table);
  };
  const question = paying && payingGuestsQuestion(paying, isBill);
  if (question) {
    return <ConfirmDialog {...question} onCancel={() => setPaying(null)} onConfirm={() => choose(paying)} />;
  }
  if (taken && !taken.current_order_id && (taken.reservasi_duduk ?? taken.reservasi_berikut)) {
    return (
      <BookedTable
        table={taken}
        text={bookedTableText(taken, mealTimes, now)}
        mealTimes={mealTimes}
        onBack={() => setTaken(null)}
        onSelect={() => onSelect(taken.id, taken.reservasi_duduk?.id)}
        onSeated={onCancel}
      />
    );
  }
  if (taken) {
    // In place of the sheet, which would cover the question.
    return (
      <TakenTable
        table={taken}
        onBack={() => setTaken(null)}
        onSelect={() => onSelect(taken.id)}
        onResumed={onCancel}
      />
    );
  }
  return (
    <BottomSheet title="Pilih Meja" subtitle="Mode Dine In" onClose={onCancel}>
      <RoomTables
        rooms={rooms}
        statusOf={statusOf}
        chosenId={chosenId}
        onChoose={(table) => {
          // The menu, or what is asked of the table, comes up where it was tapped.
          noteNextScreen();
          if (payingGuestsQuestion(table)) setPaying(table);
          else choose(table);
        }}
      />
    </BottomSheet>
  );
}

/** Who has booked the table and isn't served yet: they may have come, or others sit there until then. */
function BookedTable({
  table,
  text,
  mealTimes,
  onBack,
  onSelect,
  onSeated,
}: {
  table: FloorTable;
  text: string | null;
  mealTimes: MealTimes;
  onBack: () => void;
  onSelect: () => void;
  onSeated: () => void;
}) {
  const [isLeaving, setLeaving] = useState(false);
  const actions = useTableActions(mealTimes, () => setLeaving(true));
  const isDone = isLeaving && !actions.isBusy;
  // Its questions stand here until the last is answered.
  useEffect(() => {
    if (isDone) onSeated();
  }, [isDone, onSeated]);
  const isBill = useCartStore((cart) => cart.isResumed);
  const { reservasi_duduk: seated, reservasi_berikut: next } = table;
  if (isLeaving) return actions.question;
  return (
    <>
      <ModalDialog
        stacked
        title={`Meja ${table.table_number} ${seated ? 'terisi' : 'dipesan'}`}
        message={seated ? `${seated.customer_name} sudah duduk di sini, belum memesan.` : text}
        busy={actions.isBusy}
        onClose={onBack}
        footer={
          <>
            <Button
              kind="aksi"
              busy={actions.isBusy && 'Memproses…'}
              onClick={() =>
                seated ? actions.orderForReservation(table, seated) : actions.seatReservation(table, next!)
              }
            >
              {seated ? `Buat Pesanan ${seated.customer_name}` : 'Seat · Tamu sudah datang'}
            </Button>
            <Button disabled={actions.isBusy} onClick={onSelect}>
              {isBill ? 'Pindahkan bill ini ke sini' : 'Pesanan tamu lain di meja ini'}
            </Button>
          </>
        }
      />
      {actions.question}
    </>
  );
}

function TakenTable({
  table,
  onBack,
  onSelect,
  onResumed,
}: {
  table: FloorTable;
  onBack: () => void;
  onSelect: () => void;
  onResumed: () => void;
}) {
  const isBill = useCartStore((cart) => cart.isResumed);
  const { openBill, question } = useBillIntoCart();
  // Otherwise another table's bill would move here.
  const newSale = useNewSale(onSelect);
  const { run: resume, busy: isLoading } = useTask(
    (orderId: string) => openBill(orderId, { to: pathOf('cashier'), onReady: onResumed }),
    { onFailed: (text) => showToast(text, { failed: true }) },
  );
  const { tagihan: bills, table_number: number } = table;
  const [chosen, setChosen] = useState(bills[0]);
  if (question ?? newSale.question) return question ?? newSale.question;
  return (
    <ModalDialog
      title={`Meja ${number} ${chosen ? 'sedang dipakai' : 'dipesan'}`}
      message={
        chosen
          ? 'Meja ini punya order aktif. Resume order yang ada atau buat baru?'
          : 'Meja ini disisihkan untuk tamu reservasi.'
      }
    >
      {chosen && bills.length > 1 && (
        <TableBills bills={bills} shown={chosen} disabled={isLoading} onShow={setChosen} />
      )}
      {chosen && (
        <Button
          kind="aksi"
          icon={<Play className="size-4.5 fill-current" aria-hidden />}
          busy={isLoading && 'Memuat...'}
          onClick={() => resume(chosen.orderIds[0]!)}
        >
          Resume Order
        </Button>
      )}
      <Button onClick={isBill ? newSale.begin : onSelect}>Buat Order Baru di Meja Ini</Button>
      <Button kind="polos" onClick={onBack}>
        Batal
      </Button>
    </ModalDialog>
  );
}
