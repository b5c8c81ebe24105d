/*
 * Shows amounts of money, or a mask in their place when the surrounding context says they must
 * stay hidden. Components and sentences read the same context, so one provider around an order
 * covers both.
 */
import { createContext, useContext } from 'react';
import { Amount } from '@/components/ui/Amount';
import { MASKED_AMOUNT_TEXT } from '@/lib/cash/blind-count';
import { formatRupiah } from '@/lib/money/money';

/** Whether the order's money lies in a drawer that this user is still to count. */
export const HiddenMoney = createContext(false);

/**
 * The text hook runs before the early return, so hooks are called in the same order whether or not
 * money is hidden.
 */
export function Money(props: Parameters<typeof Amount>[0]) {
  const text = useMoneyText();
  if (!useContext(HiddenMoney)) return <Amount {...props} />;
  return <span className={props.className}>{text(props.value)}</span>;
}

/** For amounts inside a sentence. */
export function useMoneyText(): (value: number) => string {
  const hidden = useContext(HiddenMoney);
  return (value) => {
    // The sign is taken off here and put back below, so −5000 becomes a minus, a space that won't
    // break, and the formatted 5000. A masked amount keeps its minus.
    const amount = hidden ? MASKED_AMOUNT_TEXT : formatRupiah(Math.abs(value));
    return value < 0 ? `−\u00A0${amount}` : amount;
  };
}

export function MoneyRow({
  label,
  value,
  plus,
  dimmed,
  strong,
}: {
  label: string;
  value: number;
  plus?: boolean;
  dimmed?: boolean;
  strong?: boolean;
}) {
  return (
    <div className={`flex justify-between gap-3 ${dimmed ? 'opacity-75' : ''} ${strong ? 'font-tebal' : ''}`}>
      <dt className={`min-w-0 ${strong ? '' : 'text-tinta-2'}`}>{label}</dt>
      <dd>
        <Money value={value} size="baris" plus={plus} />
      </dd>
    </div>
  );
}
