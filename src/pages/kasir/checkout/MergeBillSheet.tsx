import { useState } from 'react';
import { tampilDiOpenBill, type OpenBillCard } from '@/lib/order/open-bill';
import { BillPicker, useAllBills } from '@/pages/kasir/open-bill/BillPicker';
import { DishesToMerge } from '@/pages/kasir/open-bill/DishesToMerge';
import { mergeIntoOrder } from '@/services/bills/merge-bills';
import { loadBill } from './load-bill';

/** Another guest's bill is paid with this one, as a whole or in part. */
export function MergeBillSheet({ orderId, onClose }: { orderId: string; onClose: () => void }) {
  const [source, setSource] = useState<OpenBillCard | null>(null);
  const bills = useAllBills();
  const offered = bills.data?.filter((card) => !card.orderIds.includes(orderId) && tampilDiOpenBill(card));
  if (!source) {
    return (
      <BillPicker
        title="Gabung bill"
        subtitle="Bill mana yang ikut dibayar?"
        read={bills}
        offered={offered}
        onChoose={setSource}
        onClose={onClose}
      />
    );
  }
  return (
    <DishesToMerge
      source={source}
      to="bill yang dibayar"
      words={{
        verb: 'Gabungkan',
        semua: 'Semua pesanan bill ini masuk ke bill yang sedang dibayar, dan bill ini ditutup.',
        sebagian: 'Centang menu yang ikut dibayar bersama bill ini. Yang tidak dicentang tetap di bill asal.',
      }}
      merge={async (choice, userId) => {
        try {
          await mergeIntoOrder(orderId, choice, userId);
        } finally {
          // Refused or not: another tablet's newer version may have come for it.
          await loadBill(orderId);
        }
      }}
      onBack={() => setSource(null)}
      onClose={onClose}
    />
  );
}
