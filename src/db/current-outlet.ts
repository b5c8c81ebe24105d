import { query, type Query } from './database';
import type { Tables } from './rows';
import { readSetting } from './settings';

let cachedOutletId: string | null = null;

/** The outlet to work on: the given one, else the tablet's own, else the oldest. */
export async function resolveOutletId(outletId?: string | null, read: Query = query): Promise<string> {
  if (outletId) return outletId;
  if (cachedOutletId) return cachedOutletId;
  const chosen = await readSetting('outlet_id', read);
  const oldest = 'SELECT id FROM outlets ORDER BY created_at, id LIMIT 1';
  const found = chosen || (await read<{ id: string }>(oldest))[0]?.id;
  if (!found) throw new Error('Belum ada outlet. Buat outlet dulu di Kelola Outlet.');
  cachedOutletId = found;
  return found;
}

/** After another outlet was chosen, or the settings were read anew. */
export function clearCachedOutletId(): void {
  cachedOutletId = null;
}

export async function readOutlet(id: string | null, read: Query = query): Promise<Tables['outlets'] | null> {
  return (await read<Tables['outlets']>('SELECT * FROM outlets WHERE id = ?', [id]))[0] ?? null;
}
