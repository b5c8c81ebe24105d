import { ChevronDown, QrCode } from 'lucide-react';
import { useCallback, useEffect, useState, type ReactNode } from 'react';
import { useLocation } from 'react-router';
import { Button } from '@/components/ui/Button';
import { useIsOpening, useQuietMoment } from '@/components/use-steady-order';
import { perluKasir } from '@/lib/order/guest-payment';
import { pathOf } from '@/lib/shell/screens';
import { useChangeShown } from '@/stores/change-shown';
import { useBayarTamuStore } from '@/stores/guest-payments.store';
import { GuestPaymentCard } from './GuestPaymentCard';

/**
 * Guests who have paid from their phones and wait for somebody to look, one after the other. The card lies over
 * whatever is on the screen; put away, it takes a place of its own and covers nothing.
 */
export default function GuestPaymentPanel() {
  const { daftar, keadaan } = useBayarTamuStore();
  // What somebody is settling stays until that has ended; what settles itself never comes up.
  const waiting = daftar.filter((payment) => perluKasir(payment, { ...keadaan[payment.id], sibuk: false }));
  const [first, ...others] = waiting;
  const { isFolded, hasStrip, fold, open } = useFolding(first !== undefined);
  if (hasStrip) {
    return (
      <button
        type="button"
        onClick={open}
        className={`flex min-h-12 w-full shrink-0 items-center justify-center gap-2 bg-awas-muda px-4 text-label font-tebal text-awas ${first ? '' : 'invisible'}`}
      >
        <QrCode className="size-5 shrink-0" aria-hidden />
        {waiting.length} pembayaran tamu menunggu kasir
        <ChevronDown className="size-5 shrink-0" aria-hidden />
      </button>
    );
  }
  if (!first || isFolded) return null;
  return (
    <Floating key={first.id}>
      <GuestPaymentCard payment={first} state={keadaan[first.id]} onLeave={fold} />
      <footer className="flex items-center justify-between gap-3">
        <span className="text-label text-tinta-2">
          {others.length > 0 && `${others.length} lagi menunggu`}
        </span>
        <Button kind="polos" size="sedang" className="-mr-2" onClick={fold}>
          Kecilkan
        </Button>
      </footer>
    </Floating>
  );
}

/**
 * By itself, the card comes folded where it would cover the ways of paying or the change, and open elsewhere. Its strip
 * neither comes nor goes under a finger, except with another screen.
 */
function useFolding(isWaiting: boolean) {
  const { pathname, search } = useLocation();
  const isPaying = pathname === pathOf('checkout');
  const isChangeShown = useChangeShown(({ isShown }) => isShown);
  // The address brings the change, and is the first to know of it.
  const makesWay = isPaying || isChangeShown || new URLSearchParams(search).has('lunas');
  const [wasPaying, setPaying] = useState(isPaying);
  const [chosen, setChosen] = useState<'folded' | 'open' | null>(null);
  const [hasStrip, setStrip] = useState(false);
  const isFolded = chosen ? chosen === 'folded' : makesWay;
  const needsStrip = isFolded && isWaiting;
  if (wasPaying !== isPaying) {
    const isPutAway = chosen === 'folded' && isWaiting;
    setPaying(isPaying);
    setStrip(isPutAway || (makesWay && isWaiting));
    if (!isPutAway) setChosen(null);
  } else if (chosen === 'open' && !isWaiting) setChosen(null);
  const settle = useCallback(() => {
    setStrip(needsStrip);
    if (!needsStrip) setChosen(null);
  }, [needsStrip]);
  const ignoreBlindTap = useQuietMoment(hasStrip !== needsStrip, settle);
  useEffect(() => {
    // It moves the whole screen.
    window.addEventListener('click', ignoreBlindTap, true);
    return () => window.removeEventListener('click', ignoreBlindTap, true);
  }, [ignoreBlindTap]);
  const choose = (choice: 'folded' | 'open') => {
    setChosen(choice);
    setStrip(choice === 'folded');
  };
  return { isFolded, hasStrip, fold: () => choose('folded'), open: () => choose('open') };
}

function Floating({ children }: { children: ReactNode }) {
  // Somebody may have been about to touch what lies below it, or the card before.
  const isBlind = useIsOpening();
  return (
    <section
      role="alert"
      aria-label="Pembayaran tamu"
      className="fixed top-[max(8px,env(safe-area-inset-top))] right-2 z-30 flex max-h-[calc(100dvh-var(--bilah-owner)-16px)] w-105 max-w-[calc(100vw-16px)] flex-col gap-1 overflow-y-auto rounded-kartu bg-kertas p-4 pb-2 shadow-melayang inset-ring-2 inset-ring-awas"
    >
      {children}
      {isBlind && <div className="absolute inset-0" />}
    </section>
  );
}
