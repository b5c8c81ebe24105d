import { useEffect } from 'react';
import { create } from 'zustand';
import { useAct } from '@/components/use-act';
import { useQuestion } from '@/components/use-question';
import { chooseTable } from '@/pages/kasir/choose-place';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';
import { TablePickerDialog } from './TablePickerDialog';

/** What the table is chosen for: to note it, or to go on to the payment that misses it. */
type Purpose = 'catat' | 'bayar';

const useTableChoice = create<{ purpose: Purpose | null }>()(() => ({ purpose: null }));

export function askForTable(purpose: Purpose): void {
  useTableChoice.setState({ purpose });
}

/** The buttons that ask for a table change their place with the tablet's; what they have opened stays. */
export function TableChoice({ onPay }: { onPay: () => void }) {
  const purpose = useTableChoice((choice) => choice.purpose);
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const tableId = useCartStore((cart) => cart.tableId);
  const { ask, question } = useQuestion();
  const { act } = useAct();
  const close = () => useTableChoice.setState({ purpose: null });
  useEffect(() => close, []);
  const select = (id: string, seatedId?: string) => {
    close();
    if (purpose === 'catat') {
      return act(async () => {
        await chooseTable(id, ask);
        if (seatedId) useCartStore.getState().noteStrangers([seatedId]);
      });
    }
    const { setTable, noteStrangers } = useCartStore.getState();
    setTable(id);
    if (seatedId) noteStrangers([seatedId]);
    onPay();
  };
  return (
    <>
      {purpose && (
        <TablePickerDialog outletId={outletId} chosenId={tableId} onCancel={close} onSelect={select} />
      )}
      {question}
    </>
  );
}
