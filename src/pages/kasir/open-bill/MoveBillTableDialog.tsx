import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { FormSheet } from '@/components/ui/FormSheet';
import { Notice } from '@/components/ui/Notice';
import { showToast } from '@/components/ui/Toast';
import { useBusinessDate } from '@/components/use-business-date';
import { useQuestion } from '@/components/use-question';
import { useSave } from '@/components/use-save';
import { bookedTableText, payingGuestsText } from '@/lib/floor/table-status';
import { billDisplayName } from '@/lib/order/bill-search';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { floorPlanQuery, type FloorTable } from '@/services/floor/rooms';
import { moveOpenOrder, tableOfOrderQuery } from '@/services/floor/tables.service';
import { useFloorStatus } from '@/pages/kasir/floor/use-floor-status';
import { RoomTables } from '@/pages/kasir/RoomTables';
import { findWhoseBill } from '@/pages/kasir/whose-bill';
import { useAppStore } from '@/stores/app.store';
import { currentUserId } from '@/stores/auth.store';

/** Another table for the guests of a bill; the kitchen is told. */
export function MoveBillTableDialog({
  card,
  orderId,
  onClose,
}: {
  card: OpenBillCard;
  orderId: string;
  onClose: () => void;
}) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const rooms = useQuery(floorPlanQuery(outletId, useBusinessDate()));
  const { now, mealTimes, statusOf } = useFloorStatus();
  const { data: here } = useQuery(tableOfOrderQuery(orderId));
  const [chosen, setChosen] = useState<FloorTable | null>(null);
  const { ask, question } = useQuestion();
  const move = async () => {
    await findWhoseBill(orderId, ask);
    await moveOpenOrder(orderId, chosen!.id, currentUserId());
  };
  const moving = useSave(move, {
    onDone: () => {
      showToast(`Bill ${billDisplayName(card)} sudah pindah meja.`);
      onClose();
    },
  });
  const hasTables = rooms.data?.some(({ meja }) => meja.length > 0);
  return (
    <FormSheet
      isChoice
      title="Pindah Meja"
      subtitle="Pindahkan pesanan ini ke meja makan lain. Dapur diberi tahu meja barunya."
      saveLabel="Pindahkan"
      busyLabel="Memindahkan..."
      disabled={!chosen}
      note={chosen && (payingGuestsText(chosen) ?? bookedTableText(chosen, mealTimes, now))}
      saving={moving}
      onClose={onClose}
    >
      {rooms.data && !hasTables && <Notice>Belum ada meja makan. Tambahkan di Pengaturan Meja.</Notice>}
      <RoomTables
        rooms={rooms}
        statusOf={statusOf}
        chosenId={chosen?.id ?? null}
        isHere={({ id }) => id === here}
        onChoose={setChosen}
      />
      {question}
    </FormSheet>
  );
}
