import { query, runBatch, type BatchStatement, type Query } from '@/db/database';
import { nowIso } from '@/lib/time';
import { deleteSettingStatement, settingUpsertStatement } from '@/db/settings';

/** Something that staff have to read, also where the app ends before they do. */
export interface KeptNotice {
  orderId: string;
  judul: string;
  pesan: string;
}

/** What was told, each with what is to be told instead of it. */
export type CorrectedNotices = (readonly [KeptNotice, readonly KeptNotice[]])[];

/** Notices are kept by each tablet for itself, and money must not move twice. */
export const ONCE_ONLY = 'Tablet lain mungkin menampilkan pesan ini juga. Lakukan sekali saja.';

const PREFIX = 'kabar:';

export function noticeStatement(notice: KeptNotice): BatchStatement {
  return settingUpsertStatement(PREFIX + notice.orderId, JSON.stringify(notice));
}

/** For what is looked at again and again, and may be told in parts later. */
export function firstNoticeStatement(notice: KeptNotice): BatchStatement {
  return {
    statement: 'INSERT OR IGNORE INTO app_settings (key, value, updated_at) VALUES (?, ?, ?)',
    values: [PREFIX + notice.orderId, JSON.stringify(notice), nowIso()],
  };
}

export async function listKeptNotices(read: Query = query): Promise<KeptNotice[]> {
  const rows = await read<{ value: string }>(
    `SELECT value FROM app_settings WHERE key GLOB '${PREFIX}*' ORDER BY updated_at`,
  );
  return rows.map(({ value }) => JSON.parse(value) as KeptNotice);
}

export const forgetNoticeStatement = (orderId: string) => deleteSettingStatement(PREFIX + orderId);

export async function forgetNotice({ orderId }: Pick<KeptNotice, 'orderId'>): Promise<void> {
  await runBatch([forgetNoticeStatement(orderId)]);
}
