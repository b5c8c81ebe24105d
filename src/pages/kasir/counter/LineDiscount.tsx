import { StateTag } from '@/components/ui/StateTag';
import type { AppliedDiscount } from '@/lib/order/cart-line';
import { formatRupiah } from '@/lib/money/money';

/** What a line of the cart is cheaper by, and why. */
export function LineDiscount({ discount }: { discount: AppliedDiscount | null }) {
  if (!discount || discount.amount <= 0) return null;
  return (
    <span className="mt-0.5 block text-kecil font-biasa text-tinta-2">
      <StateTag state="baik" sign={false} wraps>
        {discount.label || 'Diskon'}
      </StateTag>{' '}
      −&nbsp;{formatRupiah(discount.amount)}
    </span>
  );
}
