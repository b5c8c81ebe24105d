/*
 * Takes the cash amount for a sale, typed or by shortcut, and shows the change. Each way of
 * entering ends in the same tendered text of the checkout, and the strip below reads the cash
 * result from that checkout, so nothing is computed or kept here. While the sale is being stored,
 * field and buttons are disabled and the amount stays put.
 */
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { quickCashAmounts } from '@/lib/kasir';
import type { useCheckout } from './use-checkout';

/** What the guest hands over, and what goes back. */
export function CashEntry({
  checkout: { tendered, setTendered, cash },
  toPay,
  isStoring,
  onExact,
}: {
  checkout: ReturnType<typeof useCheckout>;
  toPay: number;
  isStoring: boolean;
  onExact: () => void;
}) {
  // Until cash.enough holds, the strip shows "Belum cukup" in place of an amount, so a shortfall
  // isn't displayed as change.
  return (
    <>
      <RupiahInput
        label="Diterima tunai"
        large
        value={tendered}
        onChange={setTendered}
        disabled={isStoring}
      />
      <div className="grid grid-cols-2 gap-2 tegak:grid-cols-5">
        <Button
          className="px-1! max-tegak:col-span-2"
          disabled={isStoring}
          onClick={() => {
            // The field holds text, hence the String. The exact amount also calls onExact, after
            // filling the field; the quick amounts below do no more than fill it.
            setTendered(String(toPay));
            onExact();
          }}
        >
          <span className="text-label">
            Uang pas <Amount value={toPay} size="baris" />
          </span>
        </Button>
        {quickCashAmounts(toPay).map((amount) => (
          <Button
            key={amount}
            className="px-1!"
            disabled={isStoring}
            onClick={() => setTendered(String(amount))}
          >
            <Amount value={amount} size="baris" />
          </Button>
        ))}
      </div>
      <div
        className={`flex min-h-22 items-center justify-between gap-2 rounded-tombol px-4 ${cash.enough ? 'bg-baik-muda text-baik' : 'bg-baki text-tinta-2'}`}
      >
        <span className="text-judul font-tebal">Kembalian</span>
        {cash.enough ? <Amount value={cash.change} size="besar" /> : <span>Belum cukup</span>}
      </div>
    </>
  );
}
