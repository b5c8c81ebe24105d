import { useCallback, useRef, useState, type ReactNode } from 'react';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { messageOf } from '@/lib/message-of';
import { useBillIntoCart } from '@/pages/kasir/use-bill-into-cart';
import type { OpenCentralBill } from '@/services/bills/central-bill';

/**
 * For bills that the central server makes: for games, and for washed vehicles. One that hasn't come yet is fetched;
 * the message says what to do where even that didn't bring it.
 */
export function useOpenCentralBill(message: string): { openBill: OpenCentralBill; question: ReactNode } {
  const { openBill: bringIn, question } = useBillIntoCart();
  const [isFetching, setFetching] = useState(false);
  // Each bill that is asked for takes the place of the one before.
  const wanted = useRef<string | null>(null);
  const stop = () => {
    wanted.current = null;
    setFetching(false);
  };
  const openBill = useCallback(
    async (orderId: string, dishes?: number) => {
      wanted.current = orderId;
      try {
        const { awaitCentralBill } = await import('@/services/bills/central-bill');
        const isHere = await awaitCentralBill(orderId, () => setFetching(true), dishes);
        if (wanted.current !== orderId) return null;
        setFetching(false);
        if (!isHere) return message;
        await bringIn(orderId);
        return null;
      } catch (error) {
        setFetching(false);
        return messageOf(error);
      }
    },
    [message, bringIn],
  );
  return {
    openBill,
    question: isFetching ? (
      <ModalDialog
        aboveSheets
        title="Mengambil bill dari pusat…"
        message="Bill dibuka di kasir begitu sampai di tablet ini."
        closeLabel="Kembali"
        onClose={stop}
      />
    ) : (
      question
    ),
  };
}
