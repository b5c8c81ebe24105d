import { useCallback, useLayoutEffect, useState } from 'react';
import { useCartStore } from '@/stores/cart.store';

/** The newest line opens by itself, and whichever opens is brought into view. */
export function useOpenLine(): [openLine: string | null, toggle: (lineId: string) => void] {
  const highlighted = useCartStore((cart) => cart.sorotBaris);
  const [open, setOpen] = useState<string | null>(highlighted?.lineId ?? null);
  // Not in an effect: the line would be drawn closed first, then again.
  const [seen, setSeen] = useState(highlighted);
  if (seen !== highlighted) {
    setSeen(highlighted);
    if (highlighted) setOpen(highlighted.lineId);
  }
  useLayoutEffect(() => {
    if (open) document.querySelector(`[data-baris="${open}"]`)?.scrollIntoView({ block: 'nearest' });
  }, [open, highlighted]);
  const toggle = useCallback((lineId: string) => setOpen((now) => (now === lineId ? null : lineId)), []);
  return [open, toggle];
}
