import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { ErrorState } from '@/components/ui/StateMessage';
import type { SplitChoice, SplitLine } from '@/lib/money/bill-split';
import { messageOf } from '@/lib/message-of';
import { formatRupiah } from '@/lib/money/money';
import { bacaBarisPisah } from '@/services/bills/split-lines';
import { ItemPickList, type PickedQuantities } from '@/pages/kasir/ItemPickList';

/** What a guest pays now of a bill whose rest is paid later. */
export function PartialPaymentDialog({
  orderId,
  isSaving,
  onCancel,
  onConfirm,
}: {
  orderId: string;
  isSaving: boolean;
  onCancel: () => void;
  onConfirm: (choices: SplitChoice[]) => void;
}) {
  const {
    data: lines = [],
    isPending,
    error,
    refetch,
  } = useQuery({
    queryKey: ['baris-pisah', orderId],
    queryFn: () => bacaBarisPisah(orderId),
    meta: { reads: ['orders', 'order_items'] },
  });
  const [picked, setPicked] = useState<PickedQuantities>(new Map());
  const isAll = lines.length > 0 && lines.every(({ id, quantity }) => picked.get(id) === quantity);
  return (
    <BottomSheet
      title="Bayar sebagian"
      closeLabel="Batal"
      busy={isSaving}
      onClose={onCancel}
      footer={
        <div className="flex w-full flex-col gap-2">
          <p className="text-label text-tinta-2">
            {picked.size === 0
              ? 'Belum ada barang yang dipilih.'
              : isAll
                ? 'Semua menu tercentang. Tutup jendela ini lalu bayar seluruhnya.'
                : `Dibayar sekarang sekitar ${formatRupiah(pickedValue(lines, picked))} sebelum pajak dan biaya layanan. Sisanya tetap di bill.`}
          </p>
          <Button
            kind="aksi"
            className="w-full"
            busy={isSaving && 'Menyiapkan...'}
            disabled={picked.size === 0 || isAll}
            onClick={() =>
              onConfirm(
                lines.flatMap(({ id }) => (picked.has(id) ? [{ id, jumlah: picked.get(id) ?? 0 }] : [])),
              )
            }
          >
            Bayar yang dicentang
          </Button>
        </div>
      }
    >
      <p className="pb-4 text-tinta-2">
        Centang menu yang dibayar sekarang. Menu yang tidak dicentang tetap di bill dan dibayar belakangan.
      </p>
      {isPending && <p className="text-tinta-2">Memuat barang...</p>}
      {error && (
        <ErrorState
          message={messageOf(error)}
          action={<Button onClick={() => void refetch()}>Coba lagi</Button>}
        />
      )}
      <ItemPickList
        lines={lines}
        picked={picked}
        verb="Bayar"
        rent={{ isAllowed: true, hint: 'Sewa meja dibayar utuh' }}
        onPick={setPicked}
      />
    </BottomSheet>
  );
}

function pickedValue(lines: readonly SplitLine[], picked: PickedQuantities): number {
  const value = ({ id, quantity, subtotal }: SplitLine) => (subtotal / quantity) * (picked.get(id) ?? 0);
  return Math.round(lines.reduce((sum, line) => sum + value(line), 0));
}
