import { query } from '@/db/background';
import { groupBy } from '@/lib/group-by';
import type { PushRecord } from './units';

type Row = PushRecord['data'];

/** A reservation without what only the central server writes. */
export function withoutPullOnly({
  sumber: _source,
  lama_makan_menit: _length,
  batas_batal_jam: _deadline,
  dp_minta_kembali: _wish,
  ubah_jadwal_kali: _changes,
  bentrok_online: _clash,
  ...reservation
}: Row): Row {
  return reservation;
}

/** A sale stays in the drawer that took the money, also where that drawer isn't known. */
export function withDrawer(order: Row): Row {
  return { ...order, shift_id: order.shift_id ?? order.shift_id_asal };
}

/** A product with its options and, for a bundle, its contents: they have no way of their own to the server. */
export async function withLinks(items: Row[]): Promise<Row[]> {
  if (items.length === 0) return items;
  const ids = [JSON.stringify(items.map(({ id }) => id))];
  const links = await query<{ item_id: string; modifier_id: string }>(
    'SELECT item_id, modifier_id FROM item_modifiers WHERE item_id IN (SELECT value FROM json_each(?))',
    ids,
  );
  const parts = await query<{
    parent_item_id: string;
    child_item_id: string;
    quantity: number;
    sort_order: number;
  }>(
    `SELECT parent_item_id, child_item_id, quantity, sort_order FROM menu_item_components
     WHERE parent_item_id IN (SELECT value FROM json_each(?)) ORDER BY sort_order`,
    ids,
  );
  const linksOf = groupBy(links, (link) => link.item_id);
  const partsOf = groupBy(parts, (part) => part.parent_item_id);
  return items.map(({ jenis_item, merek, rak, ...item }) => {
    const id = String(item.id);
    return {
      ...item,
      ...(jenis_item ? { jenis_item } : {}),
      ...(merek === null ? {} : { merek }),
      ...(rak === null ? {} : { rak }),
      modifier_ids: (linksOf.get(id) ?? []).map(({ modifier_id }) => modifier_id),
      ...(item.is_bundle === 1
        ? { bundle_items: (partsOf.get(id) ?? []).map(({ parent_item_id: _parent, ...part }) => part) }
        : {}),
    };
  });
}

/** A partial refund names what came back. */
export async function withRefundItems(refunds: Row[]): Promise<Row[]> {
  const partial = refunds.filter(({ jenis }) => jenis === 'sebagian');
  if (partial.length === 0) return refunds;
  const items = await query<{ id: string; refund_id: string; order_item_id: string; quantity: number }>(
    `SELECT id, refund_id, order_item_id, quantity FROM refund_items
     WHERE refund_id IN (SELECT value FROM json_each(?)) ORDER BY order_item_id`,
    [JSON.stringify(partial.map(({ id }) => id))],
  );
  const itemsOf = groupBy(items, (item) => item.refund_id);
  return refunds.map((refund) =>
    refund.jenis === 'sebagian'
      ? {
          ...refund,
          items: (itemsOf.get(String(refund.id)) ?? []).map(({ refund_id: _refund, ...item }) => item),
        }
      : refund,
  );
}
