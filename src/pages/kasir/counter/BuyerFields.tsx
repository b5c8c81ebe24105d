import { UserCheck, UserPlus } from 'lucide-react';
import { memo, useState } from 'react';
import { BuyerLookupStatus } from '@/components/BuyerLookupStatus';
import { CustomerPickerDialog } from '@/components/CustomerPickerDialog';
import { Button } from '@/components/ui/Button';
import { TextField } from '@/components/ui/TextField';
import { CASHIER_ORDER_MODES } from '@/lib/order/kasir';
import type { CustomerListRow } from '@/services/customers/customer.service';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';
import { useBuyerByPhone, useCartBuyer } from '@/pages/kasir/use-buyer-by-phone';

/** Who buys, and what the kitchen should know. */
export const BuyerFields = memo(function BuyerFields({ isOptional }: { isOptional: boolean }) {
  const orderType = useCartStore((cart) => cart.orderType);
  const notes = useCartStore((cart) => cart.notes);
  const setNotes = useCartStore((cart) => cart.setNotes);
  return (
    <div className="flex flex-col gap-2 [&_input]:placeholder:text-kecil">
      {CASHIER_ORDER_MODES.some((mode) => mode === orderType) && <Buyer isOptional={isOptional} />}
      <TextField
        label="Catatan pesanan"
        placeholder="Catatan pesanan (opsional)..."
        value={notes}
        onChange={setNotes}
      />
    </div>
  );
});

function Buyer({ isOptional }: { isOptional: boolean }) {
  const { orderType, customerName, customerPhone, customerAddress, customerId, setCustomer } = useCartBuyer();
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { lookup, isNameKnown, typePhone } = useBuyerByPhone();
  const [isPicking, setPicking] = useState(false);
  const isDelivery = orderType === 'delivery';
  const isRequired = isDelivery && !isOptional;
  const pick = ({ id, name, phone, address }: CustomerListRow) => {
    setCustomer({
      customerId: id,
      customerName: name,
      customerPhone: phone || customerPhone,
      ...(isDelivery ? { customerAddress: address || customerAddress } : {}),
    });
    setPicking(false);
  };
  return (
    <>
      <div className="flex items-center justify-between gap-2">
        <h3 className="font-tebal">Pembeli</h3>
        <Button
          kind="polos"
          size="sedang"
          className="-mr-4"
          icon={customerId ? <UserCheck className="size-5.5" /> : <UserPlus className="size-5.5" />}
          onClick={() => setPicking(true)}
        >
          {customerId ? 'Terdaftar' : 'Daftar'}
        </Button>
      </div>
      <TextField
        label="Nama pembeli"
        data-kolom="customerName"
        autoComplete="off"
        placeholder={isRequired ? 'Nama (wajib)' : 'Nama pembeli, wajib untuk Bayar Nanti'}
        value={customerName}
        lockedBy={isNameKnown ? 'Nama mengikuti nomor HP ini.' : undefined}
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
      {isDelivery && (
        <TextField
          label="Alamat"
          hideLabel
          data-kolom="customerAddress"
          autoComplete="off"
          placeholder={isOptional ? 'Alamat (opsional)' : 'Alamat lengkap (wajib)'}
          value={customerAddress}
          onChange={(address) => setCustomer({ customerAddress: address })}
        />
      )}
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
