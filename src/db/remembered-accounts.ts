import { buildSettings } from '@/config/build-settings';
import { DATA_DAMAGED } from '@/lib/message-of';
import { files } from '@/platform/files';
import type { Query } from './database';
import { marks } from './statements';

/**
 * A file beside the database while people have accounts of their own in it. Browsers write their small settings late:
 * those would outlive a reset that is followed by a sudden end.
 */
const REMEMBERED = 'punya-akun-sendiri';

const BUILT_IN = buildSettings.builtInAccounts.map(({ email }) => email);
/** Built-in accounts that nobody has touched don't count: a new tablet makes them by itself. */
const OWN_ACCOUNT = `SELECT 1 FROM users
  WHERE updated_at IS NOT created_at OR COALESCE(email, '') NOT IN (${marks(BUILT_IN)}) LIMIT 1`;

/**
 * A damaged file can look like a new one, which would invite anybody with the built-in password. Nothing is
 * written before this, so that the data can still be saved.
 */
export async function refuseLostAccounts(query: Query): Promise<void> {
  const table = await query("SELECT 1 FROM sqlite_schema WHERE name = 'users'");
  if (table.length > 0 && (await hasOwnAccounts(query))) return;
  if (await files.read('app', REMEMBERED).catch(() => null)) throw new Error(DATA_DAMAGED);
}

/** Whether people work here, and not only the examples of a new tablet. */
export async function hasOwnAccounts(query: Query): Promise<boolean> {
  return (await query(OWN_ACCOUNT, BUILT_IN)).length > 0;
}

/** Follows every change of the accounts. */
export async function rememberAccounts(query: Query): Promise<void> {
  if (await hasOwnAccounts(query)) await files.write('app', REMEMBERED, '1');
  else await forgetAccounts();
}

/** Before a tablet is emptied on purpose: it starts as a new one, however soon. */
export function forgetAccounts(): Promise<void> {
  return files.remove('app', REMEMBERED);
}
