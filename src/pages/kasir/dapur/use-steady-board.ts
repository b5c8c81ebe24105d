/*
 * Keeps the cards on the screen apart from the newest ones. New cards first pass through
 * keepPlaces; their own order is taken over by `settle`, which goes to useQuietMoment and to the
 * caller. A new view skips this and shows its cards as they come.
 */
import { replaceEqualDeep } from '@tanstack/react-query';
import { useCallback, useRef, useState } from 'react';
import { BLIND_MS, useQuietMoment } from '@/components/use-steady-order';
import { keepPlaces, type BoardCard } from '@/lib/kitchen/kitchen-board';
import type { KitchenCard } from '@/lib/kitchen/kitchen-cards';

/** The cards without anything jumping under a finger. Another `view` starts anew. */
export function useSteadyBoard(cards: KitchenCard[], view: string) {
  const [board, setBoard] = useState<{ view: string; cards: KitchenCard[]; shown: BoardCard[] }>({
    view,
    cards,
    shown: cards,
  });
  // Setting state here makes React render again at once, so `cards` must stay the same array while
  // nothing changes: one built anew in each render would never come to an end.
  if (board.view !== view) setBoard({ view, cards, shown: cards });
  else if (board.cards !== cards) {
    // What hasn't changed stays the same object, so that only the changed cards are drawn anew.
    setBoard({ view, cards, shown: replaceEqualDeep(board.shown, keepPlaces(board.shown, cards)) });
  }

  // Starts so far back that hasJustMoved is false until the first settle.
  const movedAt = useRef(-BLIND_MS);
  const settle = useCallback(() => {
    movedAt.current = performance.now();
    setBoard((now) => ({ ...now, shown: replaceEqualDeep(now.shown, now.cards) }));
  }, []);
  const isSettled = hasSamePlaces(board.shown, board.cards);
  useQuietMoment(!isSettled, settle);

  const hasJustMoved = useCallback(() => performance.now() - movedAt.current < BLIND_MS, []);
  return { shown: board.shown, settle, hasJustMoved };
}

/**
 * A shown item marked `selesai` also counts as a difference, even when all cards stand in their
 * places.
 */
function hasSamePlaces(shown: readonly BoardCard[], cards: readonly KitchenCard[]): boolean {
  return (
    shown.length === cards.length &&
    shown.every(
      ({ kunci, items }, place) =>
        kunci === cards[place]!.kunci && items.every(({ selesai }) => selesai !== true),
    )
  );
}
