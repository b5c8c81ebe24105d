import { useEffect, useLayoutEffect, useState } from 'react';
import { useLocation, useNavigate, useSearchParams } from 'react-router';
import { afterNextFrame } from '@/components/ui/next-frame';
import { noteNextScreen } from '@/components/ui/stray-clicks';
import { pathOf } from '@/lib/shell/screens';
import { useCartStore } from '@/stores/cart.store';
import type { PaidAmounts } from './PaidPanel';

interface PaidOrder {
  orderId: string;
  /** Known from the payment itself. */
  amounts?: PaidAmounts;
  warning: string | null;
}

/** The checkout hands over here, by the address: a paid order, or a cart to keep for later. */
export function usePaidPanel(saveBill: () => void): {
  paid: PaidOrder | null;
  closePaid: () => void;
} {
  const navigate = useNavigate();
  const [params, setParams] = useSearchParams();
  const handedOver = useLocation().state as { amounts?: PaidAmounts } | null;
  const orderId = params.get('lunas');
  const isParking = params.get('simpan') === 'bayar-nanti';
  const wantsBills = Boolean(params.get('tagihan'));
  useEffect(() => {
    if (wantsBills) void navigate(pathOf('openBills'), { replace: true });
  }, [wantsBills, navigate]);
  const [paid, setPaid] = useState<PaidOrder | null>(null);
  // On a slow tablet the address still names the order when its panel is closed, which must not open it again.
  const [takenId, setTakenId] = useState<string | null>(null);
  if (orderId && orderId !== takenId) {
    setTakenId(orderId);
    setPaid({ orderId, amounts: handedOver?.amounts, warning: params.get('peringatan') });
  }
  const isNextBegun = useCartStore((cart) => paid !== null && cart.items.length > 0);
  useEffect(() => {
    if (!orderId && !isParking) return;
    const clearAddress = () => setParams({}, { replace: true });
    // Somebody waits for the change.
    if (orderId) return afterNextFrame(clearAddress);
    clearAddress();
    saveBill();
    // Once for what the address says, whatever is drawn meanwhile.
    // eslint-disable-next-line react/exhaustive-deps
  }, [orderId, isParking]);
  // The first line of the next sale closes it.
  if (isNextBegun && !orderId) setPaid(null);
  const paidId = paid?.orderId ?? null;
  useLayoutEffect(() => {
    if (paidId) noteNextScreen();
  }, [paidId]);
  return { paid, closePaid: () => setPaid(null) };
}
