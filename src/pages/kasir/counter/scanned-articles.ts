import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { noteFound, tellMissing } from '@/components/missing-articles';
import { useScanner } from '@/components/scanner';
import { findMenuItemByCode } from '@/lib/menu/item-search';
import { isSomethingAsked } from '@/lib/shell/counter-layout';
import type { MenuItem } from '@/services/menu/sale-menu.queries';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStoring } from '@/stores/cart-storing';
import { useCartStore } from '@/stores/cart.store';
import { setMenuSearch } from './menu-search';

/** A code on its way from the scanner or the search into the cart. */
export interface ScanRequest {
  kode: string;
  /** By hand: whoever typed it reads what it finds. */
  isTyped: boolean;
  /** The sale that was being stored then: this is for the next one. */
  after: string | null;
}

export function useHasScanner(): boolean {
  return useAppStore((state) => state.outlet?.fitur_barcode === 1);
}

/** What is scanned while the counter is open, whatever it shows just then. The menu takes one code after the other. */
export function useScannedArticles(showMenu: () => void) {
  const hasScanner = useHasScanner();
  const search = useRef<HTMLDivElement>(null);
  const [scans, setScans] = useState<readonly ScanRequest[]>([]);
  const seek = (kode: string, isTyped = false) => {
    // Behind the cart, the menu would answer only once it is seen again: with the next guest's bill.
    showMenu();
    const { items, saleId } = useCartStore.getState();
    const after = useCartStoring.getState().isStoring && items.length > 0 ? saleId : null;
    setScans((before) => [...before, { kode, isTyped, after }]);
  };
  useScanner((code) => {
    if (!hasScanner || useAuthStore.getState().isLocked) return;
    if (isSomethingAsked()) {
      return tellMissing(code, 'Tutup dulu jendela yang terbuka, lalu pindai ulang.');
    }
    flushSync(() => setMenuSearch(code));
    seek(code);
    // A code that no product has stays to be read, and the next one takes its place.
    const field = search.current?.querySelector('input');
    if (field === document.activeElement) field?.select();
  });
  const onScanned = useCallback((isDone: boolean) => {
    setScans(([, ...later]) => later);
    if (isDone) setMenuSearch('');
  }, []);
  return { search, seek, scan: scans[0], onScanned };
}

/** The menu's side of it. */
export function useScanIntoCart(
  scan: ScanRequest | undefined,
  {
    items,
    isReady,
    pick,
    onScanned,
  }: {
    items: readonly MenuItem[] | undefined;
    isReady: boolean;
    pick: (item: MenuItem) => void;
    /** Told whether the search is done with the code. */
    onScanned?: (isDone: boolean) => void;
  },
): void {
  // Added now, it would go with the cart that is being stored.
  const isHeld = useCartStoring(({ isStoring }) => isStoring && scan !== undefined);
  const answer = useEffectEvent(({ kode, isTyped, after }: ScanRequest) => {
    if (after === useCartStore.getState().saleId) {
      tellMissing(kode, 'Pesanan sebelumnya belum tersimpan. Simpan dulu, lalu pindai ulang.');
      return onScanned?.(true);
    }
    const found = findMenuItemByCode(items!, kode);
    if (found) {
      noteFound(kode);
      pick(found);
    } else if (!isTyped) {
      // The next scan takes its place in the search.
      tellMissing(kode, 'Cari barangnya di menu.');
    }
    onScanned?.(found !== null);
  });
  const isNext = isReady && !isHeld && items !== undefined;
  useEffect(() => {
    if (scan && isNext) answer(scan);
  }, [scan, isNext]);
}
