import { useState } from 'react';
import { billDisplayName } from '@/lib/order/bill-search';
import { tampilDiOpenBill, type OpenBillCard } from '@/lib/order/open-bill';
import { useFeatureFlags } from '@/stores/feature-flags';
import { BillPicker, billPlace, useAllBills } from './BillPicker';
import { DishesToMerge } from './DishesToMerge';
import { useTargetKind } from './use-target-kind';

/** First which bill takes the dishes, then which dishes. */
export function MergeBillDialog({ source, onClose }: { source: OpenBillCard; onClose: () => void }) {
  const [target, setTarget] = useState<OpenBillCard | null>(null);
  const { table } = useFeatureFlags().labels;
  const bills = useAllBills();
  const offered = bills.data?.filter(
    (card) =>
      card.kunci !== source.kunci &&
      !card.orderIds.some((id) => source.orderIds.includes(id)) &&
      (card.meja.length > 0 || card.arenaSesiId !== null || tampilDiOpenBill(card)),
  );
  const kinds = useTargetKind(offered ?? [], source);
  const from = billDisplayName(source);
  if (!target) {
    return (
      <BillPicker
        title={`Gabung ${from}`}
        subtitle="Ke bill mana?"
        read={bills}
        offered={offered}
        kinds={kinds}
        onChoose={setTarget}
        onClose={onClose}
      />
    );
  }
  const to = billPlace(target, table);
  return (
    <DishesToMerge
      source={source}
      to={to}
      words={{
        verb: 'Pindahkan',
        semua: `Semua pesanan ${from} masuk ke bill ${to}, lalu bill ${from} ditutup.`,
        sebagian: `Yang tidak dipilih tetap di bill ${from}.`,
      }}
      merge={async (choice, userId) => {
        const { mergeIntoBill } = await import('@/services/bills/merge-bills');
        await mergeIntoBill(target, choice, userId);
      }}
      onBack={() => setTarget(null)}
      onClose={onClose}
    />
  );
}
