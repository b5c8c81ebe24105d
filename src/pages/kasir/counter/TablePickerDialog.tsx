import { useQuery } from '@tanstack/react-query';
import { Play } from 'lucide-react';
import { useState } from 'react';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { showToast } from '@/components/ui/Toast';
import { useIsOpen } from '@/components/use-is-open';
import { useTask } from '@/components/use-task';
import { choosableTablesQuery, type ChoosableTable } from '@/services/floor/tables.service';
import { RoomTables } from '@/pages/kasir/RoomTables';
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
  onSelect: (tableId: string) => void;
}) {
  const rooms = useQuery(choosableTablesQuery(outletId));
  const [taken, setTaken] = useState<ChoosableTable | null>(null);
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
        chosenId={chosenId}
        onChoose={(table) => (table.status === 'available' ? onSelect(table.id) : setTaken(table))}
      />
    </BottomSheet>
  );
}

function TakenTable({
  table,
  onBack,
  onSelect,
  onResumed,
}: {
  table: ChoosableTable;
  onBack: () => void;
  onSelect: () => void;
  onResumed: () => void;
}) {
  const isOpen = useIsOpen();
  const isBill = useCartStore((cart) => cart.isResumed);
  // Otherwise another table's bill would move here.
  const newSale = useNewSale(onSelect);
  const { run: resume, busy: isLoading } = useTask(
    async (orderId: string) => {
      const [{ resumeOrderToCart }, { holdOrder }] = await Promise.all([
        import('@/services/order/bill/resume-order'),
        import('@/services/bills/take-over'),
      ]);
      await holdOrder(orderId);
      const bill = await resumeOrderToCart(orderId);
      // The cashier has chosen otherwise meanwhile: the cart is no longer this bill's.
      if (!isOpen()) return;
      const { currentOrderId, clearCart, hydrateFromOrder } = useCartStore.getState();
      // The gifts that another guest didn't want must not leave this bill.
      if (currentOrderId !== orderId) clearCart();
      hydrateFromOrder(bill);
      onResumed();
    },
    { onFailed: (text) => showToast(text, { failed: true }) },
  );
  const orderId = table.current_order_id;
  if (newSale.question) return newSale.question;
  return (
    <ModalDialog
      title={`Meja ${table.table_number} sedang dipakai`}
      message="Meja ini punya order aktif. Resume order yang ada atau buat baru?"
    >
      {orderId && (
        <Button
          kind="aksi"
          icon={<Play className="size-4.5 fill-current" aria-hidden />}
          busy={isLoading && 'Memuat...'}
          onClick={() => resume(orderId)}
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
