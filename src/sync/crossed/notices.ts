import type { BatchStatement, Query } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { noticeStatement, ONCE_ONLY, type KeptNotice } from '@/services/kitchen/kept-notices';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';

const TOLD = 'uang_silang:';

/** Something that two tablets did at once, told once for each id. */
export interface Crossed extends Omit<KeptNotice, 'orderId'> {
  id: string;
}

/** Looks at what has happened since then, and at what has arrived just now, however old it is. */
export type Find = (read: Query, since: string, arrived: PulledTables) => Promise<Crossed[]>;

/** What these rows are about, for `json_each`. */
export const idsIn = (rows: readonly PulledRow[] = [], column: string) =>
  JSON.stringify(rows.map((row) => row[column]));

export async function withoutTold(read: Query, found: readonly Crossed[]): Promise<Crossed[]> {
  if (found.length === 0) return [];
  const known = await read<{ key: string }>(`SELECT key FROM app_settings WHERE key GLOB '${TOLD}*'`);
  const keys = new Set(known.map(({ key }) => key));
  return found.filter(({ id }) => !keys.has(TOLD + id));
}

export function crossedNoticeStatements({ id, judul, pesan }: Crossed): BatchStatement[] {
  const orderId = TOLD + id;
  const notice = { orderId, judul, pesan: `${pesan} ${ONCE_ONLY}` };
  return [noticeStatement(notice), settingUpsertStatement(orderId, '1')];
}
