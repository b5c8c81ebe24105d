/*
 * The full cart beside the menu: its lines, totals, buyer fields and the buttons to pay now or
 * later. It reads the cart store and derives from it whether a stored bill is open, whether a
 * deposit has locked the prices and whether checkout may go on; those answers choose the notices
 * and buttons. Changes to lines pass through the cancellation hook, while paying and parking are
 * left to the parent. While the parent stores, the section is inert, so the cart stays as it was
 * when the button was pressed.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { IconButton } from '@/components/ui/IconButton';
import { leadToField } from '@/components/ui/lead-to-field';
import { Notice } from '@/components/ui/Notice';
import { EmptyState } from '@/components/ui/StateMessage';
import { ToastPlace } from '@/components/ui/Toast';
import { TrashSign } from '@/components/ui/TrashSign';
import { countCartUnits } from '@/lib/order/cart-line';
import { formatRupiah } from '@/lib/money/money';
import { amountDue, depositApplied, depositLineLabel } from '@/lib/money/order-totals';
import { formatQty } from '@/lib/money/quantity';
import { guestCodeQuery } from '@/services/bills/guest-bill';
import { useCartStore } from '@/stores/cart.store';
import { useHasPermission } from '@/stores/hak-akses';
import { BuyerFields } from './BuyerFields';
import { CartLineRow } from './CartLineRow';
import { useCheckoutReadiness, type CheckoutReadiness } from '@/pages/kasir/checkout/checkout-readiness';
import { GuestBillQrPanel } from '@/pages/kasir/open-bill/GuestBillQrPanel';
import { PreOrderButton } from '@/pages/kasir/reservations/PreOrderButton';
import { TotalsRows } from '@/pages/kasir/TotalsRows';
import { useCartMoney } from '@/pages/kasir/use-cart-deposit';
import { useCartTariff, useCartTotals } from '@/pages/kasir/use-cart-totals';
import { JustAdded } from './JustAdded';
import { PayButton } from './PayButton';
import { PrintBillButton } from './PrintBillButton';
import { useNewSale } from './use-new-sale';
import { useOpenLine } from './use-open-line';
import { useWholeBillCancellation } from './use-whole-bill-cancellation';

interface CartPanelProps {
  /** The delivery partner collects the money, so the buyer may stay unnamed. */
  isBuyerOptional: boolean;
  /** No menu stands beside it, which would show the toasts. */
  isAlone: boolean;
  /**
   * Makes the whole panel inert, and also puts the busy text on the button for paying later.
   */
  isStoring: boolean;
  onCheckout: () => void;
  onPark: () => void;
}

export function CartPanel({ isBuyerOptional, isAlone, isStoring, onCheckout, onPark }: CartPanelProps) {
  // Subscribes to the whole store, so each change, even a keystroke in the note, draws the panel
  // again. The rows and BuyerFields are memoized and sit that out, as long as the functions passed
  // to the rows stay the same.
  const cart = useCartStore();
  // A missing table is treated apart from the other reasons: with kolom "tableId" the pay button
  // stays usable and no reason is shown. Other reasons disable the button and are spelled out
  // above it.
  const readiness = useCheckoutReadiness(isBuyerOptional);
  // May be missing; then the rows of totals are left out and the footer shows 0.
  const totals = useCartTotals();
  const tariff = useCartTariff();
  // The non-null assertion on currentOrderId further down rests on this test. Loosen it, and
  // GuestPhoneButton could be given null as its order.
  const isBill = cart.isResumed && cart.currentOrderId !== null;
  const billOwner = cart.customerName.trim();
  // A locked bill can only be settled: the rows lose their quantity, discount and delete controls,
  // the button for paying later goes, and the pay button takes the full width.
  const isLocked = cart.kunciHarga !== null;
  // Without this right there is no pay button, and paying later becomes the main action across
  // both columns.
  const maySettle = useHasPermission('can_settle_payment');
  const [openLine, toggleLine] = useOpenLine();
  // The lines here may be saved already, so removing and changing them goes through this hook and
  // not directly to the store as in AddToBillPanel. Its dialog must be drawn at the end of the
  // panel, or its question would never be seen.
  const { removeLine, changeQty, dialog } = useWholeBillCancellation();
  // Emptying can't be undone from here, so the bin button only opens the question, which says
  // something different for a stored bill than for an unsaved cart.
  const [isEmptying, setEmptying] = useState(false);
  // Counts units and not lines, and is shared by the header and the question about emptying, so
  // both give the same number.
  const units = formatQty(countCartUnits(cart.items));

  return (
    <section aria-label="Keranjang" className="flex h-full min-h-0 flex-col bg-kertas" inert={isStoring}>
      <header className="flex shrink-0 items-center gap-2 py-1 pr-1 pl-4">
        <h2 className="text-judul font-tebal">Keranjang</h2>
        <div className="min-w-0 flex-1 text-label text-tinta-2">
          <JustAdded>
            {/* The strip that says so scrolls away with a long bill. */}
            <span className="block truncate">
              {isBill && billOwner && `${billOwner} · `}
              {units} item
            </span>
          </JustAdded>
        </div>
        <IconButton
          label="Kosongkan keranjang"
          icon={<TrashSign />}
          disabled={cart.items.length === 0}
          onClick={() => setEmptying(true)}
        />
      </header>
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto overscroll-contain">
        {isLocked && (
          <div className="px-4 pb-2">
            <Notice tone="awas">
              Nota pesanan ber-DP. Harganya sudah dikunci saat dipesan, tinggal dilunasi. Tambahan dibuat
              sebagai nota baru.
            </Notice>
          </div>
        )}
        {isBill && <ResumedBillStrip />}
        {cart.items.length === 0 ? (
          <EmptyState message="Keranjang kosong. Silakan pilih menu dulu." />
        ) : (
          <ul>
            {cart.items.map((line) => (
              <CartLineRow
                key={line.line_id}
                line={line}
                isLocked={isLocked}
                isOpen={openLine === line.line_id}
                onToggle={toggleLine}
                onRemove={removeLine}
                onUpdateQty={changeQty}
              />
            ))}
          </ul>
        )}
        <div className="flex flex-col gap-4 px-4 py-3">
          <div className="border-t border-dashed border-garis-kuat" />
          {totals && tariff && cart.items.length > 0 && (
            <TotalsRows totals={totals} tariff={tariff} deliveryFee={cart.deliveryFee} />
          )}
          <BuyerFields isOptional={isBuyerOptional} />
          <PreOrderButton />
        </div>
      </div>
      {isAlone && <ToastPlace />}
      <footer className="shrink-0 border-t border-garis px-4 py-3 group-data-mengetik/kasir:hidden">
        <div className="flex flex-wrap items-center justify-between gap-x-2 pb-2">
          <span className="text-judul font-tebal">Total</span>
          <Amount value={totals?.total ?? 0} size="uang" className="ml-auto" />
        </div>
        <PaidBefore />
        {!readiness.ok && readiness.kolom !== 'tableId' && cart.items.length > 0 && (
          <BlockReason readiness={readiness} />
        )}
        {isBill && <GuestPhoneButton orderId={cart.currentOrderId!} />}
        <div className="grid grid-cols-[auto_1fr] gap-2">
          {!isLocked && (
            <Button
              kind={maySettle ? 'garis' : 'aksi'}
              className={maySettle ? 'px-3! lebar:px-4!' : 'col-span-2'}
              busy={isStoring && 'Menyimpan…'}
              disabled={cart.items.length === 0}
              onClick={onPark}
            >
              Bayar Nanti
            </Button>
          )}
          {maySettle && (
            <PayButton
              className={isLocked ? 'col-span-2' : 'px-2!'}
              readiness={readiness}
              disabled={isStoring || !(readiness.ok || readiness.kolom === 'tableId')}
              onPay={onCheckout}
            />
          )}
        </div>
      </footer>
      {isEmptying && (
        <ConfirmDialog
          danger
          title="Kosongkan keranjang?"
          message={
            isBill
              ? `${units} item dikeluarkan dari keranjang. Pesanan yang sudah tersimpan tidak ikut terhapus. Untuk membatalkannya, buka Denah Meja atau Open Bill lalu pilih Batalkan.`
              : `${units} item yang belum disimpan akan dihapus dari keranjang.`
          }
          confirmLabel="Ya, kosongkan"
          onCancel={() => setEmptying(false)}
          onConfirm={() => {
            // Clears the cart on this device and nothing else. When the last line goes this way,
            // BuyerFields notices it and folds itself.
            cart.clearCart();
            setEmptying(false);
          }}
        />
      )}
      {dialog}
    </section>
  );
}

/** Leads another phone of the same guests to their bill. */
function GuestPhoneButton({ orderId }: { orderId: string }) {
  // The code is fetched by order id. While it loads, or if the order has none, the button is left
  // out, so it never shows an empty code.
  const { data: code } = useQuery(guestCodeQuery(orderId));
  const [isOpen, setOpen] = useState(false);
  if (!code) return null;
  return (
    <>
      <Button size="sedang" className="mb-2 w-full px-2!" onClick={() => setOpen(true)}>
        Open Bill {code} · Hubungkan HP pembeli
      </Button>
      {isOpen && <GuestBillQrPanel orderId={orderId} onClose={() => setOpen(false)} />}
    </>
  );
}

function ResumedBillStrip() {
  const customerName = useCartStore((cart) => cart.customerName);
  // Decides the wording: new dishes join an open bill, but not one with a deposit, and each kind
  // is cancelled in a different place.
  const isLocked = useCartStore((cart) => cart.kunciHarga !== null);
  // A new purchase may first need an answer from the cashier, so the question has to be drawn
  // along with the button that begins it.
  const { begin, question } = useNewSale();
  return (
    // A phone on its side has room for two dishes: those come first, and the panel's head says whose they are.
    <div className="mx-4 mb-2 ceper:order-last flex flex-col gap-2 rounded-tombol bg-info-muda p-3 text-label text-info">
      <p>
        Sedang membuka bill {customerName.trim() || 'tersimpan'}.
        {!isLocked && ' Menu yang ditambah masuk ke bill ini.'}
      </p>
      <p className="text-kecil">
        {isLocked
          ? 'Pesanannya tetap tersimpan. Untuk membatalkan, buka menu Reservasi, tab Pesanan DP lalu pilih Batalkan.'
          : 'Pesanannya tetap tersimpan. Untuk membatalkan pesanan, buka Denah Meja atau Open Bill lalu pilih Batalkan.'}
      </p>
      <div className="grid auto-cols-fr grid-flow-col gap-2 text-tinta">
        <PrintBillButton />
        <Button size="sedang" onClick={begin}>
          Pembelian baru
        </Button>
      </div>
      {question}
    </div>
  );
}

/**
 * A reason that belongs to a field becomes a button leading there; one without a field is plain
 * text, since a tap would have nowhere to go. The panel draws this only for a cart with lines, so
 * an empty cart isn't met with a complaint.
 */
function BlockReason({ readiness: { reason, kolom } }: { readiness: CheckoutReadiness }) {
  // A phone on its side needs the room for the dishes.
  if (!kolom) return <p className="pb-2 text-label text-awas ceper:hidden">{reason}</p>;
  return (
    <button
      type="button"
      className="-mt-2 min-h-12 w-full text-left text-label text-awas underline"
      onClick={() => leadToField(kolom)}
    >
      {reason}. Ketuk untuk mengisi.
    </button>
  );
}

/** The total is the bill's; with a deposit, less of it is still to be paid. */
function PaidBefore() {
  const money = useCartMoney();
  const paid = depositApplied(money);
  // Without a deposit there is nothing to subtract, and the total above already says what is to be
  // paid.
  if (paid === 0) return null;
  return (
    <p className="flex flex-wrap justify-between gap-x-2 pb-2 text-label">
      <span className="text-tinta-2">
        {depositLineLabel(money)} {formatRupiah(paid)}
      </span>
      <b className="ml-auto">Sisa {formatRupiah(amountDue(money))}</b>
    </p>
  );
}
