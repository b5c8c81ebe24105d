import { useEffect, useState } from 'react';
import { useKitchenName } from '@/components/use-kitchen';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { Drawing } from '@/components/ui/Drawing';
import { afterNextFrame } from '@/components/ui/next-frame';
import { ToastPlace } from '@/components/ui/Toast';
import { countCartUnits, countNewCartUnits } from '@/lib/order/cart-line';
import { amountDue } from '@/lib/money/order-totals';
import { formatQty } from '@/lib/money/quantity';
import { useCartStore } from '@/stores/cart.store';
import { useCheckoutReadiness } from '@/pages/kasir/checkout/checkout-readiness';
import { useCartMoney } from '@/pages/kasir/use-cart-deposit';
import { useHasPermission } from '@/stores/hak-akses';
import { JustAdded } from './JustAdded';
import { PayButton, WithAmount } from './PayButton';

interface CounterPayBarProps {
  isStoring: boolean;
  onShowCart: () => void;
  onPark: () => void;
}

const BAR =
  'grid shrink-0 grid-cols-[minmax(0,2fr)_minmax(0,3fr)] gap-x-2 gap-y-1.5 border-t border-garis bg-kertas px-3 py-1.5 tegak:px-4 tegak:py-2 group-data-mengetik/kasir:hidden';

/** Under the menu, where menu and bill take turns: what is in the bill, and the ways on. */
export function CounterPayBar({
  isStoring,
  onShowCart,
  onPark,
  isBuyerOptional,
  onCheckout,
}: CounterPayBarProps & { isBuyerOptional: boolean; onCheckout: () => void }) {
  const { items, isResumed, currentOrderId, kunciHarga, clearCart } = useCartStore();
  const readiness = useCheckoutReadiness(isBuyerOptional);
  const toPay = amountDue(useCartMoney());
  const maySettle = useHasPermission('can_settle_payment');
  const [isEmptying, setEmptying] = useState(false);
  const units = formatQty(countCartUnits(items));
  // It keeps its room without a dish: appearing, it would come under the finger that adds the lowest one.
  const isEmpty = items.length === 0;
  return (
    <div className="relative shrink-0">
      <BarMessages isEmpty={isEmpty} />
      <footer
        inert={isStoring}
        className={`${BAR} tegak:grid-cols-[auto_minmax(0,1fr)_auto_auto] ${isEmpty ? '*:invisible' : ''}`}
      >
        <Button
          kind="polos"
          className="max-tegak:min-h-12 max-tegak:px-0! max-tegak:text-label! tegak:px-3!"
          aria-label="Kosongkan pesanan"
          onClick={() => setEmptying(true)}
        >
          Kosongkan
        </Button>
        <Button className="flex-col gap-0! px-1! leading-[1.2] max-tegak:min-h-12" onClick={onShowCart}>
          <b className="font-tebal">{units} menu</b>
          <JustAdded className="text-kecil font-tegas">lihat keranjang</JustAdded>
        </Button>
        {!kunciHarga && (
          <Button
            kind={maySettle ? 'garis' : 'aksi'}
            className={`px-2! tegak:px-5! ${maySettle ? '' : 'col-span-2'}`}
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
        {isEmptying && (
          <ConfirmDialog
            danger
            title="Kosongkan pesanan?"
            message={
              isResumed && currentOrderId
                ? 'Bill ini dilepas dari layar Kasir. Isinya tetap tersimpan di Open Bill.'
                : `${units} menu dihapus dari pesanan ini. Layar siap untuk pembeli berikutnya.`
            }
            confirmLabel="Ya, kosongkan"
            onCancel={() => setEmptying(false)}
            onConfirm={() => {
              clearCart();
              setEmptying(false);
            }}
          />
        )}
      </footer>
    </div>
  );
}

/** In the bar's room as long as that is free, above the buttons afterwards. */
function BarMessages({ isEmpty }: { isEmpty: boolean }) {
  const [isFree, setFree] = useState(isEmpty);
  // The touch that fills the bar also ends the message, a frame later: it mustn't jump into the menu for that.
  useEffect(() => afterNextFrame(() => setFree(isEmpty)), [isEmpty]);
  return (
    <ToastPlace className={isFree ? 'absolute inset-0 group-data-mengetik/kasir:static' : ''}>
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
      <footer inert={isStoring} className={BAR}>
        <Button className="flex-col gap-0! px-1! py-1.5" onClick={onShowCart}>
          <JustAdded className="text-kecil leading-4! font-tegas">
            {units > 0 ? 'lihat menu baru' : 'pilih menu dulu'}
          </JustAdded>
          <b className="font-tebal">{formatQty(units)} menu baru</b>
        </Button>
        <Button kind="aksi" disabled={units === 0} busy={isStoring && 'Mengirim…'} onClick={onPark}>
          Kirim ke {kitchen}
        </Button>
      </footer>
    </>
  );
}
