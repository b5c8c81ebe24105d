/*
 * Lays out the counter screen from the viewport, the shared cart and the page address. Wide
 * layouts draw menu and cart side by side; the 'tab' layout shows one at a time, with a bar to pay
 * from under the menu. Search text and scan requests live in the page, because the header writes
 * them and the grid uses them. The checkout is a separate route that reports back through address
 * parameters, which are read once, cleared, and turned into a paid panel or a saved bill.
 */
import { Lock } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useNavigate, useSearchParams } from 'react-router';
import { AllMenusButton } from '@/components/AllMenusButton';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { CountBadge } from '@/components/ui/CountBadge';
import { IconButton } from '@/components/ui/IconButton';
import { TabBar } from '@/components/ui/TabBar';
import { SearchField } from '@/components/ui/TextField';
import { useViewport } from '@/components/use-viewport';
import { cartSubtotal, countCartUnits } from '@/lib/cart-line';
import {
  cartColumnWidth,
  cashierLayoutMode,
  compactGridColumns,
  holdViewportHeight,
  isTextEntryFocused,
  type HeldViewport,
} from '@/lib/counter-layout';
import { formatRupiah } from '@/lib/money';
import { sumLineDiscounts } from '@/lib/order-totals';
import { formatQty } from '@/lib/quantity';
import { wibTimeHm } from '@/lib/time';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStoring } from '@/stores/cart-storing';
import { useCartStore } from '@/stores/cart.store';
import { CartPanel } from './CartPanel';
import { useCheckoutReadiness } from './checkout-readiness';
import { MenuGrid, type ScanRequest } from './MenuGrid';
import { OrderSettings } from './OrderSettings';
import { PaidPanel } from './PaidPanel';
import { useSaveBill } from './use-save-bill';

/** Where every sale begins: the menu beside the bill, or in turn with it. */
export function CashierPage() {
  const navigate = useNavigate();
  const { width, height } = useViewport();
  // Use this layout rather than testing the raw size: it is chosen from a height that may be held
  // while someone types.
  const layout = useHeldLayout(width, height);
  const { items, priceLevelId } = useCartStore();
  const isStoring = useCartStoring((state) => state.isStoring);
  const readiness = useCheckoutReadiness(false);
  // One saveBill serves the cart panel, the pay bar and the return from checkout. Its dialog must
  // therefore be drawn in the tabbed layout as well as the split one.
  const { saveBill, dialog } = useSaveBill();
  const { paid, closePaid } = usePaidPanel(saveBill);
  const [tab, setTab] = useState<'menu' | 'cart'>('menu');
  const [search, setSearch] = useState('');
  // A scan waits here until the grid answers. If another comes before that, n counts up from the
  // last, so the same code read twice gives n = 1 and then n = 2, two distinct requests.
  const [scan, setScan] = useState<ScanRequest | null>(null);
  const isPhone = width < 640;
  const checkout = () => void navigate('/pos/checkout');

  // Inert while the cart is being stored, so no tap on the menu can add a line halfway. A column
  // count is worked out from the width just for 'pisah-pendek'.
  const grid = (
    <div className="flex min-h-0 flex-1 flex-col" inert={isStoring}>
      <MenuGrid
        search={search}
        priceLevelId={priceLevelId}
        promotions={NO_PROMOTIONS}
        columns={layout === 'pisah-pendek' ? compactGridColumns(width) : undefined}
        scan={scan}
        onScanned={(found) => {
          // Clearing the request marks it as handled. The search text goes only when the code was
          // found; otherwise it stays in the field for the cashier to read or correct.
          setScan(null);
          if (found) setSearch('');
        }}
      />
    </div>
  );
  const cart = (
    <CartPanel
      readiness={readiness}
      isBuyerOptional={false}
      isStoring={isStoring}
      onCheckout={checkout}
      onPark={saveBill}
    />
  );
  // Null when nothing was just paid, which is what lets the split layout fall back to the cart
  // with ??.
  const paidPanel = paid && <PaidPanel orderId={paid.orderId} warning={paid.warning} onClose={closePaid} />;
  const header = (
    <header className="flex shrink-0 items-center gap-2 px-3 py-2 tegak:px-4">
      <AllMenusButton />
      {!isPhone && <OrderSettings />}
      <CounterSearch
        value={search}
        onChange={setSearch}
        onScan={(kode) => setScan((last) => ({ kode, n: (last?.n ?? 0) + 1 }))}
      />
      <IconButton label="Kunci layar" icon={<Lock />} onClick={() => useAuthStore.getState().lock()} />
    </header>
  );
  // Only 'pisah' has room for the paid panel in the cart's column beside the menu. The other
  // layouts give it the whole screen until it closes.
  if (paidPanel && layout !== 'pisah') return paidPanel;
  // Menu and cart both stay in view here, so neither tabs nor pay bar are needed. A height under
  // 480 drops the shift strip, which leaves more room for the grid.
  if (layout !== 'tab') {
    return (
      <div className="flex h-full">
        <div className="flex min-w-0 flex-1 flex-col">
          {header}
          {height >= 480 && <ShiftStrip />}
          {grid}
        </div>
        <div style={{ width: cartColumnWidth(layout, width) }} className="shrink-0">
          {paidPanel ?? cart}
        </div>
        {dialog}
      </div>
    );
  }
  // One pane at a time. "Bayar Sekarang" in the bar goes to the checkout only when readiness.ok
  // holds; otherwise it opens the cart tab, whose panel is given the same readiness.
  return (
    <div className="flex h-full flex-col">
      {header}
      {isPhone && (
        <div className="tanpa-gulir flex shrink-0 gap-2 overflow-x-auto px-3 pb-2">
          <OrderSettings />
        </div>
      )}
      {height >= 480 && <ShiftStrip />}
      <div className="shrink-0 px-3 pb-2 tegak:px-4">
        <TabBar
          label="Menu atau keranjang"
          value={tab}
          onChange={setTab}
          tabs={[
            { id: 'menu', label: 'Menu' },
            {
              id: 'cart',
              label: (
                <>
                  Keranjang <CountBadge count={countCartUnits(items)} tone="pilih" />
                </>
              ),
            },
          ]}
        />
      </div>
      {tab === 'cart' ? <div className="min-h-0 flex-1">{cart}</div> : grid}
      {tab === 'menu' && items.length > 0 && (
        <PayBar
          isStoring={isStoring}
          onShowCart={() => setTab('cart')}
          onPark={saveBill}
          onCheckout={() => (readiness.ok ? checkout() : setTab('cart'))}
        />
      )}
      {dialog}
    </div>
  );
}

// TODO(menu): the promotions that run now, applied to the cart and shown on the cards
const NO_PROMOTIONS: [] = [];

/**
 * Serves typing and scanning with one field. Each change goes to the page as search text, while
 * Enter hands the text over as a code, provided the outlet has the barcode feature on.
 */
function CounterSearch({
  value,
  onChange,
  onScan,
}: {
  value: string;
  onChange: (text: string) => void;
  onScan: (code: string) => void;
}) {
  // With no outlet loaded this is false, so Enter does nothing special and the placeholder doesn't
  // mention scanning.
  const hasScanner = useAppStore((state) => state.outlet?.fitur_barcode === 1);
  return (
    <div className="min-w-0 flex-1">
      <SearchField
        label="Cari menu"
        placeholder={hasScanner ? 'Cari atau pindai kode...' : 'Cari menu...'}
        value={value}
        onChange={onChange}
        onKeyDown={(event) => {
          // A scanner types faster than the screen draws: read what the field holds now.
          const typed = event.currentTarget.value;
          // Text of nothing but spaces is ignored. The trim is for this test alone: the code is
          // passed on just as the field holds it.
          if (hasScanner && event.key === 'Enter' && typed.trim()) onScan(typed);
        }}
      />
    </div>
  );
}

/**
 * Takes no space at all without an active shift. The opening time gets a dot for its colon, so
 * 08:30 reads 08.30, and a shift without a name is shown as "AKTIF".
 */
function ShiftStrip() {
  const shift = useActiveShiftStore((state) => state.activeShift);
  if (!shift) return null;
  // TODO(shift): lead to the drawer, the cash movements and closing the shift
  return (
    <p className="flex shrink-0 flex-wrap items-baseline gap-x-2 px-3 pb-2 text-label tegak:px-4">
      <b className="font-tebal">SHIFT {(shift.name ?? 'AKTIF').toUpperCase()}</b>
      <span className="text-tinta-2">
        Modal {formatRupiah(shift.opening_cash ?? 0)} · {wibTimeHm(shift.opened_at).replace(':', '.')}
      </span>
    </p>
  );
}

/**
 * Two rows of two buttons. When kunciHarga is set the button for paying later disappears, and the
 * pay button spans both columns to fill the gap.
 */
function PayBar({
  isStoring,
  onShowCart,
  onPark,
  onCheckout,
}: {
  isStoring: boolean;
  onShowCart: () => void;
  onPark: () => void;
  onCheckout: () => void;
}) {
  const { items, isResumed, currentOrderId, kunciHarga, clearCart } = useCartStore();
  // Emptying takes two taps: the first only opens the question, and the cart isn't touched until
  // it is confirmed. For a resumed bill that has an order id the question speaks of letting go of
  // the bill, not of deleting its lines.
  const [isEmptying, setEmptying] = useState(false);
  const units = formatQty(countCartUnits(items));
  // The amount on the cart button is the subtotal less the discounts on lines: 50000 with 5000 off
  // shows 45000.
  return (
    <div
      inert={isStoring}
      className="grid shrink-0 grid-cols-[2fr_3fr] gap-2 border-t border-garis bg-kertas px-3 py-2"
    >
      <Button kind="polos" aria-label="Kosongkan pesanan" onClick={() => setEmptying(true)}>
        Kosongkan
      </Button>
      <Button className="flex-col gap-0!" onClick={onShowCart}>
        <span className="text-kecil font-tegas">{units} menu · lihat keranjang</span>
        <Amount value={cartSubtotal(items) - sumLineDiscounts(items)} className="font-tebal" />
      </Button>
      {!kunciHarga && (
        <Button className="px-2!" onClick={onPark}>
          Bayar Nanti
        </Button>
      )}
      <Button kind="aksi" className={kunciHarga ? 'col-span-2' : ''} onClick={onCheckout}>
        Bayar Sekarang
      </Button>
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
            // The page draws this bar only while the cart has lines, so an emptied cart takes the
            // bar and this dialog away with it.
            clearCart();
            setEmptying(false);
          }}
        />
      )}
    </div>
  );
}

/**
 * Picks the layout from the width and a height that has first passed through the holding step.
 * That step is told whether a text field has focus, as an on-screen keyboard can shrink the
 * viewport just then.
 */
function useHeldLayout(width: number, height: number) {
  const [held, setHeld] = useState<HeldViewport | null>(null);
  const next = holdViewportHeight(held, width, height, isTextEntryFocused());
  // On the first render held is null, so the first comparison fails and the rest is skipped; the
  // first measurement is then stored.
  const isSame = held?.lebar === next.lebar && held.tinggi === next.tinggi && held.ditahan === next.ditahan;
  // Setting state while rendering makes React render again at once. The comparison above is what
  // ends this: without it, each render would ask for the next.
  if (!isSame) setHeld(next);
  return cashierLayoutMode(width, next.tinggi);
}

/** The checkout hands over here, by the address: a paid order, or a cart to keep for later. */
function usePaidPanel(saveBill: () => void) {
  // Three parameters matter: lunas carries the id of the paid order, peringatan a warning to show
  // with it, and simpan=bayar-nanti asks for the cart to be saved. An address with lunas=42 opens
  // the panel for order 42.
  const [params, setParams] = useSearchParams();
  const orderId = params.get('lunas');
  const isParking = params.get('simpan') === 'bayar-nanti';
  // The initial value counts on the first render only, so the panel keeps its order after the
  // effect below has wiped the address.
  const [paid, setPaid] = useState(orderId ? { orderId, warning: params.get('peringatan') } : null);
  const hasLines = useCartStore((cart) => cart.items.length > 0);
  useEffect(() => {
    // Clearing the address changes both dependencies back, so the effect runs once more; this line
    // ends that second run.
    if (!orderId && !isParking) return;
    // Replaces the history entry instead of adding one, so going back doesn't meet the same
    // instruction again. It comes before the save, which then starts with the address already
    // cleared.
    setParams({}, { replace: true });
    if (isParking) saveBill();
    // Once for what the address says, whatever is drawn meanwhile.
    // eslint-disable-next-line react/exhaustive-deps
  }, [orderId, isParking]);
  // The first line of the next sale closes it.
  if (paid && hasLines && !orderId) setPaid(null);
  return { paid, closePaid: () => setPaid(null) };
}
