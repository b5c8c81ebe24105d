import type { OrderType } from '@/lib/order/order-values';

/** The dishes of one order that were sent to the kitchen at the same time. */
export interface KitchenCard {
  kunci: string;
  /** The guests had ordered something before. */
  tambahan: boolean;
  /** The order. */
  id: string;
  local_order_number: string;
  order_type: OrderType;
  order_status: string;
  table_number: string | null;
  arena_meja: string | null;
  /** When they were sent. */
  created_at: string;
  items: KitchenCardItem[];
}

export interface KitchenCardItem {
  id: string;
  name: string;
  /** The portions to show. */
  qty: number;
  satuan: string | null;
  notes: string | null;
  modifiers: string | null;
  /** What a bundle holds, one dish a line. */
  komponen: string | null;
  status: string;
  qty_total: number;
  dibuat: number;
  diantar: number;
}

/** A dish with the order that it belongs to. */
export type KitchenItem = KitchenCardItem &
  Omit<KitchenCard, 'id' | 'items' | 'kunci' | 'tambahan'> & { order_id: string };

/** What the kitchen still has to make. */
export function kitchenToMakeCards(cards: readonly KitchenCard[]): KitchenCard[] {
  return filterCardItems(cards, ({ status, qty_total, dibuat }) =>
    status === 'ready' || status === 'served' ? 0 : qty_total - dibuat,
  );
}

/** What is made and waits to be carried out. */
export function kitchenReadyCards(cards: readonly KitchenCard[]): KitchenCard[] {
  return filterCardItems(cards, ({ status, qty_total, dibuat, diantar }) => {
    if (status === 'served') return 0;
    return (status === 'ready' ? qty_total : dibuat) - diantar;
  });
}

/** Every dish with its order. The kitchen's screen keeps cards, also for one dish each. */
export function flattenKitchenCards(cards: readonly KitchenCard[]): KitchenItem[] {
  return cards.flatMap(({ id, items, kunci: _key, tambahan: _addition, ...order }) =>
    items.map((item) => ({ ...order, ...item, order_id: id })),
  );
}

function filterCardItems(
  cards: readonly KitchenCard[],
  portions: (item: KitchenCardItem) => number,
): KitchenCard[] {
  return cards.flatMap((card) => {
    const items = card.items.flatMap((item) => {
      const qty = portions(item);
      return qty > 0 ? [{ ...item, qty }] : [];
    });
    return items.length > 0 ? [{ ...card, items }] : [];
  });
}
