import { useState, type ReactNode } from 'react';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import type { AppliedDiscount } from '@/lib/order/cart-line';
import { formatRupiah } from '@/lib/money/money';
import { sumLineNet } from '@/lib/money/order-totals';
import { useCartStore } from '@/stores/cart.store';
import { ManualDiscountDialog } from './ManualDiscountDialog';
import { VoucherSheet } from './VoucherSheet';

/** The one discount of the whole order, typed by staff or brought by the guest as a voucher. */
export function useOrderDiscount() {
  const items = useCartStore((cart) => cart.items);
  const current = useCartStore((cart) => cart.orderDiscount);
  const [opened, setOpened] = useState<'diskon' | 'voucher' | null>(null);
  const [next, setNext] = useState<AppliedDiscount | null>(null);
  const base = sumLineNet(items);
  const close = () => setOpened(null);
  const store = (discount: AppliedDiscount) => {
    useCartStore.getState().setOrderDiscount(discount);
    setNext(null);
  };
  const apply = (discount: AppliedDiscount) => {
    close();
    const mustAsk = current && (discount.source === 'voucher' || current.source === 'voucher');
    if (mustAsk) setNext(discount);
    else store(discount);
  };
  const dialog: ReactNode = (
    <>
      {opened === 'diskon' && (
        <ManualDiscountDialog
          title="Diskon Order"
          subtitle="Diterapkan setelah diskon item, sebelum service & pajak."
          base={base}
          baseLabel="Base (subtotal - diskon item)"
          labelPrefix="Diskon order"
          discounted="Diskon order"
          initial={current}
          onCancel={close}
          onApply={apply}
        />
      )}
      {opened === 'voucher' && <VoucherSheet base={base} onClose={close} onApply={apply} />}
      {next && current && (
        <ConfirmDialog
          title="Ganti diskon order?"
          message={`Diskon ${described(current, 'yang aktif')} akan diganti dengan ${described(next, 'diskon baru')}. Hanya satu diskon order yang bisa aktif.`}
          confirmLabel="Ya, ganti"
          onCancel={() => setNext(null)}
          onConfirm={() => store(next)}
        />
      )}
    </>
  );
  return { openDiscount: () => setOpened('diskon'), openVoucher: () => setOpened('voucher'), dialog };
}

function described({ label, amount }: AppliedDiscount, unnamed: string): string {
  return `"${label || unnamed}" (−${formatRupiah(amount)})`;
}
