import type { ReactNode } from 'react';
import { create } from 'zustand';
import { afterNextFrame } from '@/components/ui/next-frame';
import { countCartUnits } from '@/lib/order/cart-line';
import { useCartStore } from '@/stores/cart.store';

const SHOWN_MS = 1400;

const useJustAdded = create<{ name: string | null }>()(() => ({ name: null }));
let forget = () => {};

/** Once the touch has been answered, for a moment, unless something is taken off or another bill comes. */
export function tellAdded(name: string): void {
  forget();
  const before = useCartStore.getState();
  const units = countCartUnits(before.items);
  const end = () => {
    forget();
    useJustAdded.setState({ name: null });
  };
  const cancelChange = afterNextFrame(() => useJustAdded.setState({ name }));
  const timer = setTimeout(end, SHOWN_MS);
  const stopFollowing = useCartStore.subscribe(({ items, currentOrderId }) => {
    if (countCartUnits(items) < units || currentOrderId !== before.currentOrderId) end();
  });
  forget = () => {
    cancelChange();
    clearTimeout(timer);
    stopFollowing();
  };
}

/** Says what came into the cart in place of its count: so it takes no room and covers no dish. */
export function JustAdded({ isLine, children }: { isLine?: boolean; children: ReactNode }) {
  const name = useJustAdded((added) => added.name);
  return (
    <span className="grid w-fit max-w-full grid-cols-[minmax(0,auto)] items-center *:col-start-1 *:row-start-1">
      <span className={name ? 'opacity-0' : ''}>{children}</span>
      {name && (
        <span aria-hidden className={`text-kecil font-tegas ${isLine ? 'flex gap-[0.5ch]' : 'line-clamp-2'}`}>
          <span className={isLine ? 'truncate' : ''}>{name}</span> ditambahkan
        </span>
      )}
    </span>
  );
}

/** For whoever can't see it. */
export function JustAddedAnnouncement() {
  const name = useJustAdded((added) => added.name);
  return (
    <p role="status" className="sr-only">
      {name && `${name} ditambahkan`}
    </p>
  );
}
