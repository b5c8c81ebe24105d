import { useQuery } from '@tanstack/react-query';
import { useEffect, useEffectEvent, type ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { create } from 'zustand';
import { noteFound, tellMissing } from '@/components/missing-articles';
import { CODE_ENDS, hasCodes, useScanner } from '@/components/scanner';
import { afterNextFrame } from '@/components/ui/next-frame';
import { onKeysEnd } from '@/lib/key-burst';
import { findMenuItemByCode, matchesMenuSearch } from '@/lib/menu/item-search';
import { isSomethingAsked } from '@/lib/shell/counter-layout';
import { isTextEntryFocused } from '@/lib/text-entry';
import { sellableItemsQuery, type MenuItem } from '@/services/menu/sale-menu.queries';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStoring } from '@/stores/cart-storing';
import { useCartStore } from '@/stores/cart.store';
import { setMenuSearch } from './menu-search';
import { usePickDish } from './use-pick-dish';

interface SoughtArticle {
  code: string;
  /** By hand, or by a scanner that is as slow. */
  isTyped: boolean;
  /** The sale that was being stored then: this is for the next one. */
  after: string | null;
}

/** On their way into the cart, one after the other. */
const useSought = create<{ articles: readonly SoughtArticle[] }>()(() => ({ articles: [] }));

const SHORTEST_CODE = 3;

/** The code of an article that is to be sold, from the scanner or the search. */
export function seekArticle(code: string, isTyped = false): void {
  const { items, saleId } = useCartStore.getState();
  const after = useCartStoring.getState().isStoring && items.length > 0 ? saleId : null;
  useSought.setState(({ articles }) => ({ articles: [...articles, { code, isTyped, after }] }));
}

/** Brings what is scanned into the cart, whatever the counter shows just then. */
export function ScannedArticles({
  priceLevelId,
  isBillAsked,
  onNext,
}: {
  priceLevelId: string | null;
  /** Before the bill can be kept, something has to be known. */
  isBillAsked: boolean;
  /** Whoever scans goes on selling. */
  onNext: () => void;
}): ReactNode {
  const hasScanner = useAppStore(hasCodes);
  useScanner((code) => {
    if (!hasScanner || useAuthStore.getState().isLocked) return;
    if (isSomethingAsked()) {
      return tellMissing(code, 'Tutup dulu jendela yang terbuka, lalu pindai ulang.');
    }
    flushSync(() => setMenuSearch(code));
    // A code that no product has stays to be read, and the next one takes its place.
    const field = document.activeElement;
    if (field instanceof HTMLInputElement && field.value === code) field.select();
    seekArticle(code);
  });
  useEffect(() => (hasScanner ? takeTypedCodes() : undefined), [hasScanner]);

  const { data: items } = useQuery(sellableItemsQuery);
  const { pick, isReady, sheet } = usePickDish(priceLevelId);
  const next = useSought(({ articles }) => articles[0]);
  const isStoring = useCartStoring((storing) => storing.isStoring);
  const isLate = useCartStore(({ saleId }) => next?.after === saleId);
  const goOn = useEffectEvent(onNext);
  const answer = useEffectEvent(({ code, isTyped }: SoughtArticle) => {
    useSought.setState(({ articles: [, ...later] }) => ({ articles: later }));
    const found = isLate ? null : findMenuItemByCode(items!, code);
    if (found) {
      noteFound(code);
      pick(found);
    } else if (isLate) {
      tellMissing(code, 'Pesanan sebelumnya belum tersimpan. Simpan dulu, lalu pindai ulang.');
    } else if (!isTyped || !isName(code, items!)) {
      // The next scan takes its place in the search.
      tellMissing(code, 'Cari barangnya di menu.');
    }
    if (found || isLate) setMenuSearch('');
  });
  useEffect(() => {
    if (next) goOn();
  }, [next]);
  // Added now, it would go with the cart that is being stored, or about whose buyer somebody is asked.
  const isHeld = isStoring || (isLate && isBillAsked);
  const isTurn = next !== undefined && isReady && !isHeld && items !== undefined;
  useEffect(() => {
    if (!isTurn) return;
    // What has to be asked before the bill can be kept comes up a moment after the attempt has ended.
    if (isLate) return afterNextFrame(() => answer(next));
    answer(next);
  }, [next, isTurn, isLate]);
  useEffect(() => forgetSought, []);
  return sheet;
}

/** A slow scanner's keys look like those of a hand, but nobody types so much and Enter where there is no field. */
function takeTypedCodes(): () => void {
  return onKeysEnd(({ text, isScanned, end }) => {
    if (isScanned || !end || !CODE_ENDS.includes(end.key) || text.length < SHORTEST_CODE) return;
    if (isTextEntryFocused() || isSomethingAsked()) return;
    end.preventDefault();
    end.stopImmediatePropagation();
    seekArticle(text, true);
  });
}

/** Whoever types a name reads what it finds. Of a number there is nothing to read. */
function isName(typed: string, items: readonly MenuItem[]): boolean {
  return !/\d/.test(typed) || items.some(({ name }) => matchesMenuSearch({ name }, typed));
}

/** Whoever leaves the counter that quickly reads what wasn't sold. */
function forgetSought(): void {
  for (const { code } of useSought.getState().articles) {
    tellMissing(code, 'Buka layar kasir, lalu pindai ulang.');
  }
  useSought.setState({ articles: [] });
}
