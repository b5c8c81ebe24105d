import { useEffect } from 'react';
import { useSearchParams } from 'react-router';
import { useCartStore } from '@/stores/cart.store';

/** Lists of open bills lead here to divide one at once. */
export function useRequestedStep(
  isReady: boolean,
  steps: Readonly<Record<string, () => void>>,
  onError: (message: string) => void,
): void {
  const [params, setParams] = useSearchParams();
  const wanted = params.get('aksi');
  const isSaved = useCartStore((cart) => cart.currentOrderId !== null);
  const isLocked = useCartStore((cart) => cart.kunciHarga !== null);
  useEffect(() => {
    if (!wanted || !isSaved || !isReady) return;
    setParams({}, { replace: true });
    if (isLocked) onError('Bill dengan DP tidak bisa dibagi atau dibayar sebagian.');
    else steps[wanted]?.();
    // Once for what the address says, whatever is drawn meanwhile.
    // eslint-disable-next-line react/exhaustive-deps
  }, [wanted, isSaved, isReady]);
}
