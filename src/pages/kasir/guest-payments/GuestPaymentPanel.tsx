import { ChevronDown, QrCode } from 'lucide-react';
import { useCallback, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { useQuietMoment } from '@/components/use-steady-order';
import { perluKasir } from '@/lib/order/guest-payment';
import { useBayarTamuStore } from '@/stores/guest-payments.store';
import { GuestPaymentCard } from './GuestPaymentCard';

/**
 * Guests who have paid from their phones and wait for somebody to look, one after the other. The card lies over
 * whatever is on the screen; put away, it takes a place of its own and covers nothing.
 */
export default function GuestPaymentPanel() {
  const { daftar, keadaan } = useBayarTamuStore();
  const [isFolded, setFolded] = useState(false);
  // What somebody is settling stays until that has ended; what settles itself never comes up.
  const waiting = daftar.filter((payment) => perluKasir(payment, { ...keadaan[payment.id], sibuk: false }));
  const [first, ...others] = waiting;
  // Its strip neither comes nor goes under a finger: the next guest's card lies over the screen again.
  useQuietMoment(
    isFolded && !first,
    useCallback(() => setFolded(false), []),
  );
  if (isFolded) {
    return (
      <button
        type="button"
        onClick={() => setFolded(false)}
        className={`flex min-h-12 w-full shrink-0 items-center justify-center gap-2 bg-awas-muda px-4 text-label font-tebal text-awas ${first ? '' : 'invisible'}`}
      >
        <QrCode className="size-5 shrink-0" aria-hidden />
        {waiting.length} pembayaran tamu menunggu kasir
        <ChevronDown className="size-5 shrink-0" aria-hidden />
      </button>
    );
  }
  if (!first) return null;
  return (
    <section
      role="alert"
      aria-label="Pembayaran tamu"
      className="fixed top-[max(8px,env(safe-area-inset-top))] right-2 z-30 flex max-h-[calc(100dvh-var(--bilah-owner)-16px)] w-105 max-w-[calc(100vw-16px)] flex-col gap-1 overflow-y-auto rounded-kartu bg-kertas p-4 pb-2 shadow-melayang inset-ring-2 inset-ring-awas"
    >
      <GuestPaymentCard
        key={first.id}
        payment={first}
        state={keadaan[first.id]}
        onLeave={() => setFolded(true)}
      />
      <footer className="flex items-center justify-between gap-3">
        <span className="text-label text-tinta-2">
          {others.length > 0 && `${others.length} lagi menunggu`}
        </span>
        <Button kind="polos" size="sedang" className="-mr-2" onClick={() => setFolded(true)}>
          Kecilkan
        </Button>
      </footer>
    </section>
  );
}
