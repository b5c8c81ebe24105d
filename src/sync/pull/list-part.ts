import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { parseObject, recordOf, textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import type { PullFacts } from './pull-facts';

const LIST_BEGAN_KEY = 'tarikan_mulai_pada';

/** Where in a long list an answer stands. With the first part come the server's figures, which know of all the others. */
export interface ListPart {
  /** When the figures came; empty if nobody has noted it. */
  figuresCame: string;
  /** They came with an earlier part. */
  isRest: boolean;
  hasMore: boolean;
  /** Of what was sold here the server may have heard already, and tell of it only later. Not when everything comes anew. */
  mayKnowSales: boolean;
  /** The tablet went dark before it had noted its place: the list began anew, and tells more than the first figures knew. */
  isRepeated: boolean;
}

export async function readListPart({
  answer,
  cursor,
}: Pick<PullFacts, 'answer' | 'cursor'>): Promise<ListPart> {
  const noted = recordOf(parseObject(await readSetting(LIST_BEGAN_KEY, query)));
  const hasMore = answer.masih_ada === true;
  const pada = textOf(noted.pada);
  const part = { hasMore, mayKnowSales: hasMore && cursor.place !== '' };
  if (!answer.outlet) {
    return { ...part, figuresCame: pada, isRest: pada !== '', isRepeated: noted.diulang === true };
  }
  const isRepeated = cursor.place !== '' && cursor.place === noted.sejak && !cursor.hasGoneBack;
  return { ...part, figuresCame: isRepeated ? pada : serverNowIso(), isRest: false, isRepeated };
}

/** Belongs before the figures. */
export function listBeganStatements(
  { figuresCame, isRepeated, isRest, hasMore }: ListPart,
  { cursor }: Pick<PullFacts, 'cursor'>,
): BatchStatement[] {
  if (isRest || !hasMore || !figuresCame) return [];
  const noted = { pada: figuresCame, sejak: cursor.place, ...(isRepeated && { diulang: true }) };
  return [settingUpsertStatement(LIST_BEGAN_KEY, JSON.stringify(noted))];
}
