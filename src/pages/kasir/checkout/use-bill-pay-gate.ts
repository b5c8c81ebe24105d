import { useQuery } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useState } from 'react';
import { leaveScreen } from '@/components/leave-screen';
import { useSave } from '@/components/use-save';
import { satukanTagihan } from '@/services/bills/bill-orders';
import { payGateQuery, readPayGate, withoutTakenOff, type PayGate } from '@/services/bills/pay-gate';
import { markItemsMade, markLineReady, markLineServed } from '@/services/kitchen/kitchen-marks';
import type { UnmadeLine } from '@/services/kitchen/kitchen-queue';
import { remainingPortions } from '@/services/kitchen/queue-groups';
import { currentUserId } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';
import { useFeatureFlags } from '@/stores/feature-flags';
import { differsFromSavedBill, hasUnsavedChanges } from '@/stores/unsaved-changes';
import { loadBill } from './load-bill';

const NOTHING_LEFT: PayGate = { jenis: 'selesai' };

/** What still stands between a saved bill and its payment, and what the cashier can answer. */
export function useBillPayGate(orderId: string, onPassed: () => void, onBack: () => void) {
  const { data, error: unread, isFetching } = useQuery(payGateQuery(orderId));
  const cart = useCartStore();
  // What has come since the last dish went is opened and paid by itself.
  const gate = data && (cart.items.length === 0 ? NOTHING_LEFT : withoutTakenOff(data, cart));
  const hasKitchen = useFeatureFlags().kitchen;
  const [rejected, setRejected] = useState<UnmadeLine | null>(null);
  const {
    save: act,
    busy,
    error,
    forget,
  } = useSave((task: () => Promise<void>) => task(), { fallback: 'Bill belum bisa diubah.' });

  const pass = useEffectEvent(onPassed);
  const isPassed = gate?.jenis === 'lolos' && !isFetching;
  useEffect(() => {
    if (isPassed) pass();
  }, [isPassed]);

  return {
    gate,
    unread,
    rejected,
    /** What was ordered with a deposit is paid as it was ordered. */
    canReject: cart.kunciHarga === null,
    busy,
    error,
    merge: () =>
      act(async () => {
        assertSaved();
        await loadBill(await satukanTagihan(orderId, currentUserId()));
      }),
    markMade: (lines: readonly UnmadeLine[]) => {
      const isWhole = (line: UnmadeLine) => data?.jenis === 'belum' && data.lines.includes(line);
      const ids = lines.filter(isWhole).map(({ id }) => id);
      act(async () => {
        // Without a kitchen display nobody tells of the carrying.
        await (hasKitchen ? markLineReady(...ids) : markLineServed(...ids));
        for (const line of lines) {
          if (!isWhole(line)) await markItemsMade(line.id, remainingPortions(line), !hasKitchen);
        }
      });
    },
    reject: (line: UnmadeLine) => {
      forget();
      act(async () => {
        assertSaved();
        setRejected(line);
      });
    },
    keep: () => setRejected(null),
    reloadAfterRejection: () => {
      setRejected(null);
      act(async () => {
        if ((await readPayGate(orderId)).jenis !== 'selesai') await loadBill(orderId);
      });
    },
    leaveDone: () => {
      const cart = useCartStore.getState();
      // What was typed since can still be copied from the counter.
      if (hasUnsavedChanges(cart)) onBack();
      else leaveScreen(cart.clearCart);
    },
  };
}

/** The bill is loaded anew afterwards, and the cart with what only it knows would be gone. */
function assertSaved(): void {
  if (!differsFromSavedBill(useCartStore.getState())) return;
  throw new Error(
    'Ada tambahan pesanan yang belum disimpan. Tekan Kembali, lalu Bayar Nanti, baru buka lagi untuk membayar. Tanpa disimpan, tambahan itu akan hilang.',
  );
}
