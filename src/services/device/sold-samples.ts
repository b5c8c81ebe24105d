import { bacaSerentak, query, runBatch, type BatchStatement } from '@/db/database';
import { RESTORED_KEY } from '@/db/data-epoch';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import { readOutletOfData } from '@/services/central/bound-outlet';
import { cleanSampleData, type SampleCleanupReport } from './sample-cleanup';
import { changeRows, keepWhatIsNeeded, readCandidates } from './sample-rows';

/** What somebody has to know, and to decide, before a tablet that has sold by itself joins a business. */
export interface JoiningQuestion {
  /** Dishes on the counter that are the app's examples. */
  examples: number;
  soldExamples: number;
  /** The tablet joins with one outlet: the bills of its others go nowhere. */
  leftBehind: { outlet: string; bills: number }[];
  /** What a backup brought goes to the new outlet, also from one whose own tablet still has it. */
  restoredBills: number;
}

const COUNTS_SQL = `(status = 'paid' OR ${UNPAID_STATUS_SQL})`;

/** Null where there is nothing to ask: all that was sold here is the outlet's own, and stays on the counter. */
export async function readJoiningQuestion(): Promise<JoiningQuestion | null> {
  if (await readOutletOfData()) return null;
  const { all, sold } = await readSampleDishes();
  const leftBehind = await query<{ outlet: string; bills: number }>(
    `SELECT outlets.name AS outlet, COUNT(*) AS bills FROM orders JOIN outlets ON outlets.id = orders.outlet_id
     WHERE ${COUNTS_SQL} AND outlets.id <> (SELECT value FROM app_settings WHERE key = 'outlet_id')
     GROUP BY outlets.id ORDER BY outlets.name`,
  );
  const [restored] = await query<{ bills: number }>(
    `SELECT COUNT(*) AS bills FROM orders WHERE ${COUNTS_SQL}
       AND outlet_id = (SELECT value FROM app_settings WHERE key = 'outlet_id')
       AND EXISTS (SELECT 1 FROM app_settings WHERE key = ?)`,
    [RESTORED_KEY],
  );
  const restoredBills = restored!.bills;
  if (sold.length === 0 && leftBehind.length === 0 && restoredBills === 0) return null;
  return { examples: all.length, soldExamples: sold.length, leftBehind, restoredBills };
}

/**
 * Makes the sold examples dishes that the owner has changed: the clean-up leaves those on the counter with all that
 * they need, and tells the server of them.
 */
export async function keepSoldSamples(): Promise<BatchStatement> {
  const { sold } = await readSampleDishes();
  return changeRows('UPDATE menu_items SET is_dirty = 1', 'id', sold);
}

/**
 * A clean-up leaves the dishes that bills name, switched off. The server hears of them, too: it would refuse those
 * bills. Their prices and promotions stay here, where no bill needs them any more.
 */
export const TELL_OF_USED_DISHES: readonly BatchStatement[] = [
  'menu_categories',
  'menu_items',
  'item_variants',
  'modifiers',
  'modifier_options',
].map((table) => ({
  statement: `UPDATE ${table} SET is_dirty = 1 WHERE synced_at IS NULL AND COALESCE(is_dirty, 0) = 0`,
  values: [],
}));

/** What a tablet that works by itself may be selling: people decide on that first. */
export async function countSoldSamples(): Promise<number> {
  return (await readSampleDishes()).sold.length;
}

export async function clearMenuOfSamples({
  keepsSold,
}: {
  keepsSold: boolean;
}): Promise<SampleCleanupReport> {
  if (keepsSold) await runBatch([await keepSoldSamples()]);
  return cleanSampleData(TELL_OF_USED_DISHES);
}

function readSampleDishes(): Promise<{ all: string[]; sold: string[] }> {
  return bacaSerentak(async (read) => {
    const rows = await readCandidates(read);
    keepWhatIsNeeded(rows);
    const all = (rows.get('menu_items') ?? []).flatMap(({ id, row, isSample }) =>
      id && isSample && row.is_active !== 0 ? [id] : [],
    );
    const sold = await read<{ id: string }>(
      `SELECT value AS id FROM json_each(?) AS menu
       WHERE EXISTS (SELECT 1 FROM reservasi_barang WHERE menu_item_id = menu.value) OR EXISTS (
         SELECT 1 FROM order_items AS oi WHERE oi.menu_item_id = menu.value AND oi.cancelled = 0
           AND EXISTS (SELECT 1 FROM orders WHERE id = oi.order_id AND ${COUNTS_SQL}))`,
      [JSON.stringify(all)],
    );
    return { all, sold: sold.map(({ id }) => id) };
  });
}
