/*
 * Draws one cart line as a button with quantity, dish, extras and price, and below it, when open,
 * the controls to change it. The row holds no copy of the line: quantity and removal go up to the
 * panel by callback, while note and discount go directly to the cart store, and both come back as
 * a new line prop. Which controls appear depends on whether the line is a promo gift, is locked by
 * a deposit, or is sold by measure. Short-lived state, such as an open note field or a half-typed
 * measure, lives in the controls and is gone when the row closes.
 */
import { BadgePercent, Pencil, X } from 'lucide-react';
import { memo, useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { IconButton } from '@/components/ui/IconButton';
import { NextFrame } from '@/components/ui/next-frame';
import { StateTag } from '@/components/ui/StateTag';
import { Stepper } from '@/components/ui/Stepper';
import { TextField } from '@/components/ui/TextField';
import { showToast } from '@/components/ui/Toast';
import { TrashSign } from '@/components/ui/TrashSign';
import { isSavedLine, type CartLine } from '@/lib/order/cart-line';
import { PESAN_TANPA_HAK_DISKON } from '@/lib/people/hak-akses';
import { dishToApprove } from '@/lib/order/to-approve';
import { formatRupiah } from '@/lib/money/money';
import { afterDiscount } from '@/lib/money/order-totals';
import {
  formatQty,
  formatQtyTimesSign,
  formatQtyUnit,
  parseQuantityText,
  priceTimesQty,
} from '@/lib/money/quantity';
import { useCartStore } from '@/stores/cart.store';
import { useHasPermission } from '@/stores/hak-akses';
import { useOffers } from '@/stores/offers.store';
import { LineDiscount } from './LineDiscount';
import { ManualDiscountDialog } from './ManualDiscountDialog';
import { TechnicianSelect } from './TechnicianSelect';

/**
 * One line of the bill. The one that was touched opens and shows what can be done with it. A change of
 * one line draws only that line again, so the functions given must stay the same.
 */
export const CartLineRow = memo(function CartLineRow({
  line,
  isOpen,
  isLocked,
  onToggle,
  onRemove,
  onUpdateQty,
}: {
  line: CartLine;
  isOpen: boolean;
  /** A deposit has locked the prices. */
  isLocked: boolean;
  /**
   * Takes the line's id, so the panel can give one and the same function to all rows instead of a
   * new closure for each, which would defeat the memo.
   */
  onToggle: (lineId: string) => void;
  onRemove: (lineId: string) => void;
  onUpdateQty: (lineId: string, quantity: number) => void;
}) {
  // The amount before discount. With a gross of 20000 and a discount of 5000, the reduced amount
  // is shown with 20000 struck through beneath it; with no discount the gross stands alone.
  const gross = priceTimesQty(line.unit_price, line.quantity);
  const discount = line.discount?.amount ?? 0;
  return (
    <li data-baris={line.line_id} className={isOpen ? 'bg-baki' : ''}>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => onToggle(line.line_id)}
        className="grid min-h-12 w-full grid-cols-[auto_minmax(0,1fr)_auto] content-center gap-x-2 px-4 py-2 text-left text-label"
      >
        <b className="min-w-7 font-tebal">{formatQtyTimesSign(line.quantity, line.satuan)}</b>
        <span className="min-w-0 font-tegas wrap-anywhere">
          {line.name}
          {line.modifiers.map(({ option_id, option_name, price }) => (
            <span key={option_id} className="block text-kecil font-biasa text-tinta-2">
              + {option_name}
              {price > 0 && ` (${formatRupiah(price)})`}
            </span>
          ))}
          {line.notes && <i className="block text-kecil font-biasa text-tinta-2">{line.notes}</i>}
          <LineDiscount discount={line.discount} />
        </span>
        <span className="text-right">
          <Amount value={afterDiscount(gross, discount)} size="baris" className="font-tebal" />
          {discount > 0 && (
            <span className="block text-kecil">
              <Amount value={gross} size="baris" struck className="text-kecil font-biasa" />
            </span>
          )}
        </span>
      </button>
      {isOpen && (
        <NextFrame room="h-15">
          <LineActions
            line={line}
            isLocked={isLocked}
            onRemove={() => onRemove(line.line_id)}
            onUpdateQty={(quantity) => onUpdateQty(line.line_id, quantity)}
          />
        </NextFrame>
      )}
    </li>
  );
});

function LineActions({
  line,
  isLocked,
  onRemove,
  onUpdateQty,
}: {
  line: CartLine;
  isLocked: boolean;
  onRemove: () => void;
  onUpdateQty: (quantity: number) => void;
}) {
  // Read once with getState and not subscribed, because only the actions are wanted. The line
  // itself comes in by props, so changes to other lines don't draw these controls again.
  const { updateItemNote, setItemDiscount, clearItemDiscount } = useCartStore.getState();
  // Only the visibility of the field is kept here. The note is written to the cart at each
  // keystroke, so closing the field or the row loses nothing.
  const [isNoting, setNoting] = useState(false);
  const [isDiscounting, setDiscounting] = useState(false);
  // Checked when the button is tapped. Without the right the button still looks usable, and a tap
  // explains in a toast why no discount opens.
  const mayDiscount = useHasPermission('can_discount_item');
  // Tested before all other cases below, so a gift shows its tag even on a locked bill. It gets no
  // quantity, note or discount control, but can be removed while the bill isn't locked.
  const isGift = line.added_by_promo !== null;
  // A game's rent grows where its time is added, and what has left the menu can't be ordered again.
  const isOffered = useOffers(({ items }) => items.get(line.menu_item_id)?.is_active !== 0);
  // Undefined means no upper limit. For a dish that is gone, a saved quantity of 3 lets the
  // stepper go down and back up to 3, but not to 4.
  const most = isOffered ? undefined : line.jumlah_tersimpan;
  // A discount with another source than "manual" disables the discount button, so that it isn't
  // replaced by hand. A line with no discount or a manual one keeps the button, and the manual one
  // can also be taken off.
  const isAutomatic = line.discount !== null && line.discount.source !== 'manual';
  const action =
    'flex min-h-12 max-w-16 grow basis-12 flex-col items-center justify-center rounded-tombol text-kecil font-tegas text-tinta-2 last:pr-3 active:bg-kertas disabled:opacity-50 [&_svg]:size-5';
  return (
    <div className="flex flex-col gap-2 px-4 pb-3">
      <div className="-mr-3 flex flex-wrap items-center justify-between gap-1">
        {isGift ? (
          <StateTag state="baik">Hadiah promo</StateTag>
        ) : isLocked ? (
          <b className="font-tebal">
            {line.satuan ? formatQtyUnit(line.quantity, line.satuan) : `${formatQty(line.quantity)} porsi`}
          </b>
        ) : line.satuan ? (
          <MeasureEditor line={line} onUpdateQty={onUpdateQty} />
        ) : (
          <Stepper
            label="jumlah"
            value={line.quantity}
            min={0}
            max={most}
            onChange={onUpdateQty}
            // Of what the kitchen has, the way to 150 would take back all but 1.
            canType={!isSavedLine(line)}
          />
        )}
        <div className="flex flex-1 justify-end">
          {!isGift && (
            <button
              type="button"
              className={action}
              aria-label={isNoting ? 'Tutup catatan' : 'Catatan'}
              onClick={() => setNoting(!isNoting)}
            >
              <Pencil aria-hidden />
              {isNoting ? 'Tutup' : 'Catatan'}
            </button>
          )}
          {!isGift && !isLocked && (
            <button
              type="button"
              className={action}
              disabled={isAutomatic}
              onClick={() =>
                mayDiscount ? setDiscounting(true) : showToast(PESAN_TANPA_HAK_DISKON, { failed: true })
              }
            >
              <BadgePercent aria-hidden />
              Diskon
            </button>
          )}
          {!isLocked && (
            <button type="button" className={action} aria-label="Hapus item" onClick={onRemove}>
              <TrashSign />
              Hapus
            </button>
          )}
        </div>
      </div>
      {line.discount?.source === 'manual' && !isLocked && (
        <button
          type="button"
          className="-my-2 flex min-h-12 items-center gap-2 self-end text-label font-tegas text-tinta-2"
          onClick={() => clearItemDiscount(line.line_id)}
        >
          <X className="size-5" aria-hidden /> Hapus diskon
        </button>
      )}
      <TechnicianSelect line={line} />
      {isNoting && (
        <TextField
          label="Catatan"
          hideLabel
          autoFocus
          placeholder="Tambah catatan..."
          value={line.notes ?? ''}
          onChange={(note) => updateItemNote(line.line_id, note)}
        />
      )}
      {isDiscounting && (
        <ManualDiscountDialog
          title="Diskon Item"
          subtitle={line.name}
          base={priceTimesQty(line.unit_price, line.quantity)}
          baseLabel="Subtotal line"
          labelPrefix="Manual"
          discounted={dishToApprove(line)}
          onCancel={() => setDiscounting(false)}
          onApply={(discount) => {
            // The dialog was given the gross line amount as its base, so changing an earlier
            // manual discount starts from the full price and not from the reduced one.
            setItemDiscount(line.line_id, discount);
            setDiscounting(false);
          }}
        />
      )}
    </div>
  );
}

/**
 * For lines with a unit of measure, where stepping by one piece makes no sense: the quantity is a
 * button that turns into a small form. The cart keeps the old quantity until the form is
 * submitted.
 */
function MeasureEditor({ line, onUpdateQty }: { line: CartLine; onUpdateQty: (quantity: number) => void }) {
  // Null means the quantity is just shown, a string means it is being edited. An emptied field is
  // still editing, which is why the test below is against null and not for a falsy value.
  const [typed, setTyped] = useState<string | null>(null);
  if (typed === null) {
    return (
      <button
        type="button"
        aria-label={`Ubah jumlah ${line.name}`}
        className="min-h-12 rounded-tombol bg-kertas px-4 font-tebal inset-ring inset-ring-garis-kuat inset-shadow-tuts"
        onClick={() => setTyped(formatQty(line.quantity))}
      >
        {formatQtyUnit(line.quantity, line.satuan)}
      </button>
    );
  }
  // The result carries either mili or pesan. An empty field shows no error, yet can't be saved,
  // since the button asks for mili.
  const parsed = parseQuantityText(typed);
  return (
    <form
      className="flex w-full items-start gap-1"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        // Also tells TypeScript that mili is there for the next line. Text that can't be read
        // leaves the form open and the quantity unchanged.
        if (!('mili' in parsed)) return;
        // The parser counts in thousandths and the cart in whole units: 1250 becomes 1.25.
        onUpdateQty(parsed.mili / 1000);
        setTyped(null);
      }}
    >
      <TextField
        className="flex-1"
        label={`Jumlah ${line.name} dalam ${line.satuan}`}
        hideLabel
        inputMode="decimal"
        autoFocus
        after={line.satuan}
        value={typed}
        onChange={setTyped}
        error={typed.trim() && 'pesan' in parsed ? parsed.pesan : null}
      />
      <button
        type="submit"
        className="min-h-12 rounded-tombol px-3 font-tebal disabled:opacity-50"
        disabled={!('mili' in parsed)}
      >
        Simpan
      </button>
      <IconButton label="Batal ubah jumlah" icon={<X />} onClick={() => setTyped(null)} />
    </form>
  );
}
