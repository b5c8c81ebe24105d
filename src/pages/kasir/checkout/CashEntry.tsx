import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { quickCashAmounts } from '@/lib/order/kasir';
import type { useCheckout } from './use-checkout';

/** What the guest hands over. */
export function CashEntry({
  checkout: { tendered, setTendered },
  toPay,
  isStoring,
  onExact,
}: {
  checkout: ReturnType<typeof useCheckout>;
  toPay: number;
  isStoring: boolean;
  onExact: () => void;
}) {
  const amounts = quickCashAmounts(toPay);
  // Five amounts in the millions are wider than the column beside the bill.
  const isCrowded = amounts.length === 4 && toPay >= 1_000_000;
  return (
    <>
      <RupiahInput
        label="Diterima tunai"
        large
        value={tendered}
        onChange={setTendered}
        disabled={isStoring}
      />
      <div
        className={`flex flex-wrap gap-2 *:grow tegak:*:basis-23 ${amounts.length === 4 ? '*:basis-2/5' : '*:basis-1/4'}`}
      >
        <Button
          className={`px-1! max-tegak:basis-full! ${isCrowded ? 'lebar:basis-full!' : ''}`}
          disabled={isStoring}
          onClick={() => {
            setTendered(String(toPay));
            onExact();
          }}
        >
          <span className="text-label">
            Uang pas <Amount value={toPay} size="baris" />
          </span>
        </Button>
        {amounts.map((amount) => (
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
    </>
  );
}

export function CashChange({ enough, change }: { enough: boolean; change: number }) {
  return (
    <div
      className={`flex min-h-22 flex-wrap pendek:min-h-16 items-center justify-between gap-x-2 rounded-tombol px-4 max-tegak:py-2 ${enough ? 'bg-baik-muda text-baik' : 'bg-baki text-tinta-2'}`}
    >
      <span className="text-judul font-tebal">Kembalian</span>
      {enough ? (
        <Amount
          value={change}
          size={change < 1_000_000 ? 'besar' : 'uang'}
          className="ml-auto max-tegak:text-uang"
        />
      ) : (
        <span>Belum cukup</span>
      )}
    </div>
  );
}
