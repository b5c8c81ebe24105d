import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { parseObject, recordOf, textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import type { PullFacts } from './pull-facts';

const LIST_BEGAN_KEY = 'tarikan_mulai_pada';

/** Where in a long list an answer stands. With the first part come the server's figures, which know of all the others. */
export interface ListPart {
  /** When the figures came: those that were written bear this very time. Empty if nobody has noted it. */
  figuresCame: string;
  /**
   * The same of those that had come before, when the tablet went dark before it had noted its place: the list began anew,
   * and tells more than they knew.
   */
  cameBefore: readonly string[];
  /** They came with an earlier part. */
  isRest: boolean;
  hasMore: boolean;
  /** Of what was sold here the server may have heard already, and tell of it only later. Not when everything comes anew. */
  mayKnowSales: boolean;
}

export async function readListPart({
  answer,
  cursor: { place, hasGoneBack },
}: Pick<PullFacts, 'answer' | 'cursor'>): Promise<ListPart> {
  const { pada, sejak, sebelumnya } = recordOf(parseObject(await readSetting(LIST_BEGAN_KEY, query)));
  const cameBefore = Array.isArray(sebelumnya) ? sebelumnya.map(textOf) : [];
  const hasMore = answer.masih_ada === true;
  const part = { hasMore, mayKnowSales: hasMore && place !== '' };
  if (!answer.outlet) return { ...part, figuresCame: textOf(pada), cameBefore, isRest: Boolean(pada) };
  const isRepeated = place !== '' && place === sejak && !hasGoneBack;
  return {
    ...part,
    figuresCame: serverNowIso(),
    cameBefore: isRepeated ? [...cameBefore, textOf(pada)] : [],
    isRest: false,
  };
}

/** Belongs before the figures. */
export function listBeganStatements(
  { figuresCame, cameBefore, isRest, hasMore }: ListPart,
  { cursor }: Pick<PullFacts, 'cursor'>,
): BatchStatement[] {
  if (isRest || !hasMore || !figuresCame) return [];
  const noted = { pada: figuresCame, sejak: cursor.place, sebelumnya: cameBefore };
  return [settingUpsertStatement(LIST_BEGAN_KEY, JSON.stringify(noted))];
}
