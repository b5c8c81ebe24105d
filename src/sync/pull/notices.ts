import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { parseObject } from '@/lib/parse-object';
import type { PullCursor } from './cursor';
import { proposalDecisionStatements, retryRequestStatements } from './decisions';
import type { PulledRow } from '@/sync/ground/statement';

const KEY = 'pemberitahuan_diterima';

/**
 * The server says the same until a later cursor shows that it has arrived, and again when the tablet goes back. Once
 * is enough: a refused dish may have been corrected since, and an order mustn't be tried for ever.
 */
export async function noticeStatements(
  { earliest, place, hasGoneBack }: PullCursor,
  { usulan_keputusan: decisions, kirim_ulang: requests }: PulledRow,
): Promise<BatchStatement[]> {
  if (![decisions, requests].some((list) => Array.isArray(list) && list.length > 0)) return [];
  const stored = parseObject(await readSetting(KEY, query));
  const known: unknown[] = stored?.sejak === earliest && Array.isArray(stored.isi) ? stored.isi : [];
  // From a later place, the same words mean that the owner has said them again.
  const mayRepeat = hasGoneBack || stored?.terakhir === place;
  const isNews = (notice: unknown) => !mayRepeat || !known.includes(JSON.stringify(notice));
  const [decided, wanted] = [decisions, requests].map((list) =>
    Array.isArray(list) ? list.filter(isNews) : [],
  );
  const news = [...decided!, ...wanted!].map((notice) => JSON.stringify(notice));
  if (news.length === 0) return [];
  const isi = [...new Set([...known, ...news])];
  return [
    ...proposalDecisionStatements(decided),
    ...retryRequestStatements(wanted),
    settingUpsertStatement(KEY, JSON.stringify({ sejak: earliest, terakhir: place, isi })),
  ];
}
