import { queryOptions } from '@tanstack/react-query';
import { query, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateRow } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { nextPosition } from './list-position';
import { freeName, logListChange } from './named-list';
import { removalStatements } from './row-removal';

/** Kitchen stations: each sees its own menu items, and an item without one is seen by all. */

export type Kitchen = Tables['kitchens'] & { item_count: number };

export const activeKitchensQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['kitchens-active', outletId],
    queryFn: () => listKitchens(false, outletId),
    enabled: outletId !== '',
  });

export const allKitchensQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['kitchens-all', outletId],
    queryFn: () => listKitchens(true, outletId),
    enabled: outletId !== '',
  });

/** The outlet's own stations and those that all outlets share, each with the number of its active items. */
export function listKitchens(withInactive: boolean, outletId: string): Promise<Kitchen[]> {
  return query(
    `SELECT kitchens.*,
       (SELECT COUNT(*) FROM menu_items WHERE kitchen_id = kitchens.id AND is_active = 1) AS item_count
     FROM kitchens WHERE (outlet_id = ? OR outlet_id IS NULL)${withInactive ? '' : ' AND is_active = 1'}
     ORDER BY sort_order, name`,
    [outletId],
  );
}

export async function createKitchen(name: string, outletId: string | null, userId: string): Promise<string> {
  const station = await freeName('kitchens', name, 'Nama stasiun wajib diisi.', 'Stasiun');
  const id = newId();
  await runBatch([
    insertRow('kitchens', {
      id,
      outlet_id: outletId,
      name: station,
      is_active: 1,
      sort_order: await nextPosition('kitchens'),
      created_at: nowIso(),
    }),
  ]);
  logListChange('kitchen_create', userId, id, { name: station });
  return id;
}

export async function setKitchenActive(id: string, active: boolean, userId: string): Promise<void> {
  await runBatch([updateRow('kitchens', id, { is_active: active ? 1 : 0 })]);
  logListChange(active ? 'kitchen_enable' : 'kitchen_disable', userId, id);
}

/** The station's items are seen by all stations again. */
export async function deleteKitchen(id: string, userId: string): Promise<void> {
  await runBatch([
    { statement: 'UPDATE menu_items SET kitchen_id = NULL, is_dirty = 1 WHERE kitchen_id = ?', values: [id] },
    ...removalStatements('kitchens', id),
  ]);
  logListChange('kitchen_delete', userId, id);
}
