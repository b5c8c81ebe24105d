import { Minus } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { showOnceMeant } from '@/components/ui/stray-clicks';
import { formatQtyTimesSign } from '@/lib/money/quantity';

/**
 * How many of a dish are ordered. Only the minus can be touched, which reaches a little over the edge of its card:
 * the number lies on the dish, and a touch there is for one more.
 */
export function DishCount({
  name,
  count,
  isUpright,
  className,
  onMinus,
}: {
  name: string;
  count: number;
  /** The minus stands below the number. */
  isUpright: boolean;
  className: string;
  onMinus: () => void;
}) {
  const inCart = formatQtyTimesSign(count);
  const minus = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => showOnceMeant(minus.current!), [count]);
  return (
    <button
      type="button"
      aria-label={`${inCart} ${name}, kurangi`}
      onClick={onMinus}
      className={`pointer-events-none flex items-center bg-pilih text-pada-pilih ${isUpright ? 'w-12 flex-col pt-1' : ''} ${className}`}
    >
      {/* A minus before the number would make it one below zero. */}
      <b className="min-w-10 px-2 text-center text-judul font-tebal @max-[210px]:min-w-8 @max-[210px]:px-1">
        {inCart}
      </b>
      <span
        ref={minus}
        className={`pointer-events-auto relative grid place-items-center after:absolute after:inset-0 after:-right-2 ${isUpright ? 'h-8 w-full after:-bottom-2' : 'h-full w-10'}`}
      >
        <Minus
          className={`border-current/40 ${isUpright ? 'h-full w-9 border-t px-1.5' : 'h-6 w-full border-l px-2'}`}
        />
      </span>
    </button>
  );
}
