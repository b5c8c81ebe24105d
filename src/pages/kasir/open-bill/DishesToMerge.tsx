import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { ResultLine } from '@/components/ui/ResultLine';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { showToast } from '@/components/ui/Toast';
import { useQuestion } from '@/components/use-question';
import { useTask } from '@/components/use-task';
import { billDisplayName } from '@/lib/order/bill-search';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { dueOfBill, unmadeText } from '@/lib/order/unpaid-orders';
import { findWhoseBill } from '@/pages/kasir/whose-bill';
import { ItemPickList, type PickedQuantities } from '@/pages/kasir/ItemPickList';
import type { BillMergeChoice } from '@/services/bills/merge-bills';
import { chooseFromBill, type DishesOfBill } from './choose-from-bill';
import { currentUserId } from '@/stores/auth.store';

type Way = BillMergeChoice['cara'];

/** All or some dishes of a bill join another one. */
export function DishesToMerge({
  source,
  to,
  words,
  merge,
  onBack,
  onClose,
}: {
  source: OpenBillCard;
  /** The other bill, as it is called here. */
  to: string;
  /** What ticking a dish does, and what happens to the source by what is chosen. */
  words: { verb: string; semua: string; sebagian: string };
  merge: (choice: BillMergeChoice, userId: string) => Promise<unknown>;
  onBack: () => void;
  onClose: () => void;
}) {
  const [way, setWay] = useState<Way>('semua');
  const [prepared, setPrepared] = useState<DishesOfBill | null>(null);
  const [picked, setPicked] = useState<PickedQuantities>(new Map());
  const { run, busy, error } = useTask((task: () => Promise<void>) => task());
  const { ask, question } = useQuestion();
  const from = billDisplayName(source);

  const choose = (chosen: Way) => {
    setWay(chosen);
    if (chosen === 'semua' || prepared) return;
    run(async () => {
      try {
        setPrepared(await chooseFromBill(source));
      } catch (failure) {
        setWay('semua');
        throw failure;
      }
    });
  };
  const lines = prepared?.lines ?? [];
  const join = () =>
    run(async () => {
      const pilihan = [...picked].map(([id, jumlah]) => ({ id, jumlah }));
      const isWhole = way === 'semua' || lines.every(({ id, quantity }) => picked.get(id) === quantity);
      if (isWhole) for (const id of source.orderIds) await findWhoseBill(id, ask);
      await merge({ kartu: source, cara: way, asalId: prepared?.orderId ?? null, pilihan }, currentUserId());
      showToast(
        isWhole ? `Bill ${from} masuk ke ${to}.` : `${picked.size} menu dari ${from} masuk ke ${to}.`,
      );
      onClose();
    });
  const amount = lines.reduce(
    (sum, line) => sum + Math.round((line.subtotal * (picked.get(line.id) ?? 0)) / line.quantity),
    0,
  );
  return (
    <BottomSheet
      title={`${from} ke ${to}`}
      subtitle="Pilih yang dipindah"
      onClose={onClose}
      onBack={onBack}
      busy={busy}
      footer={
        <div className="flex items-center justify-between gap-4">
          <span className="text-label text-tinta-2">
            Masuk ke {to}
            <span className="block text-tinta">
              <Amount value={way === 'semua' ? source.total : amount} />
            </span>
            {way === 'semua' && unmadeText(dueOfBill(source))}
          </span>
          <Button
            kind="aksi"
            busy={busy && 'Memproses…'}
            disabled={way === 'sebagian' && picked.size === 0}
            onClick={() => join()}
          >
            Gabungkan
          </Button>
        </div>
      }
    >
      <div className="flex flex-col gap-4">
        <SegmentedChoice
          label="Yang dipindah"
          value={way}
          onChange={choose}
          disabled={busy}
          options={[
            { id: 'semua', label: 'Semua pesanan' },
            { id: 'sebagian', label: 'Pilih sebagian' },
          ]}
        />
        <ResultLine error={error} />
        {question}
        {way === 'semua' ? (
          <p>{words.semua}</p>
        ) : prepared ? (
          <>
            <p className="text-label text-tinta-2">{words.sebagian}</p>
            <ItemPickList
              lines={lines}
              picked={picked}
              verb={words.verb}
              rent={{ isAllowed: false, hint: 'Sewa meja hanya ikut lewat Semua pesanan' }}
              onPick={setPicked}
            />
          </>
        ) : (
          <p className="text-tinta-2">Memuat menu…</p>
        )}
      </div>
    </BottomSheet>
  );
}
