import { useCallback, useEffect, useRef, useState } from 'react';
import { useCartStore } from '@/stores/cart.store';

/** The newest line opens by itself, and is brought into view. */
export function useOpenLine(): [openLine: string | null, toggle: (lineId: string) => void] {
  const highlighted = useCartStore((cart) => cart.sorotBaris);
  const [open, setOpen] = useState<string | null>(highlighted?.lineId ?? null);
  const seen = useRef(highlighted);
  useEffect(() => {
    if (!highlighted) return;
    if (seen.current !== highlighted) setOpen(highlighted.lineId);
    seen.current = highlighted;
    document.querySelector(`[data-baris="${highlighted.lineId}"]`)?.scrollIntoView({ block: 'nearest' });
  }, [highlighted]);
  const toggle = useCallback((lineId: string) => setOpen((now) => (now === lineId ? null : lineId)), []);
  return [open, toggle];
}
