import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import type { SplitChoice } from '@/lib/money/bill-split';
import { messageOf } from '@/lib/message-of';
import { formatRupiah } from '@/lib/money/money';
import { pratinjauBayarSebagian, type PartPreview } from '@/services/bills/pay-part';
import { bacaBarisPisah } from '@/services/bills/split-lines';
import { useCartStore } from '@/stores/cart.store';
import { MoneyRow } from '@/pages/kasir/Money';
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
  const number = useCartStore((cart) => cart.savedBill?.number);
  const read = useQuery({
    queryKey: ['baris-pisah', orderId],
    queryFn: () => bacaBarisPisah(orderId),
  });
  const lines = read.data ?? [];
  const [picked, setPicked] = useState<PickedQuantities>(new Map());
  const isAll = lines.length > 0 && lines.every(({ id, quantity }) => picked.get(id) === quantity);
  const choices = [...picked].map(([id, jumlah]) => ({ id, jumlah }));
  const priced = useQuery({
    queryKey: ['bayar-sebagian', orderId, choices],
    queryFn: () => pratinjauBayarSebagian(orderId, choices),
    enabled: choices.length > 0 && !isAll,
    placeholderData: keepPreviousData,
    retry: false,
  });
  return (
    <BottomSheet
      isForm
      title="Bayar sebagian"
      subtitle={number && `Nota #${number}`}
      busy={isSaving}
      onClose={onCancel}
      footer={
        <div className="flex w-full flex-col gap-2 tegak:ceper:grid tegak:ceper:grid-cols-[2fr_3fr] tegak:ceper:gap-x-6 tegak:ceper:items-center">
          {choices.length === 0 || isAll ? (
            <p className="text-label text-tinta-2">
              {isAll
                ? 'Semua menu tercentang. Tutup jendela ini lalu bayar seluruhnya.'
                : 'Belum ada barang yang dipilih.'}
            </p>
          ) : priced.error ? (
            <Notice tone="bahaya">{messageOf(priced.error)}</Notice>
          ) : (
            priced.data && <Parts {...priced.data} />
          )}
          <div className="flex gap-3">
            <Button disabled={isSaving} onClick={onCancel}>
              Batal
            </Button>
            <Button
              kind="aksi"
              className="flex-1"
              busy={isSaving && 'Menyiapkan...'}
              disabled={choices.length === 0 || isAll || !priced.data || priced.isPlaceholderData}
              onClick={() => onConfirm(choices)}
            >
              Bayar yang dicentang
            </Button>
          </div>
        </div>
      }
    >
      <p className="pb-4 text-tinta-2 ceper:hidden">
        Centang menu yang dibayar sekarang. Menu yang tidak dicentang tetap di bill dan dibayar belakangan.
      </p>
      <QueryView query={read} rows={3} />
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

/** An amount off the whole bill isn't shared out: the guests hear beforehand who has it, and what that costs. */
function Parts({ now, later, discount, isDiscountedNow, dearer }: PartPreview) {
  return (
    <>
      <dl className="text-label">
        <MoneyRow label="Dibayar sekarang" value={now} strong />
        <MoneyRow label="Sisa di bill" value={later} />
      </dl>
      {(discount || dearer > 0) && (
        <div className="tegak:ceper:order-first tegak:ceper:col-span-2">
          <Notice tone="awas">
            {[
              discount &&
                `${discount.label || 'Diskon nota'} hanya berlaku untuk ${isDiscountedNow ? 'yang dibayar sekarang' : 'sisa bill'}.`,
              dearer > 0 &&
                `Bila dibagi, totalnya ${formatRupiah(dearer)} lebih mahal daripada dibayar sekaligus.`,
            ]
              .filter(Boolean)
              .join(' ')}
          </Notice>
        </div>
      )}
    </>
  );
}
