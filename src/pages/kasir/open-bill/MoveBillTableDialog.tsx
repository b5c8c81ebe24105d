import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { ResultLine } from '@/components/ui/ResultLine';
import { showToast } from '@/components/ui/Toast';
import { messageOf } from '@/lib/message-of';
import { billDisplayName } from '@/lib/order/bill-search';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { choosableTablesQuery, moveOpenOrder } from '@/services/floor/tables.service';
import { RoomTables } from '@/pages/kasir/RoomTables';
import { useAppStore } from '@/stores/app.store';
import { currentUserId } from './use-open-bill';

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
  const rooms = useQuery(choosableTablesQuery(outletId));
  const [chosen, setChosen] = useState<string | null>(null);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const move = async () => {
    if (!chosen) return;
    setBusy(true);
    try {
      await moveOpenOrder(orderId, chosen, currentUserId());
      showToast(`Bill ${billDisplayName(card)} sudah pindah meja.`);
      onClose();
    } catch (failure) {
      setError(messageOf(failure));
      setBusy(false);
    }
  };
  const hasTables = rooms.data?.some(({ meja }) => meja.length > 0);
  return (
    <BottomSheet
      title="Pindah Meja"
      subtitle="Pindahkan pesanan ini ke meja makan lain. Dapur diberi tahu meja barunya."
      closeLabel="Batal"
      onClose={onClose}
      busy={busy}
      footer={
        <Button
          kind="aksi"
          className="w-full"
          disabled={!chosen}
          busy={busy && 'Memindahkan...'}
          onClick={() => void move()}
        >
          Pindahkan
        </Button>
      }
    >
      <ResultLine error={error} />
      {rooms.data && !hasTables && <Notice>Belum ada meja makan. Tambahkan di Pengaturan Meja.</Notice>}
      <RoomTables
        rooms={rooms}
        chosenId={chosen}
        isHere={({ table_number, status }) => card.meja.includes(table_number) && status === 'occupied'}
        onChoose={({ id }) => setChosen(id)}
      />
    </BottomSheet>
  );
}
