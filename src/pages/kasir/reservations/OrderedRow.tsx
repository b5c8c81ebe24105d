/*
 * Draws one ordered dish as a list item with its quantity, name and amount, leaving the amount to
 * the caller to work out.
 */
import type { ReactNode } from 'react';
import { Amount } from '@/components/ui/Amount';
import { formatQty, formatQtyUnit } from '@/lib/money/quantity';

/** A dish that was ordered for another day. */
export function OrderedRow({
  quantity,
  satuan,
  name,
  amount,
  children,
}: {
  quantity: number;
  /**
   * With a unit the quantity is written by formatQtyUnit; null or an empty unit gives the plain
   * count followed by ×.
   */
  satuan: string | null;
  name: string;
  amount: number;
  /** What the guest wants of it. */
  children?: ReactNode;
}) {
  return (
    <li className="flex items-baseline gap-3 py-1.5 text-label">
      <b className="min-w-8 font-tebal">
        {satuan ? formatQtyUnit(quantity, satuan) : `${formatQty(quantity)}×`}
      </b>
      <span className="min-w-0 flex-1">
        {name}
        {children}
      </span>
      <Amount value={amount} size="baris" />
    </li>
  );
}
