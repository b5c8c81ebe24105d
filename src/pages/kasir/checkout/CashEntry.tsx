import { Check } from 'lucide-react';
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
  isReady,
  onEnter,
  onExact,
}: {
  checkout: ReturnType<typeof useCheckout>;
  toPay: number;
  isStoring: boolean;
  /** The bill may be paid: a touch before that would only fill the field. */
  isReady: boolean;
  onEnter: () => void;
  onExact: () => void;
}) {
  return (
    <>
      <RupiahInput
        label="Diterima tunai"
        large
        value={tendered}
        onChange={setTendered}
        disabled={isStoring}
        onKeyDown={({ key, repeat }) => {
          if (key === 'Enter' && !repeat) onEnter();
        }}
      />
      <QuickAmounts amounts={quickCashAmounts(toPay)} disabled={isStoring} onChoose={setTendered} />
      {/* The only one that ends the sale: it looks like no other. */}
      <Button
        data-uji="uang-pas"
        className="text-aksi inset-ring-2! inset-ring-aksi!"
        icon={<Check className="size-5.5 shrink-0" aria-hidden />}
        disabled={isStoring || !isReady}
        onClick={onExact}
      >
        <span>
          Uang pas <Amount value={toPay} size="baris" />, selesai
        </span>
      </Button>
    </>
  );
}

/** Four stand in one row or, where that is too narrow, two by two. */
const FOUR = '*:basis-[clamp(21%,(24rem-100%)*99,40%)]';

/** What a guest is likely to hand over. Each only fills the field. */
export function QuickAmounts({
  amounts,
  disabled,
  onChoose,
}: {
  amounts: readonly number[];
  disabled?: boolean;
  onChoose: (digits: string) => void;
}) {
  return (
    <div className={`flex flex-wrap gap-2 *:grow ${amounts.length === 4 ? FOUR : '*:basis-21'}`}>
      {amounts.map((amount) => (
        <Button
          key={amount}
          size="sedang"
          className="px-1!"
          disabled={disabled}
          onClick={() => onChoose(String(amount))}
        >
          <Amount value={amount} size="baris" />
        </Button>
      ))}
    </div>
  );
}
