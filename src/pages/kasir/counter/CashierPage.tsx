import { Clock } from 'lucide-react';
import {
  Activity,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
  type SyntheticEvent,
} from 'react';
import { Link, useNavigate } from 'react-router';
import { AllMenusButton } from '@/components/AllMenusButton';
import { PendingMoneyWarning } from '@/components/PendingMoneyWarning';
import { SyncButton } from '@/components/SyncButton';
import { KitchenPrintAlerts } from '@/components/KitchenPrintAlerts';
import { LockButton } from '@/components/LockButton';
import { OpenDrawerButton } from '@/components/OpenDrawerButton';
import { UnpaidOrdersBanner } from '@/components/UnpaidOrders';
import { CountBadge } from '@/components/ui/CountBadge';
import { TabBar } from '@/components/ui/TabBar';
import { ToastPlace } from '@/components/ui/Toast';
import { noteNextScreen } from '@/components/ui/stray-clicks';
import { useViewport } from '@/components/use-viewport';
import { countCartUnits, countNewCartUnits } from '@/lib/order/cart-line';
import {
  cartColumnWidth,
  cashierLayoutMode,
  compactGridColumns,
  holdViewportHeight,
  type HeldViewport,
  SHORT_HEIGHT,
} from '@/lib/shell/counter-layout';
import { formatRupiah } from '@/lib/money/money';
import { pathOf } from '@/lib/shell/screens';
import { isTextEntryFocused } from '@/lib/text-entry';
import { formatClockOrDay } from '@/lib/time';
// Wanted only after the first order, when the line may have broken off: without them the kitchen gets no paper, and nobody
// is told.
import '@/services/kitchen/kitchen-reprint';
import '@/services/kitchen/outside-orders';
import '@/services/kitchen/owed-prints';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useCartStoring } from '@/stores/cart-storing';
import { useCartStore } from '@/stores/cart.store';
import { AddToBillPanel } from './AddToBillPanel';
import { AddToBillStrip, OpenBillStrip } from './BillStrips';
import { CartPanel } from './CartPanel';
import { AddToBillBar, CounterPayBar } from './CounterPayBar';
import { CounterSearch } from './CounterSearch';
import { EmptyOrderButton } from './EmptyOrderButton';
import { HEADER_CONTROL } from './HeaderSelect';
import { JustAddedAnnouncement } from './JustAdded';
import { DensityButtons } from './menu-density';
import { setMenuSearch, useMenuSearch } from './menu-search';
import { MenuGrid } from './MenuGrid';
import { OrderSettings } from './OrderSettings';
import { OrderSettling } from './OrderSettling';
import { PaidPanel } from '@/pages/kasir/checkout/PaidPanel';
import { ScannedArticles } from './ScannedArticles';
import { TableChoice } from './TableChoice';
import { useCounterTab, type CounterTab } from './use-counter-tab';
import { usePromotionStrip } from './PromotionStrip';
import { useRunningPromotions } from './use-running-promotions';
import { useLeaveAddToBill } from './use-leave-add-to-bill';
import { usePaidPanel } from '@/pages/kasir/checkout/use-paid-panel';
import { useSalePartner } from '@/pages/kasir/checkout/use-sale-partner';
import { useSaveBill } from './use-save-bill';
import { WrongDateNotice } from './WrongDateNotice';

const CRAMPED_HEIGHT = 600;

/** Where every sale begins: the menu beside the bill, or in turn with it. */
export function CashierPage() {
  const navigate = useNavigate();
  const { width, height } = useViewport();
  const { layout, isTyping } = useHeldLayout(width, height);
  const isFinding = useIsFinding(isTyping);
  const isAdding = useCartStore((cart) => cart.modeTambah !== null);
  const priceLevelId = useCartStore((cart) => cart.priceLevelId);
  const outletId = useAppStore((state) => state.outlet?.id);
  const isStoring = useCartStoring((state) => state.isSlow);
  const { isBuyerOptional } = useSalePartner();
  const [tab, setTab] = useCounterTab();
  const { saveBill, dialog } = useSaveBill({ onKept: () => setTab('menu') });
  const { leave, question } = useLeaveAddToBill();
  // A dish comes up where a table or a bill was tapped.
  useLayoutEffect(noteNextScreen, [isAdding]);
  const { paid, closePaid } = usePaidPanel(saveBill);
  // After a payment the change comes first, and then all that stands beside it.
  const isWhole = useDeferredValue(true, paid === null);
  useEffect(() => () => setMenuSearch(''), []);
  const promotions = useRunningPromotions();
  const { promoButton, promoStrip } = usePromotionStrip(promotions);
  const checkout = () => {
    // The second of two quick taps would put the checkout into the history twice, and the way back end there.
    if (location.hash === `#${pathOf('checkout')}`) return;
    useCartStore.getState().reprice();
    void navigate(pathOf('checkout'));
  };
  const isPhone = width < 640;
  // The height belongs to the menu then: what isn't needed at every dish scrolls away with it.
  const isShort = height < SHORT_HEIGHT;
  const isLow = isPhone || isShort;
  const isLying = isLow && !isPhone;
  const isTabs = layout === 'tab';
  const showsMenu = !isTabs || tab === 'menu';
  const showsCart = !isTabs || tab === 'cart';
  // The change is all there is to see then.
  const isPaidAlone = paid !== null && layout !== 'pisah';
  const bar = { isStoring, onShowCart: () => setTab('cart'), onPark: saveBill };

  const settings = useMemo(
    () =>
      !isAdding && (
        <div
          className={`tanpa-gulir -my-1 flex min-w-0 gap-2 overflow-x-auto py-1 ${isLow ? 'group-data-mencari/kasir:hidden' : ''} ${isLying ? 'flex-1' : ''}`}
          inert={isStoring}
        >
          <OrderSettings />
          {promoButton}
          {isShort && <ShiftLink />}
          {isLow && showsMenu && <DensityButtons />}
        </div>
      ),
    [isAdding, isStoring, isShort, isLow, isLying, showsMenu, promoButton],
  );
  const reminder = useMemo(
    () =>
      !isAdding && (
        <div
          className={`group-data-mencari/kasir:hidden ${isLying ? 'contents' : 'shrink-0 px-3 pb-2 empty:hidden tegak:px-4'}`}
        >
          <WrongDateNotice />
          <UnpaidOrdersBanner outletId={outletId} sharesRow={isLying} />
        </div>
      ),
    [isAdding, isLying, outletId],
  );
  const aboveMenu = useMemo(
    () =>
      isLow &&
      showsMenu && (
        <div className="-mx-3 flex flex-col gap-2 pb-2 *:px-3 tegak:-mx-4 tegak:*:px-4">
          <PendingMoneyWarning aboveMenu className="group-data-mencari/kasir:hidden" />
          {isLying ? (
            // Each in a row of its own, they would leave no dish whole.
            <div className="flex flex-wrap items-center gap-2 empty:hidden">
              {settings}
              {reminder}
            </div>
          ) : (
            <>
              {settings}
              {!isShort && <ShiftStrip isPhone />}
              {reminder}
            </>
          )}
        </div>
      ),
    [isLow, isLying, isShort, showsMenu, settings, reminder],
  );
  const menu = (
    <div className="flex min-h-0 flex-1 flex-col" inert={isStoring}>
      <MenuGrid
        priceLevelId={priceLevelId}
        promotions={promotions}
        columns={layout === 'pisah-pendek' ? compactGridColumns(width) : undefined}
        above={aboveMenu}
      />
      {isTabs ? promoStrip : <ToastPlace>{promoStrip}</ToastPlace>}
    </div>
  );
  const cart = isAdding ? (
    <AddToBillPanel isAlone={isTabs} isStoring={isStoring} onSend={saveBill} onLeave={leave} />
  ) : (
    <CartPanel
      isAlone={isTabs}
      isBuyerOptional={isBuyerOptional}
      isStoring={isStoring}
      onCheckout={checkout}
      onPark={saveBill}
    />
  );
  const paidPanel = paid && <PaidPanel {...paid} isAlone={isPaidAlone} onClose={closePaid} />;

  const head = (
    <>
      <h1 className="sr-only">Kasir</h1>
      <JustAddedAnnouncement />
      {!isLow && <PendingMoneyWarning aboveMenu className="px-4 pt-2 group-data-mencari/kasir:hidden" />}
      <header
        className={`flex shrink-0 items-center gap-2 px-3 py-1.5 tegak:px-4 tegak:py-2 ${showsMenu ? '' : 'max-tegak:hidden group-data-mengetik/kasir:hidden'}`}
      >
        <AllMenusButton />
        {!isLow && settings}
        <CounterSearch isHidden={!showsMenu} />
        <SyncButton compact onlyLinked />
        <LockButton compact />
      </header>
      {isTabs &&
        showsMenu &&
        (isAdding ? (
          <AddToBillStrip isStoring={isStoring} onLeave={leave} />
        ) : (
          <OpenBillStrip isStoring={isStoring} />
        ))}
      {!isLow && <ShiftStrip />}
      {!isLow && reminder}
    </>
  );
  // Menu and bill keep their places in every layout, so that turning the tablet closes nothing: upright
  // it shows the one that was touched last.
  return (
    <>
      <div
        data-mengetik={(layout !== 'pisah' && isTyping) || undefined}
        data-mencari={(layout !== 'pisah' && (isTyping || (isFinding && showsMenu))) || undefined}
        data-promo={promoStrip ? '' : undefined}
        onPointerDownCapture={holdWhileStoring}
        onClickCapture={holdWhileStoring}
        onKeyDownCapture={holdWhileStoring}
        className={`group/kasir flex h-full ${isTabs ? 'flex-col' : ''}`}
      >
        {!isPaidAlone && isWhole && (
          <div
            className={`flex min-h-0 min-w-0 flex-col ${showsMenu ? 'flex-1' : 'shrink-0'}`}
            onPointerDownCapture={isTabs ? undefined : () => setTab('menu')}
          >
            {head}
            {isTabs && (
              <div className="flex shrink-0 items-end gap-2 px-3 pb-1 tegak:px-4 tegak:pb-2">
                <div className="min-w-0 flex-1">
                  <CounterTabs value={tab} onChange={setTab} isAdding={isAdding} />
                </div>
                {isPhone && showsMenu && !isAdding && <EmptyOrderButton isSign disabled={isStoring} />}
              </div>
            )}
            {isLow && !showsMenu && <div className="px-3 py-1">{settings}</div>}
            <Activity mode={showsMenu ? 'visible' : 'hidden'}>{menu}</Activity>
            {/* They come at any moment: above the menu, they would put another dish under the finger. */}
            <KitchenPrintAlerts
              brief={isLow}
              className="px-3 py-2 tegak:px-4 ceper:py-1 group-data-mengetik/kasir:hidden"
            />
            {isTabs && showsMenu && isAdding && <AddToBillBar {...bar} />}
            {isTabs && showsMenu && !isAdding && (
              <CounterPayBar {...bar} isBuyerOptional={isBuyerOptional} onCheckout={checkout} />
            )}
          </div>
        )}
        <Activity mode={showsCart || isPaidAlone ? 'visible' : 'hidden'}>
          <div
            style={isTabs || isPaidAlone ? undefined : { width: cartColumnWidth(layout, width) }}
            className={isTabs || isPaidAlone ? 'min-h-0 min-w-0 flex-1' : 'ml-auto shrink-0'}
            onPointerDownCapture={isTabs || paid ? undefined : () => setTab('cart')}
          >
            {paidPanel ?? cart}
          </div>
        </Activity>
      </div>
      {dialog}
      {question}
      <TableChoice onPay={checkout} />
      <ScannedArticles
        priceLevelId={priceLevelId}
        isBillAsked={dialog !== null}
        onNext={() => isPaidAlone && closePaid()}
      />
      {!isPaidAlone && isWhole && <OrderSettling />}
    </>
  );
}

/**
 * What is added while the cart is being stored would go with it. Parts that are `inert` say so, too, but the browser
 * styles them anew for it: they are so only where the storing takes long.
 */
function holdWhileStoring(event: SyntheticEvent): void {
  const { isStoring, isSlow } = useCartStoring.getState();
  // Questions stand elsewhere in the page, though React passes their events through here.
  if (!isStoring || isSlow || !event.currentTarget.contains(event.target as Node)) return;
  event.preventDefault();
  event.stopPropagation();
}

function CounterTabs({
  value,
  onChange,
  isAdding,
}: {
  value: CounterTab;
  onChange: (tab: CounterTab) => void;
  isAdding: boolean;
}) {
  const units = useCartStore((cart) => (isAdding ? countNewCartUnits : countCartUnits)(cart.items));
  return (
    <TabBar
      look="garis"
      label="Menu atau keranjang"
      value={value}
      onChange={onChange}
      tabs={[
        { id: 'menu', label: 'Menu' },
        {
          id: 'cart',
          label: (
            <>
              {isAdding ? 'Tambahan' : 'Keranjang'} <CountBadge count={units} tone="pilih" />
            </>
          ),
        },
      ]}
    />
  );
}

/** Where the strip below the header has no room. */
function ShiftLink() {
  const shiftId = useActiveShiftStore((state) => state.activeShift?.id);
  if (!shiftId) return null;
  return (
    <Link to={pathOf('shiftSummary', shiftId)} className={HEADER_CONTROL}>
      <Clock aria-hidden />
      Shift
    </Link>
  );
}

function ShiftStrip({ isPhone = false }: { isPhone?: boolean }) {
  const shift = useActiveShiftStore((state) => state.activeShift);
  if (!shift) return null;
  return (
    <div className="flex shrink-0 items-center justify-between gap-2 text-label tegak:px-4 tegak:pt-1 tegak:pb-3 group-data-mencari/kasir:hidden">
      <Link to={pathOf('shiftSummary', shift.id)} className="flex flex-wrap items-baseline gap-x-2">
        <b className="font-tebal">SHIFT {(shift.name ?? 'AKTIF').toUpperCase()}</b>
        <span className="text-tinta-2 max-tegak:text-kecil">
          Modal {formatRupiah(shift.opening_cash)} · {formatClockOrDay(shift.opened_at)}
        </span>
      </Link>
      <span className="flex shrink-0 items-center gap-4 max-tegak:gap-2">
        <OpenDrawerButton size={isPhone ? 'tanda' : 'kecil'} shiftId={shift.id} />
        <Link to={pathOf('cashMovements')} className="-my-2 px-1 py-3.5 font-tegas">
          Kas
        </Link>
        <Link to={pathOf('closeShift')} className="-my-2 px-1 py-3.5 font-tegas">
          Tutup Shift
        </Link>
      </span>
    </div>
  );
}

/** The layout, and whether a keyboard leaves it so little room that only what is typed counts. */
function useHeldLayout(width: number, height: number) {
  const [held, setHeld] = useState<HeldViewport | null>(null);
  const next = holdViewportHeight(held, width, height, isTextEntryFocused());
  const isSame = held?.lebar === next.lebar && held.tinggi === next.tinggi && held.ditahan === next.ditahan;
  if (!isSame) setHeld(next);
  const isTyping = next.ditahan && height < CRAMPED_HEIGHT;
  useLayoutEffect(() => {
    if (isTyping) document.activeElement?.scrollIntoView({ block: 'nearest' });
  }, [isTyping]);
  return { layout: cashierLayoutMode(width, next.tinggi), isTyping };
}

/**
 * A tap on what was found closes the keyboard. What then came back above the menu would put another dish under
 * the finger, so it waits until the search is emptied.
 */
function useIsFinding(isTyping: boolean): boolean {
  const [wasFinding, setFinding] = useState(isTyping);
  // Only then: elsewhere the first letter would draw the whole screen anew.
  const isSearched = useMenuSearch(({ typed }) => wasFinding && typed !== '');
  const isFinding = isTyping || (wasFinding && isSearched);
  if (isFinding !== wasFinding) setFinding(isFinding);
  return isFinding;
}
