import { useEffect, useState } from 'react';
import { useKitchenName } from '@/components/use-kitchen';
import { Button } from '@/components/ui/Button';
import { Drawing } from '@/components/ui/Drawing';
import { afterNextFrame } from '@/components/ui/next-frame';
import { ToastPlace } from '@/components/ui/Toast';
import { useViewport } from '@/components/use-viewport';
import { countCartUnits, countNewCartUnits } from '@/lib/order/cart-line';
import { amountDue } from '@/lib/money/order-totals';
import { formatQty } from '@/lib/money/quantity';
import { useCartStore } from '@/stores/cart.store';
import { useCheckoutReadiness } from '@/pages/kasir/checkout/checkout-readiness';
import { useCartMoney } from '@/pages/kasir/use-cart-deposit';
import { useHasPermission } from '@/stores/hak-akses';
import { EmptyOrderButton } from './EmptyOrderButton';
import { JustAdded } from './JustAdded';
import { PayButton, WithAmount } from './PayButton';

interface CounterPayBarProps {
  isStoring: boolean;
  onShowCart: () => void;
  onPark: () => void;
}

const BAR =
  'grid shrink-0 gap-2 border-t border-garis bg-kertas px-3 py-1.5 tegak:px-4 tegak:py-2 group-data-mengetik/kasir:hidden';

/** Under the menu, where menu and bill take turns: what is in the bill, and the ways on. */
export function CounterPayBar({
  isStoring,
  onShowCart,
  onPark,
  isBuyerOptional,
  onCheckout,
}: CounterPayBarProps & { isBuyerOptional: boolean; onCheckout: () => void }) {
  const { items, kunciHarga } = useCartStore();
  const readiness = useCheckoutReadiness(isBuyerOptional);
  const toPay = amountDue(useCartMoney());
  const maySettle = useHasPermission('can_settle_payment');
  const { isPhone } = useViewport();
  const units = formatQty(countCartUnits(items));
  // It keeps its room without a dish: appearing, it would come under the finger that adds the lowest one.
  const isEmpty = items.length === 0;
  return (
    <div className="relative shrink-0">
      <BarMessages isEmpty={isEmpty} />
      <footer
        inert={isStoring}
        className={`${BAR} grid-cols-[minmax(0,5fr)_minmax(0,4fr)_minmax(min-content,7fr)] tegak:grid-cols-[auto_minmax(0,1fr)_auto_minmax(min-content,1fr)] ${isEmpty ? '*:invisible' : ''}`}
      >
        {!isPhone && <EmptyOrderButton />}
        <Button className="px-1! leading-[1.2]" onClick={onShowCart}>
          <JustAdded>
            <b className="block font-tebal">{units} menu</b>
            <span className="block text-kecil">lihat keranjang</span>
          </JustAdded>
        </Button>
        {!kunciHarga && (
          <Button
            kind={maySettle ? 'garis' : 'aksi'}
            className={`px-1! leading-[1.2] max-tegak:aria-busy:flex-col max-tegak:aria-busy:gap-0! max-tegak:aria-busy:text-kecil! tegak:px-5! ${maySettle ? '' : 'col-span-2'}`}
            busy={isStoring && 'Menyimpan…'}
            onClick={onPark}
          >
            {maySettle ? 'Bayar Nanti' : <WithAmount label="Bayar Nanti" amount={toPay} />}
          </Button>
        )}
        {maySettle && (
          <PayButton
            className={`px-2! ${kunciHarga ? 'col-span-2' : ''}`}
            readiness={readiness}
            disabled={isStoring}
            amount={toPay}
            onPay={readiness.ok || readiness.kolom === 'tableId' ? onCheckout : onShowCart}
          />
        )}
      </footer>
    </div>
  );
}

/** In the bar's room as long as that is free, of which three lines take all on a phone; above the buttons afterwards. */
function BarMessages({ isEmpty }: { isEmpty: boolean }) {
  const [isFree, setFree] = useState(isEmpty);
  // The touch that fills the bar also ends the message, a frame later: it mustn't jump into the menu for that.
  useEffect(() => afterNextFrame(() => setFree(isEmpty)), [isEmpty]);
  return (
    <ToastPlace
      className={
        isFree
          ? 'absolute inset-x-0 bottom-0 min-h-full group-data-mengetik/kasir:static max-tegak:[&>[aria-live]>*]:my-0.5 max-tegak:[&>[aria-live]>*]:py-1'
          : ''
      }
    >
      {isEmpty && (
        <p className="flex items-center justify-center gap-3 px-4 text-label text-balance text-tinta-2 group-data-mengetik/kasir:hidden">
          <Drawing name="kosong" className="w-14 shrink-0" />
          Keranjang kosong. Silakan pilih menu dulu.
        </p>
      )}
    </ToastPlace>
  );
}

/** The same place while extra items are picked for a saved bill. */
export function AddToBillBar({ isStoring, onShowCart, onPark }: CounterPayBarProps) {
  const units = useCartStore((cart) => countNewCartUnits(cart.items));
  const kitchen = useKitchenName();
  return (
    <>
      <ToastPlace />
      <footer inert={isStoring} className={`${BAR} grid-cols-[minmax(0,2fr)_minmax(0,3fr)]`}>
        <Button className="px-1! leading-[1.2]" onClick={onShowCart}>
          <JustAdded>
            <b className="block font-tebal">{formatQty(units)} menu baru</b>
            <span className="block text-kecil">{units > 0 ? 'lihat menu baru' : 'pilih menu dulu'}</span>
          </JustAdded>
        </Button>
        <Button kind="aksi" disabled={units === 0} busy={isStoring && 'Mengirim…'} onClick={onPark}>
          Kirim ke {kitchen}
        </Button>
      </footer>
    </>
  );
}
