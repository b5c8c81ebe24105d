import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Notice } from '@/components/ui/Notice';
import { showToast } from '@/components/ui/Toast';
import { useBusinessDate } from '@/components/use-business-date';
import { useQuestion } from '@/components/use-question';
import { useSave } from '@/components/use-save';
import { bookedTableText, payingGuestsText } from '@/lib/floor/table-status';
import { billDisplayName } from '@/lib/order/bill-search';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { holdOrder } from '@/services/bills/take-over';
import { floorPlanQuery, type FloorTable } from '@/services/floor/rooms';
import { moveOpenOrder, tableOfOrderQuery } from '@/services/floor/tables.service';
import { useFloorStatus } from '@/pages/kasir/floor/use-floor-status';
import { RoomTables } from '@/pages/kasir/RoomTables';
import { findWhoseBill } from '@/pages/kasir/whose-bill';
import { useAppStore } from '@/stores/app.store';
import { currentUserId } from '@/stores/auth.store';

/** Another table for the guests of a bill; the kitchen is told. */
export function useTableMove({
  card,
  orderId,
  onDone,
}: {
  card: OpenBillCard;
  orderId: string | null;
  onDone: () => void;
}) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const rooms = useQuery(floorPlanQuery(outletId, useBusinessDate()));
  const { now, mealTimes, statusOf } = useFloorStatus();
  const { data: here } = useQuery({ ...tableOfOrderQuery(orderId ?? ''), enabled: orderId !== null });
  const [chosen, setChosen] = useState<FloorTable | null>(null);
  const { ask, question } = useQuestion();
  const move = async () => {
    // What those eat who also play may be held by another tablet.
    await holdOrder(orderId!);
    await findWhoseBill(orderId!, ask);
    await moveOpenOrder(orderId!, chosen!.id, currentUserId());
  };
  const moving = useSave(move, {
    onDone: () => {
      showToast(`Bill ${billDisplayName(card)} sudah pindah meja.`);
      onDone();
    },
  });
  const hasTables = rooms.data?.some(({ meja }) => meja.length > 0);
  return {
    subtitle: 'Pindahkan pesanan ini ke meja makan lain. Dapur diberi tahu meja barunya.',
    disabled: !chosen,
    note: chosen && (payingGuestsText(chosen) ?? bookedTableText(chosen, mealTimes, now)),
    saving: moving,
    content: (
      <>
        {rooms.data && !hasTables && <Notice>Belum ada meja makan. Tambahkan di Pengaturan Meja.</Notice>}
        <RoomTables
          rooms={rooms}
          statusOf={statusOf}
          chosenId={chosen?.id ?? null}
          isHere={({ id }) => id === here}
          onChoose={setChosen}
        />
        {question}
      </>
    ),
  };
}
