import { query } from '@/db/background';
import { groupBy } from '@/lib/group-by';
import { formatQty } from '@/lib/money/quantity';
import { keepNotices } from '@/services/kitchen/kept-notices';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import type { PulledTables } from './statement';

interface CrowdedOutDish {
  id: string;
  nota: string;
  pemesan: string;
  name: string;
  quantity: number;
}

/**
 * What was added here to a bill that another tablet has gone on with meanwhile. The server took that one's work, and
 * its copy, which comes in now, lacks these dishes. The kitchen may have made them long ago.
 */
export function findCrowdedOutDishes({ orders, order_items }: PulledTables): Promise<CrowdedOutDish[]> {
  const ids = (rows: PulledTables['orders'] = []) => JSON.stringify(rows.map(({ id }) => id));
  return query(
    `SELECT baris.id, nota.id AS nota, baris.name, baris.quantity,
       COALESCE(NULLIF(nota.customer_name, ''), nota.local_order_number) AS pemesan
     FROM orders AS nota JOIN order_items AS baris ON baris.order_id = nota.id
     WHERE nota.id IN (SELECT value FROM json_each(?)) AND COALESCE(nota.is_dirty, 0) = 0
       AND baris.synced_at IS NULL AND COALESCE(baris.cancelled, 0) = 0
       AND baris.id NOT IN (SELECT value FROM json_each(?))`,
    [ids(orders), ids(order_items)],
  );
}

/** Nobody would ever charge for them. */
export async function tellOfCrowdedOutDishes(found: readonly CrowdedOutDish[]): Promise<void> {
  if (found.length === 0) return;
  const kept = await query<{ id: string }>(
    'SELECT id FROM order_items WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(found.map(({ id }) => id))],
  );
  const gone = found.filter(({ id }) => !kept.some((line) => line.id === id));
  if (gone.length === 0) return;
  await keepNotices(
    [...groupBy(gone, ({ nota }) => nota)].map(([order, dishes]) => {
      const names = dishes.map(({ name, quantity }) => `${formatQty(quantity)}× ${name}`).join(', ');
      return {
        orderId: `terdesak:${order}:${dishes[0]!.id}`,
        judul: 'Menu belum masuk bill',
        pesan: `${names} untuk ${dishes[0]!.pemesan} ditambah di sini saat bill-nya diubah di perangkat lain. Masukkan lagi supaya ikut ditagih.`,
      };
    }),
  );
  await useKitchenPrintStore.getState().muatKabar();
}
