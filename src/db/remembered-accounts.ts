import { buildSettings } from '@/config/build-settings';
import { DATA_DAMAGED } from '@/lib/message-of';
import { preferences } from '@/platform/preferences';
import type { Query } from './database';
import { marks } from './statements';

/** Stands beside the database: whether people have accounts of their own in it. */
const REMEMBERED = 'punya_akun_sendiri';

const BUILT_IN = buildSettings.builtInAccounts.map(({ email }) => email);
/** Built-in accounts that nobody has touched don't count: a new tablet makes them by itself. */
const OWN_ACCOUNT = `SELECT 1 FROM users
  WHERE updated_at IS NOT created_at OR COALESCE(email, '') NOT IN (${marks(BUILT_IN)}) LIMIT 1`;

/**
 * A damaged file can look like a new one, which would invite anybody with the built-in password. Nothing is
 * written before this, so that the data can still be saved.
 */
export async function refuseLostAccounts(query: Query): Promise<void> {
  if (!(await preferences.get(REMEMBERED).catch(() => null))) return;
  const table = await query("SELECT 1 FROM sqlite_schema WHERE name = 'users'");
  if (table.length > 0 && (await query(OWN_ACCOUNT, BUILT_IN)).length > 0) return;
  throw new Error(DATA_DAMAGED);
}

/** Follows every change of the accounts: a tablet that was emptied on purpose starts as a new one. */
export async function rememberAccounts(query: Query): Promise<void> {
  if ((await query(OWN_ACCOUNT, BUILT_IN)).length > 0) await preferences.set(REMEMBERED, '1');
  else await preferences.remove(REMEMBERED);
}
