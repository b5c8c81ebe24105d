import { useQuery } from '@tanstack/react-query';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import type { GuestMoneyWay } from '@/lib/order/guest-payment';
import { guestMoneyQuery, type GuestMoney } from '@/services/payment/guest-money';
import { useBayarTamuStore } from '@/stores/guest-payments.store';
import { areCounted } from './charged-twice';
import type { CheckoutFlow } from './use-checkout-flow';

/** Guests have paid for the bill on the screen, or say so: nobody should ask for the money twice. */
export function GuestPaymentNotice({ orderId, flow }: { orderId: string; flow: CheckoutFlow }) {
  const listed = useBayarTamuStore((state) => state.daftar);
  const { data: money } = useQuery({ ...guestMoneyQuery(orderId, listed), enabled: listed.length > 0 });
  if (!money || listed.length === 0) return null;
  const { text, wayOn } = flow.adviceOn(money);
  return (
    <Notice tone="awas" action={buttonOn(wayOn, money, flow)}>
      {text}
    </Notice>
  );
}

function buttonOn(wayOn: GuestMoneyWay | null, { payments }: GuestMoney, { way, openMixed }: CheckoutFlow) {
  const ids = payments.map(({ id }) => id);
  const isChosen = way.kind === 'qris' && areCounted(payments, way.guestPayments);
  if (wayOn === 'campuran') {
    return (
      <Button size="sedang" className="text-tinta" onClick={() => openMixed(null)}>
        Bayar campuran
      </Button>
    );
  }
  if (wayOn !== 'qris' || isChosen) return null;
  return (
    <Button size="sedang" className="text-tinta" onClick={() => way.countGuestPayments(ids)}>
      Pilih QRIS
    </Button>
  );
}
