import { ArrowLeft, Ellipsis, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Navigate, useNavigate, useSearchParams } from 'react-router';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { ToastPlace } from '@/components/ui/Toast';
import { formatRupiah } from '@/lib/money/money';
import { amountDue, amountDueWithTip } from '@/lib/money/order-totals';
import type { SplitPartKind } from '@/lib/money/split-payment';
import { wibDateCompact } from '@/lib/time';
import { useAppStore } from '@/stores/app.store';
import { useCartStoring } from '@/stores/cart-storing';
import { useCartStore } from '@/stores/cart.store';
import { differsFromSavedBill } from '@/stores/unsaved-changes';
import { AmountAtFoot } from './AmountAtFoot';
import { AmountsPanel } from './AmountsPanel';
import { balanceBlock } from './balance-block';
import { BillPayGate } from './BillPayGate';
import { bringIntoView } from '@/components/ui/bring-into-view';
import { pathOf } from '@/lib/shell/screens';
import { CancelSavedItemsDialog } from '@/pages/kasir/counter/CancelSavedItemsDialog';
import { CashEntry } from './CashEntry';
import { CheckoutItemList } from './CheckoutItemList';
import { CheckoutOptions } from './CheckoutOptions';
import { DebtorFields } from './DebtorFields';
import { DeliveryPanel } from './DeliveryPanel';
import { EqualSplitSheet } from './EqualSplitSheet';
import { GuestPaymentNotice } from './GuestPaymentNotice';
import { MemberBalancePaySheet } from './MemberBalancePaySheet';
import { MemberPanel } from './MemberPanel';
import { MergeBillSheet } from './MergeBillSheet';
import { MethodPicker } from './MethodPicker';
import { MixedPaymentSheet } from './MixedPaymentSheet';
import type { PaidAmounts } from './PaidPanel';
import { PaymentConfirmSheet } from './PaymentConfirmSheet';
import { TipPanel } from './TipPanel';
import { useBonApproval } from './use-bon-approval';
import { splitBlocks } from './split-blocks';
import type { PaymentInput } from '@/services/payment/process-payment';
import { useCentralCheck } from './use-central-check';
import { useCheckout } from './use-checkout';
import { OtherUnpaidBillsWarning } from '@/pages/kasir/open-bill/OtherUnpaidBillsWarning';
import { useOrderDiscount } from '@/pages/kasir/counter/use-order-discount';
import { usePayPerMenu } from './use-pay-per-menu';
import { usePaymentWay } from './use-payment-way';

type Sheet = 'konfirmasi' | 'bagi' | 'campuran' | 'saldo' | 'gabung';

export function CheckoutPage() {
  const navigate = useNavigate();
  const way = usePaymentWay();
  const { methods, kind: method, namedId } = way;
  const checkout = useCheckout(method);
  const isStoring = useCartStoring((state) => state.isStoring);
  const isEmpty = useCartStore((cart) => cart.items.length === 0);
  const isLocked = useCartStore((cart) => cart.kunciHarga !== null);
  const orderId = useCartStore((cart) => cart.currentOrderId);
  const savedBill = useCartStore((cart) => cart.savedBill);
  const isDelivery = useCartStore((cart) => cart.orderType === 'delivery');
  const isPartnered = useCartStore((cart) => cart.deliveryPartnerId !== null);
  const [sheet, setSheet] = useState<Sheet | null>(null);
  const [people, setPeople] = useState<number | null>(null);
  const [menuAnchor, setMenuAnchor] = useState<HTMLElement | null>(null);
  const [isPaid, setPaid] = useState(false);
  /** Loaded anew, a bill has to pass again: it may hold more then. */
  const [passedBill, setPassedBill] = useState<object | null>(null);
  const mayBePaid = passedBill === savedBill;
  const central = useCentralCheck(mayBePaid, checkout.setError);

  const { totals, money, cash, debtor, question } = checkout;
  const toPay = amountDueWithTip(money);
  const isAsking = question !== null || checkout.pinPad !== null;
  // A tip is no debt.
  const bon = useBonApproval(debtor.name, amountDue(money));
  const discount = useOrderDiscount();
  const perMenu = usePayPerMenu(checkout.setError, () => {
    // Another bill is on the screen now.
    way.reset();
    checkout.setTendered('');
  });
  useRequestedSheet(
    totals !== null && mayBePaid,
    { split: () => setSheet('bagi'), sebagian: perMenu.open },
    checkout.setError,
  );
  const splitKinds = methods
    .map(({ kind }) => kind)
    .filter((kind): kind is SplitPartKind => kind !== 'credit' && kind !== 'saldo');

  if (isEmpty && !isPaid) return <Navigate to={pathOf('cashier')} replace />;
  if (!totals) return <p className="p-6 text-tinta-2">Memuat konfigurasi outlet...</p>;

  const shownAmounts = ({ method: metodeBayar, received = Number(checkout.tendered) }: PaymentInput) => {
    const diterima = metodeBayar === 'cash' && received > 0 ? received : null;
    return {
      metodeBayar,
      tip: money.tip_amount,
      totalDibayar: money.total + money.tip_amount,
      diterima,
      kembalian: diterima && diterima - toPay,
    } satisfies PaidAmounts;
  };
  const pay = async (input: PaymentInput) => {
    // The cart empties before the screen has left.
    setPaid(true);
    const paid = await checkout.pay(input);
    if (!paid || paid === 'ulangi') {
      setPaid(false);
      // The photo of the proof, the parts that guests have paid and the member that was found are still good.
      if (!paid && input.method !== 'split' && input.method !== 'saldo') setSheet(null);
      return;
    }
    const warning = paid.warning ? `&peringatan=${encodeURIComponent(paid.warning)}` : '';
    // The change is on the screen before the order is read again.
    const amounts = input.method === 'split' ? undefined : shownAmounts(input);
    await navigate(`${pathOf('cashier')}?lunas=${encodeURIComponent(paid.orderId)}${warning}`, {
      replace: true,
      state: { amounts },
    });
  };
  const openStep = () => {
    checkout.setError('');
    if (method === 'cash') void pay({ method, namedId });
    else if (method === 'saldo') setSheet('saldo');
    else if (method === 'credit' && bon.isMissing) void bon.ask(() => setSheet('konfirmasi'));
    else setSheet('konfirmasi');
  };
  const noBalance = method === 'saldo' ? balanceBlock(money, orderId !== null) : '';
  const canPay =
    mayBePaid &&
    method !== null &&
    !noBalance &&
    checkout.isDepositKnown &&
    (method !== 'cash' || cash.enough) &&
    (method !== 'credit' || debtor.name.trim() !== '');
  const blocks = splitBlocks({ money, toPay, isLocked, isPartnered, ways: splitKinds.length });
  const openMixed = (count: number | null) => {
    // The menu refuses these bills, but an address can ask for the division of any.
    const block = count === null ? blocks.mix : blocks.share;
    checkout.setError(block);
    setPeople(count);
    setSheet(null);
    // The first guest's part is taken long before the last one's.
    if (!block) central.beforePayment(() => setSheet('campuran'));
  };
  const canTakeQris = !way.required && methods.some(({ kind }) => kind === 'qris');
  const openMerge = () => {
    // The bill is loaded anew afterwards.
    const isUnsaved = differsFromSavedBill(useCartStore.getState());
    checkout.setError(isUnsaved ? 'Simpan pesanannya dulu lewat Bayar Nanti, lalu gabungkan.' : '');
    if (!isUnsaved) setSheet('gabung');
  };
  const payNow = () => central.beforePayment(openStep);
  const payButton = (
    <Button
      kind="aksi"
      size="utama"
      className="w-full lebar:padat:h-full ceper:min-h-14"
      busy={isStoring ? 'Menyimpan...' : central.isAsking && 'Memeriksa...'}
      disabled={!canPay}
      onClick={payNow}
    >
      LUNAS
    </Button>
  );

  return (
    <div className="flex h-full flex-col">
      <header className="grid shrink-0 grid-cols-[1fr_auto_1fr] items-center gap-2 px-2 py-2 tegak:px-4 rendah:hidden">
        <Button
          kind="polos"
          size="sedang"
          className="min-w-12 justify-self-start px-2!"
          disabled={isStoring}
          icon={<ArrowLeft className="size-5.5" />}
          onClick={() => void navigate(pathOf('cashier'))}
        >
          <span className="max-tegak:sr-only">Kembali ke kasir</span>
        </Button>
        <div className="text-center">
          <h1 className="text-judul font-tebal">Pembayaran</h1>
          <OrderNumber isChecking={central.isAskingAside} />
        </div>
        <Button
          kind="polos"
          size="sedang"
          className="min-w-12 justify-self-end px-2!"
          disabled={isStoring}
          onClick={(event) => setMenuAnchor(event.currentTarget)}
        >
          <span className="max-tegak:sr-only">Lainnya</span> <Ellipsis className="size-5.5" aria-hidden />
        </Button>
      </header>
      <div
        inert={isStoring || central.isAsking}
        className="grid min-h-0 flex-1 grid-cols-1 content-start items-start gap-4 overflow-y-auto px-3 pb-4 tegak:grid-cols-2 tegak:px-4 lebar:grid-cols-[minmax(0,3fr)_minmax(0,3fr)_minmax(420px,5fr)] lebar:grid-rows-[auto_minmax(0,1fr)] lebar:gap-y-0 lebar:overflow-hidden lebar:*:row-start-2 lebar:*:max-h-full lebar:*:overflow-y-auto scroll-pb-28 lebar:*:scroll-pb-44"
      >
        <div className="col-span-full flex flex-col gap-2 empty:hidden max-lebar:order-first lebar:row-start-1! lebar:mb-3 lebar:overflow-visible!">
          <GuestPaymentNotice
            orderId={orderId}
            onQris={canTakeQris && method !== 'qris' ? () => way.choose('qris') : undefined}
          />
          {central.isReloaded && <ReloadedNotice onClose={central.forgetReloaded} />}
          {orderId && (
            <OtherUnpaidBillsWarning
              orderId={orderId}
              advice="Tagih juga sebelum pembeli pulang, atau gabungkan ke bill ini."
              onMerge={openMerge}
            />
          )}
        </div>
        <CheckoutItemList />
        <div className="flex flex-col gap-4">
          <MemberPanel amount={checkout.memberBase} />
          <AmountsPanel checkout={checkout} />
          {isDelivery && <DeliveryPanel fee={checkout.fee} onFee={checkout.setFee} />}
          {method !== 'credit' ? (
            <TipPanel
              tip={checkout.tip}
              onTip={checkout.setTip}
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
        {/* Whatever is chosen above it, the way on keeps its place at the foot of the money. */}
        <Panel className="flex flex-col gap-3 max-lebar:order-first max-lebar:col-span-full lebar:h-full lebar:overflow-hidden! lebar:padat:gap-2">
          <div className="flex flex-col gap-3 tegak:max-lebar:pendek:grid tegak:max-lebar:pendek:grid-cols-2 tegak:max-lebar:pendek:gap-4 lebar:-mx-1 lebar:min-h-0 lebar:flex-1 lebar:overflow-y-auto lebar:px-1">
            <div className="flex flex-col gap-3">
              <MethodPicker way={way} isStoring={isStoring} />
            </div>
            <div
              key={method}
              ref={way.isChosen ? bringIntoView : undefined}
              className="flex flex-col gap-3 empty:hidden"
            >
              {method === 'cash' && (
                <CashEntry
                  checkout={checkout}
                  toPay={toPay}
                  isStoring={isStoring}
                  isReady={mayBePaid && checkout.isDepositKnown}
                  onEnter={() => canPay && payNow()}
                  onExact={() =>
                    central.beforePayment(() => void pay({ method: 'cash', namedId, received: toPay }))
                  }
                />
              )}
              {method === 'credit' && <DebtorFields debtor={debtor} onChange={checkout.setDebtor} />}
              {noBalance && <Notice tone="awas">{noBalance}</Notice>}
            </div>
          </div>
          {checkout.error && !sheet && (
            // On narrow screens the cashier may have scrolled on to the tip, and would see nothing happen.
            <div ref={bringIntoView}>
              <Notice tone="bahaya">{checkout.error}</Notice>
            </div>
          )}
          {/* In low windows beside each other. */}
          <div className="flex flex-col gap-3 empty:hidden lebar:padat:flex-row lebar:padat:items-stretch">
            <div className="empty:hidden max-lebar:ceper:hidden lebar:padat:flex-3 lebar:padat:empty:block">
              {method && !noBalance && <AmountAtFoot method={method} cash={cash} due={toPay} />}
            </div>
            <div className="max-lebar:hidden lebar:padat:flex-2">{payButton}</div>
          </div>
        </Panel>
      </div>
      <ToastPlace />
      <footer className="flex shrink-0 items-center gap-4 border-t border-garis bg-kertas px-3 py-2 ceper:gap-3 lebar:hidden">
        <div className="shrink-0">
          <p className="text-kecil text-tinta-2">TOTAL</p>
          <Amount value={toPay} size="judul" />
        </div>
        {/* Beside the keyboard there is no other place for it. */}
        {method === 'cash' && cash.enough && (
          <div className="hidden shrink-0 text-baik ceper:block">
            <p className="text-kecil">Kembalian</p>
            <Amount value={cash.change} size="judul" />
          </div>
        )}
        {payButton}
      </footer>

      {menuAnchor && (
        <CheckoutOptions
          anchor={menuAnchor}
          splitBlock={blocks.share}
          mixBlock={blocks.mix}
          balanceBlock={
            !orderId
              ? 'Simpan jadi Bayar Nanti dulu.'
              : way.required
                ? 'Pesanan mitra antar dibayar lewat aplikasinya.'
                : ''
          }
          onClose={() => setMenuAnchor(null)}
          onSplit={() => setSheet('bagi')}
          onMix={() => openMixed(null)}
          onPart={perMenu.open}
          onMerge={openMerge}
          onDiscount={discount.openDiscount}
          onVoucher={discount.openVoucher}
          onBalance={() => way.choose('saldo')}
        />
      )}
      {sheet === 'bagi' && (
        <EqualSplitSheet
          total={toPay}
          onCancel={() => setSheet(null)}
          onConfirm={openMixed}
          onPayPerMenu={
            orderId && !isLocked
              ? () => {
                  setSheet(null);
                  perMenu.open();
                }
              : undefined
          }
        />
      )}
      {sheet === 'campuran' && (
        <MixedPaymentSheet
          isAside={isAsking || central.dialog !== null || !mayBePaid}
          bill={toPay}
          methods={splitKinds}
          people={people}
          isSaving={isStoring || central.isAsking}
          error={checkout.error}
          onCancel={() => setSheet(null)}
          onPaid={(parts) => central.beforePayment(() => void pay({ method: 'split', parts }))}
        />
      )}
      {sheet === 'gabung' && orderId && <MergeBillSheet orderId={orderId} onClose={() => setSheet(null)} />}
      {sheet === 'saldo' && !isAsking && (
        <MemberBalancePaySheet
          tagihan={amountDue(money)}
          saving={isStoring}
          error={checkout.error}
          onCancel={() => setSheet(null)}
          onConfirm={(balance) => void pay({ method: 'saldo', balance })}
        />
      )}
      {sheet === 'konfirmasi' && !isAsking && method && method !== 'cash' && method !== 'saldo' && (
        <PaymentConfirmSheet
          method={method}
          amount={toPay}
          tip={money.tip_amount}
          partner={way.required?.partner}
          isSaving={isStoring}
          error={checkout.error}
          onCancel={() => setSheet(null)}
          onConfirm={(proof) => {
            if (method !== 'credit' || !bon.isMissing) {
              return void pay({ method, namedId, proof, bonApprovedBy: bon.approverId });
            }
            // The bill or the outlet's rule has changed under the open sheet.
            setSheet(null);
            checkout.setError('Bon di outlet ini wajib disetujui owner. Minta owner mengetik PIN-nya.');
          }}
        />
      )}
      {orderId && !mayBePaid && (
        <BillPayGate
          key={orderId}
          orderId={orderId}
          onPassed={() => setPassedBill(savedBill)}
          onBack={() => void navigate(pathOf('cashier'))}
        />
      )}
      {central.dialog}
      {bon.pinPad}
      {discount.dialog}
      {perMenu.dialog}
      {question && orderId && (
        <CancelSavedItemsDialog
          lines={question.lines}
          orderId={orderId}
          onBack={() => checkout.setQuestion(null)}
          onAgree={(cancellation) => {
            checkout.setQuestion(null);
            void pay({ ...question.input, cancellation });
          }}
        />
      )}
      {checkout.pinPad}
    </div>
  );
}

/** Lists of open bills lead here to divide one at once. */
function useRequestedSheet(
  isReady: boolean,
  sheets: Readonly<Record<string, () => void>>,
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
    else sheets[wanted]?.();
    // Once for what the address says, whatever is drawn meanwhile.
    // eslint-disable-next-line react/exhaustive-deps
  }, [wanted, isSaved, isReady]);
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
    <p className="text-label text-tinta-2">
      {isChecking
        ? 'Memeriksa bill di pusat…'
        : `No. nota: ${saved ?? `${code || 'T1'}-${wibDateCompact()}-####`}`}
    </p>
  );
}
