/*
 * Collects the buyer's name, phone and address and the order note, straight into the cart store,
 * so there is no form to submit. The block is folded into one row unless the cashier opens it or a
 * delivery needs the buyer. Customer details come in by three ways that write to the same cart
 * fields: typing, the lookup by phone number, and the picker of registered customers. The order
 * type decides which fields are there at all.
 */
import { ChevronDown, ChevronUp, UserCheck, UserPlus, UserRound } from 'lucide-react';
import { memo, useEffect, useState } from 'react';
import { BuyerLookupStatus } from '@/components/BuyerLookupStatus';
import { CustomerPickerDialog } from '@/components/CustomerPickerDialog';
import { Button } from '@/components/ui/Button';
import { TextField } from '@/components/ui/TextField';
import { CASHIER_ORDER_MODES } from '@/lib/order/kasir';
import type { CustomerListRow } from '@/services/customers/customer.service';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';
import { useBuyerByPhone, useCartBuyer } from '@/pages/kasir/use-buyer-by-phone';

/** Who buys, and what the kitchen should know: one row, since most sales need neither and the dishes the height. */
export const BuyerFields = memo(function BuyerFields({ isOptional }: { isOptional: boolean }) {
  // Selected on its own, so that typing a name or a note doesn't draw this outer block again.
  const orderType = useCartStore((cart) => cart.orderType);
  const [isOpen, setOpen] = useState(false);
  // The next sale begins with one row again.
  useEffect(
    () =>
      useCartStore.subscribe((cart, before) => {
        // Compares the cart before and after, so it folds at the moment the last line goes,
        // whether by a finished sale or by hand. A cart that was empty all along stays as it is:
        // the cashier may open the fields before the first dish. The effect returns what subscribe
        // gives back, which ends the listening when the block goes away.
        if (cart.items.length === 0 && before.items.length > 0) setOpen(false);
      }),
    [],
  );
  // An order type outside this list has no buyer fields, just the note, and the row's label
  // changes with it.
  const hasBuyer = CASHIER_ORDER_MODES.some((mode) => mode === orderType);
  // A required buyer replaces the folding row with a plain heading, so the fields can't be folded
  // away. Delivery with isOptional set keeps the row, and its fields lose the "wajib" in their
  // placeholders.
  const isRequired = orderType === 'delivery' && !isOptional;
  // Kept apart from isOpen, because Buyer takes the focus only when the cashier opened the row.
  // Fields that appear because of a delivery leave the focus where it was.
  const showsFields = isOpen || isRequired;
  return (
    <div className="flex flex-col gap-2 [&_input]:placeholder:text-kecil">
      <div className="flex items-center justify-between gap-2">
        {isRequired ? (
          <h3 className="font-tebal">Pembeli</h3>
        ) : (
          <FoldingRow
            label={hasBuyer ? 'Pembeli · Catatan' : 'Catatan'}
            isOpen={isOpen}
            onToggle={() => setOpen(!isOpen)}
          />
        )}
        {showsFields && hasBuyer && <KnownCustomer />}
      </div>
      {showsFields && (
        <>
          {hasBuyer && <Buyer isRequired={isRequired} isWanted={isOpen} />}
          <OrderNote />
        </>
      )}
    </div>
  );
});

/** Closed, it shows what was filled in. */
function FoldingRow({ label, isOpen, onToggle }: { label: string; isOpen: boolean; onToggle: () => void }) {
  // The phone stands in when there is no name, and empty parts drop out: no name, phone 0812 and
  // note "pedas" give "0812 · pedas". The selector returns a joined string, which compares by its
  // text; an array would be a new value at each store change.
  const filled = useCartStore(({ customerName, customerPhone, notes }) =>
    [customerName.trim() || customerPhone.trim(), notes.trim()].filter(Boolean).join(' · '),
  );
  const Arrow = isOpen ? ChevronUp : ChevronDown;
  return (
    <button
      type="button"
      aria-expanded={isOpen}
      aria-label={filled && !isOpen ? `${label}: ${filled}` : label}
      className="flex min-h-12 min-w-0 flex-1 items-center gap-2 rounded-tombol px-3 text-left text-label font-tegas inset-ring inset-ring-garis-kuat active:bg-baki"
      onClick={onToggle}
    >
      <UserRound className="size-5.5 shrink-0 text-tinta-2" aria-hidden />
      <span className="min-w-0 flex-1 truncate">{(!isOpen && filled) || label}</span>
      <Arrow className="size-5 shrink-0 text-tinta-2" aria-hidden />
    </button>
  );
}

function OrderNote() {
  const notes = useCartStore((cart) => cart.notes);
  const setNotes = useCartStore((cart) => cart.setNotes);
  return (
    <TextField
      label="Catatan pesanan"
      placeholder="Catatan pesanan (opsional)..."
      value={notes}
      onChange={setNotes}
    />
  );
}

function KnownCustomer() {
  const { orderType, customerName, customerPhone, customerAddress, customerId, setCustomer } = useCartBuyer();
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  // The dialog exists only while this is true, so each opening starts its search afresh: with the
  // typed name as long as no customer is linked.
  const [isPicking, setPicking] = useState(false);
  // What the customer record lacks doesn't wipe what was typed: without a phone or address in the
  // record, the cart's own is kept. The address is passed on for delivery alone, since the other
  // order types show no field for it.
  const pick = ({ id, name, phone, address }: CustomerListRow) => {
    setCustomer({
      customerId: id,
      customerName: name,
      customerPhone: phone || customerPhone,
      ...(orderType === 'delivery' ? { customerAddress: address || customerAddress } : {}),
    });
    setPicking(false);
  };
  return (
    <>
      <Button
        kind="polos"
        size="sedang"
        className="-mr-4 shrink-0"
        icon={customerId ? <UserCheck className="size-5.5" /> : <UserPlus className="size-5.5" />}
        onClick={() => setPicking(true)}
      >
        {customerId ? 'Terdaftar' : 'Daftar'}
      </Button>
      {isPicking && (
        <CustomerPickerDialog
          outletId={outletId}
          initialSearch={customerId ? '' : customerName}
          onPick={pick}
          onClose={() => setPicking(false)}
        />
      )}
    </>
  );
}

function Buyer({ isRequired, isWanted }: { isRequired: boolean; isWanted: boolean }) {
  const { orderType, customerName, customerPhone, customerAddress, setCustomer } = useCartBuyer();
  // Phone edits go through typePhone and not through setCustomer, so that the lookup follows the
  // number. Once it knows the name, the name field is locked, because the name then belongs to the
  // customer data of that number.
  const { lookup, isNameKnown, typePhone } = useBuyerByPhone();
  return (
    <>
      <TextField
        label="Nama pembeli"
        data-kolom="customerName"
        autoComplete="off"
        autoFocus={isWanted}
        placeholder={isRequired ? 'Nama (wajib)' : 'Nama pembeli, wajib untuk Bayar Nanti'}
        value={customerName}
        lockedBy={isNameKnown ? 'Nama mengikuti data pelanggan nomor ini.' : undefined}
        onChange={(name) => setCustomer({ customerName: name })}
      />
      <TextField
        label="Nomor HP pembeli"
        data-kolom="customerPhone"
        type="tel"
        maxLength={20}
        autoComplete="off"
        placeholder={isRequired ? 'Nomor HP (wajib)' : 'Nomor HP, untuk mengenali pelanggan lama'}
        value={customerPhone}
        onChange={typePhone}
      />
      <BuyerLookupStatus isShort lookup={lookup} />
      {orderType === 'delivery' && (
        <TextField
          label="Alamat"
          hideLabel
          data-kolom="customerAddress"
          autoComplete="off"
          placeholder={isRequired ? 'Alamat lengkap (wajib)' : 'Alamat (opsional)'}
          value={customerAddress}
          onChange={(address) => setCustomer({ customerAddress: address })}
        />
      )}
    </>
  );
}
