import { ArrowLeft, Ellipsis, X } from 'lucide-react';
import { useLayoutEffect, useState } from 'react';
import { Navigate } from 'react-router';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { Notice } from '@/components/ui/Notice';
import { noteNextScreen } from '@/components/ui/stray-clicks';
import { ToastPlace } from '@/components/ui/Toast';
import { useViewport } from '@/components/use-viewport';
import { formatRupiah } from '@/lib/money/money';
import { pathOf } from '@/lib/shell/screens';
import { wibDateCompact } from '@/lib/time';
import { OtherUnpaidBillsWarning } from '@/pages/kasir/open-bill/OtherUnpaidBillsWarning';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';
import { AmountsPanel } from './AmountsPanel';
import { CheckoutItemList } from './CheckoutItemList';
import { CheckoutQuestion } from './CheckoutQuestion';
import { DeliveryPanel } from './DeliveryPanel';
import { GuestPaymentNotice } from './GuestPaymentNotice';
import { MemberPanel } from './MemberPanel';
import { MoneyPanel } from './MoneyPanel';
import { TipPanel } from './TipPanel';
import { useCheckoutFlow, type CheckoutFlow } from './use-checkout-flow';

const AT_ONCE = { atOnce: true };

/**
 * Leaves for the counter as long as there is no sale. A start of the app brings one back after its screen, and only a
 * checkout that opens then goes on with its payment.
 */
export function CheckoutPage() {
  const hasSale = useCartStore((cart) => cart.items.length > 0 || cart.savedBill !== null);
  const [isOpen, setOpen] = useState(hasSale);
  if (hasSale && !isOpen) setOpen(true);
  return isOpen ? <Checkout /> : <Navigate to={pathOf('cashier')} replace state={AT_ONCE} />;
}

/** The order, what it costs, and the money, side by side or below each other. */
function Checkout() {
  const flow = useCheckoutFlow();
  const { checkout, way, toPay, isStoring } = flow;
  const { isLargeTablet } = useViewport();
  const isEmpty = useCartStore((cart) => cart.items.length === 0);
  // A bill's button in a list may lie where the exact money ends the sale.
  useLayoutEffect(noteNextScreen, []);

  // Its guest may have paid: nobody leaves without a word of that.
  if (flow.hasLostDishes) return <CheckoutQuestion flow={flow} />;
  if (isEmpty && !flow.isPaid) return <Navigate to={pathOf('cashier')} replace />;
  if (!checkout.totals) return <p className="p-6 text-tinta-2">Memuat konfigurasi outlet...</p>;

  const payButton = (
    <Button
      kind="aksi"
      size="utama"
      className="w-full lebar:padat:h-full lebar:padat:not-pendek:min-h-22 ceper:min-h-14"
      busy={isStoring ? 'Menyimpan...' : flow.till.isChecking && 'Memeriksa...'}
      disabled={!flow.canPay}
      onClick={flow.payNow}
    >
      LUNAS
    </Button>
  );
  return (
    <div className="flex h-full flex-col">
      <CheckoutHeader flow={flow} hasToasts={isLargeTablet} />
      <div
        inert={isStoring || flow.till.isChecking}
        className="grid min-h-0 flex-1 grid-cols-1 content-start items-start gap-4 overflow-y-auto px-3 pb-4 tegak:grid-cols-2 tegak:px-4 lebar:grid-cols-[minmax(0,3fr)_minmax(0,3fr)_minmax(420px,5fr)] lebar:grid-rows-[minmax(0,1fr)_auto] lebar:gap-y-0 lebar:overflow-hidden lebar:*:row-start-1 lebar:*:max-h-full lebar:*:overflow-y-auto scroll-pb-28 lebar:*:scroll-pb-44"
      >
        {isLargeTablet && (
          <BillNotices flow={flow} className="col-span-2 row-start-2! mt-3 overflow-visible!" />
        )}
        <CheckoutItemList />
        <AmountsColumn flow={flow} />
        <MoneyPanel flow={flow} payButton={payButton} />
      </div>
      {!isLargeTablet && (
        <BillNotices
          flow={flow}
          className="max-h-[35dvh] shrink-0 overflow-y-auto px-3 py-2 ceper:max-h-[25dvh] rendah:hidden"
        />
      )}
      {!isLargeTablet && <ToastPlace />}
      <footer className="flex shrink-0 items-center gap-4 border-t border-garis bg-kertas px-3 py-2 ceper:gap-3 lebar:hidden">
        <div className="flex max-w-3/5 shrink-0 flex-wrap gap-x-3">
          <div>
            <p className="text-kecil text-tinta-2">TOTAL</p>
            <Amount value={toPay} size="judul" />
          </div>
          {/* Beside the keyboard there is no other place for it. */}
          {way.kind === 'cash' && checkout.cash.enough && (
            <div className="hidden text-baik ceper:block">
              <p className="text-kecil">Kembalian</p>
              <Amount value={checkout.cash.change} size="judul" />
            </div>
          )}
        </div>
        {payButton}
      </footer>
      <CheckoutQuestion flow={flow} />
      {flow.whoseBill}
    </div>
  );
}

function CheckoutHeader({
  flow: { isStoring, central, leave, open },
  hasToasts,
}: {
  flow: CheckoutFlow;
  /** Where the button that ends the sale stands at the foot, they would push it away. */
  hasToasts: boolean;
}) {
  const title = (
    <div className="text-center">
      <h1 className="text-judul font-tebal">Pembayaran</h1>
      <OrderNumber isChecking={central.isAskingAside} />
    </div>
  );
  return (
    <header className="grid shrink-0 grid-cols-[1fr_auto_1fr] lebar:grid-cols-[minmax(max-content,1fr)_auto_minmax(max-content,1fr)] items-center gap-2 px-2 py-2 tegak:px-4 ceper:py-0 rendah:hidden">
      <Button
        kind="polos"
        size="sedang"
        className="min-w-12 justify-self-start px-2!"
        disabled={isStoring}
        icon={<ArrowLeft className="size-5.5" />}
        onClick={leave}
      >
        <span className="max-tegak:sr-only">Kembali ke kasir</span>
      </Button>
      {hasToasts ? (
        <div className="-my-4">
          <ToastPlace>{title}</ToastPlace>
        </div>
      ) : (
        title
      )}
      <Button
        kind="polos"
        size="sedang"
        className="min-w-12 justify-self-end px-2!"
        disabled={isStoring}
        onClick={(event) => open({ is: 'pilihan', anchor: event.currentTarget })}
      >
        <span className="max-tegak:sr-only">Lainnya</span> <Ellipsis className="size-5.5" aria-hidden />
      </Button>
    </header>
  );
}

/** What must be known before any money is taken. It comes at any moment, so it stands where it pushes nothing away. */
function BillNotices({ flow, className }: { flow: CheckoutFlow; className: string }) {
  const { orderId, central, isStoring, openMerge } = flow;
  return (
    <div
      inert={isStoring || flow.till.isChecking}
      className={`flex flex-col gap-2 empty:hidden ${className}`}
    >
      {orderId && flow.isReady && <GuestPaymentNotice orderId={orderId} flow={flow} />}
      {central.isReloaded && <ReloadedNotice onClose={central.forgetReloaded} />}
      {orderId && <OtherUnpaidBillsWarning orderId={orderId} onMerge={openMerge} />}
    </div>
  );
}

/** Who buys, what it costs, and what comes on top. */
function AmountsColumn({ flow: { checkout, way, member } }: { flow: CheckoutFlow }) {
  const isDelivery = useCartStore((cart) => cart.orderType === 'delivery');
  return (
    <div className="flex flex-col gap-4">
      <MemberPanel amount={checkout.memberBase} member={member} />
      <AmountsPanel checkout={checkout} />
      {isDelivery && <DeliveryPanel />}
      {way.kind !== 'credit' ? (
        <TipPanel
          tip={checkout.tip}
          onTip={checkout.setTip}
          servedBy={checkout.servedBy}
          waiterId={checkout.waiterId}
          onWaiter={checkout.setWaiterId}
        />
      ) : (
        Number(checkout.tip) > 0 && (
          <Notice tone="awas">
            Tip {formatRupiah(Number(checkout.tip))} tidak ikut masuk bon. Terima tunai terpisah.
          </Notice>
        )
      )}
    </div>
  );
}

function ReloadedNotice({ onClose }: { onClose: () => void }) {
  return (
    <Notice
      tone="info"
      action={<IconButton label="Tutup" icon={<X />} className="-my-2" onClick={onClose} />}
    >
      Bill sudah dimuat ulang dari pusat. Periksa totalnya lagi sebelum menerima uang.
    </Notice>
  );
}

/** A new sale gets its number when it is paid. */
function OrderNumber({ isChecking }: { isChecking: boolean }) {
  const code = useAppStore((state) => state.settings.device_code);
  const saved = useCartStore((cart) => cart.savedBill?.number);
  return (
    <p className="text-label text-tinta-2 max-tegak:ceper:hidden">
      {isChecking
        ? 'Memeriksa bill di pusat…'
        : `No. nota: ${saved ?? `${code || 'T1'}-${wibDateCompact()}-####`}`}
    </p>
  );
}
