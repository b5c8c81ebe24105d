import { parseStoredTime } from '@/lib/time';
import type { KitchenCard, KitchenCardItem } from './kitchen-cards';

export interface BoardItem extends KitchenCardItem {
  /** Nothing is left to do here; the line keeps its place until nobody touches the screen. */
  selesai?: boolean;
}

export type BoardCard = Omit<KitchenCard, 'items'> & { items: BoardItem[] };

/** What is shown stays where it is: what is done fades, and what is new comes after it. */
export function keepPlaces(shown: readonly BoardCard[], now: readonly KitchenCard[]): BoardCard[] {
  return mergeInPlace(
    shown,
    now,
    ({ kunci }) => kunci,
    (card, fresh) => ({
      ...(fresh ?? card),
      items: mergeInPlace(
        card.items,
        fresh?.items ?? [],
        ({ id }) => id,
        (item, newer) => newer ?? { ...item, selesai: true },
      ),
    }),
  );
}

/** What the cards will say once the lines are marked, for the screen that doesn't wait for it. */
export function withMarkedLines(
  cards: readonly KitchenCard[],
  lineIds: readonly string[],
  mark: 'ready' | 'delivered',
): KitchenCard[] {
  const change = (item: KitchenCardItem): KitchenCardItem => {
    if (!lineIds.includes(item.id)) return item;
    if (mark === 'ready') return { ...item, status: 'ready' };
    return item.status === 'ready' ? { ...item, status: 'served' } : { ...item, diantar: item.dibuat };
  };
  return cards.map((card) => ({ ...card, items: card.items.map(change) }));
}

export function minutesSince(time: string, now: number): number {
  return Math.max(0, Math.floor((now - parseStoredTime(time).getTime()) / 60_000));
}

/** "9m", "1j 5m". */
export function formatAgeShort(minutes: number): string {
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}j ${minutes % 60}m`;
}

function mergeInPlace<Shown, Fresh extends Shown>(
  shown: readonly Shown[],
  now: readonly Fresh[],
  keyOf: (item: Shown) => string,
  merge: (item: Shown, fresh: Fresh | undefined) => Shown,
): Shown[] {
  const fresh = new Map(now.map((item) => [keyOf(item), item]));
  const stayed = shown.map((item) => merge(item, fresh.get(keyOf(item))));
  const known = new Set(shown.map(keyOf));
  return [...stayed, ...now.filter((item) => !known.has(keyOf(item)))];
}
