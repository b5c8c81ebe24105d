import { logAction } from '@/db/audit';
import { getFirst } from '@/db/database';

/** The trimmed name, which no other entry of the list may have, whichever outlet made it. */
export async function freeName(
  table: 'payment_methods' | 'kitchens',
  name: string,
  whenEmpty: string,
  noun: string,
): Promise<string> {
  const trimmed = name.trim();
  if (!trimmed) throw new Error(whenEmpty);
  if (await getFirst(`SELECT 1 FROM ${table} WHERE name = ? COLLATE NOCASE`, [trimmed])) {
    throw new Error(`${noun} "${trimmed}" sudah ada.`);
  }
  return trimmed;
}

/** Notes a change that is already stored. */
export function logListChange(
  action: string,
  userId: string,
  targetId: string,
  detail?: Record<string, unknown>,
): void {
  void logAction({ category: 'setting', action, userId, targetId, detail });
}
