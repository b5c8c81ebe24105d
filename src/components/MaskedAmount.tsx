import type { ComponentProps } from 'react';
import { MASKED_AMOUNT_TEXT } from '@/lib/cash/blind-count';
import { Amount } from './ui/Amount';

/** Money, or dots where whoever still counts the drawer mustn't know it. */
export function MaskedAmount({
  value,
  ...look
}: Pick<ComponentProps<typeof Amount>, 'value' | 'size' | 'className'>) {
  return Number.isNaN(value) ? (
    <span aria-label="disembunyikan" className={look.className}>
      {MASKED_AMOUNT_TEXT}
    </span>
  ) : (
    <Amount value={value} {...look} />
  );
}
