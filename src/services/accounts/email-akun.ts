/*
 * Settles which account keeps an e-mail when pulled users claim one that is already taken, and
 * remembers the ones withheld. Claims are compared in normalised form, first with accounts outside
 * the pull, then among the pulled ones. The caller gets rows to write, statements to run before
 * them and a list of losers, from which the map under HELD_EMAILS_KEY can be built.
 */
import { parseObject } from '@/lib/parse-object';
import { query, type BatchStatement } from '@/db/database';
import { readSetting } from '@/db/settings';

/** Remembers the e-mail of accounts that had to give it to another one. */
export const HELD_EMAILS_KEY = 'akun_email_ditahan';

/**
 * A missing email field means that the record says nothing about it, which differs from null.
 */
export interface PulledUser {
  id: string;
  email?: unknown;
}

export interface ReleasedEmail {
  id: string;
  email: string;
  pemegang: string;
}

/**
 * Run sebelum before writing baris, or a swap breaks on the unique e-mail.
 */
export interface PulledEmailResolution<User extends PulledUser> {
  baris: User[];
  sebelum: BatchStatement[];
  dilepas: ReleasedEmail[];
}

/**
 * E-mails are unique here, while the server may hand one from account to account between two pulls.
 * Decides who keeps each, and clears the old owners before the new rows are written.
 */
export async function resolvePulledUserEmails<User extends PulledUser>(
  incoming: readonly User[],
): Promise<PulledEmailResolution<User>> {
  if (incoming.length === 0) return { baris: [], sebelum: [], dilepas: [] };
  const local = await query<{ id: string; email: string | null }>('SELECT id, email FROM users');
  const localEmail = new Map(local.map(({ id, email }) => [id, email]));
  const incomingIds = new Set(incoming.map(({ id }) => id));
  const holders = new Map<string, string>();
  for (const { id, email } of local) {
    const key = normaliseEmail(email);
    // Accounts in the pull are left out, since their stored e-mail may be about to change.
    if (key && !incomingIds.has(id)) holders.set(key, id);
  }
  const winners = chooseWinners(incoming, holders, localEmail);

  const result: PulledEmailResolution<User> = { baris: [], sebelum: [], dilepas: [] };
  for (const record of incoming) {
    if (!('email' in record)) {
      result.baris.push(record);
      continue;
    }
    const key = normaliseEmail(record.email);
    // No key is in both maps, because chooseWinners skips those with a holder outside the pull.
    const holder = key ? (holders.get(key) ?? winners.get(key)) : undefined;
    const keeps = key !== '' && (!holder || holder === record.id);
    // Kept as the server wrote it, capitals and spaces included. An empty one becomes null without
    // counting as released.
    const kept = keeps ? (record.email as string) : null;
    if (key && !keeps)
      result.dilepas.push({ id: record.id, email: record.email as string, pemegang: holder! });
    result.baris.push(kept === record.email ? record : { ...record, email: kept });
    const stored = localEmail.get(record.id);
    // Only a stored e-mail that changes is cleared first. The comparison is exact, so a change of
    // capitals counts too. Rows marked dirty are left alone by the statement.
    if (stored !== undefined && stored !== null && stored !== kept) {
      const statement = 'UPDATE users SET email = NULL WHERE id = ? AND COALESCE(is_dirty, 0) = 0';
      result.sebelum.push({ statement, values: [record.id], unit: `users:${record.id}` });
    }
  }
  return result;
}

export async function readHeldEmails(): Promise<Record<string, string>> {
  // A missing setting gives an empty map, and entries that aren't filled strings are dropped.
  const stored = Object.entries(parseObject(await readSetting(HELD_EMAILS_KEY)) ?? {});
  return Object.fromEntries(
    stored.filter((entry): entry is [string, string] => typeof entry[1] === 'string' && entry[1] !== ''),
  );
}

export async function userIdsWithoutEmail(): Promise<Set<string>> {
  const rows = await query<{ id: string }>(`SELECT id FROM users WHERE TRIM(COALESCE(email, '')) = ''`);
  return new Set(rows.map(({ id }) => id));
}

/**
 * Read withoutEmail after the pulled rows are written: before that, a loser may still have its old
 * e-mail and would be dropped here.
 */
export function buildHeldEmailMap(
  released: readonly ReleasedEmail[],
  previous: Record<string, string>,
  withoutEmail: ReadonlySet<string>,
): Record<string, string> {
  // For an id in both, the newly released e-mail replaces the earlier one, as the later entry
  // wins.
  const entries = [...Object.entries(previous), ...released.map(({ id, email }) => [id, email] as const)];
  return Object.fromEntries(entries.filter(([id]) => withoutEmail.has(id)));
}

export function normaliseEmail(email: unknown): string {
  return typeof email === 'string' ? email.trim().toLowerCase() : '';
}

function chooseWinners(
  incoming: readonly PulledUser[],
  holders: ReadonlyMap<string, string>,
  localEmail: ReadonlyMap<string, string | null>,
): Map<string, string> {
  const winners = new Map<string, string>();
  const hasIt = (id: string, key: string) => normaliseEmail(localEmail.get(id)) === key;
  for (const { id, email } of incoming) {
    const key = normaliseEmail(email);
    if (!key || holders.has(key)) continue;
    const winner = winners.get(key);
    // Whoever has the e-mail locally comes first. If both or neither do, the smaller id wins, so
    // the order of the records doesn't matter.
    const better =
      winner === undefined || (hasIt(id, key) === hasIt(winner, key) ? id < winner : hasIt(id, key));
    if (better) winners.set(key, id);
  }
  return winners;
}
