import { familyOf } from '@/lib/derived-id';
import { isByHand } from '@/lib/order/discount';
import { textOf } from '@/lib/parse-object';
import type { PulledRow } from '@/sync/ground/statement';
import { billFactsOf, givenIn, isOffBill, isSameFact, isSameGift, type BillCopy } from './bill-copy';
import type { BillVersions, Choice } from './join-bill';
import { givenBefore } from './told-bills';

/**
 * What staff gave by hand on either tablet stays, unless somebody has taken it off. A voucher or a promotion is one
 * choice.
 */
export function wholeDiscounts({ local, server, told, released }: BillVersions, choose: Choice): PulledRow[] {
  const whole = ({ discounts }: BillCopy) => discounts.filter(isOffBill);
  const inPlace = inPlaceOfOther(whole(local), whole(server));
  if (inPlace.length > 0) return inPlace;
  // A copy that the server had made before may tell of none, or of those that have gone to another bill since.
  const isOwnNews = choose('diskon') === 'local';
  const before = [told?.isi.diskon, ...(told?.ubahan.diskon?.sebelum ?? [])];
  const isOld = isOwnNews && before.some((fact) => isSameFact('diskon', fact, billFactsOf(server).diskon));
  // Nor is it two discounts where somebody has sent the old one once more, who hadn't heard of the one in its place.
  const replaced = givenBefore(told, server.order)
    .flat()
    .filter((one) => !whole(local).some((row) => isSameGift(row, one)));
  const isGone = (row: PulledRow) =>
    released.has(textOf(row.id)) || replaced.some((one) => isSameGift(row, one));
  const there = isOld ? [] : whole(server).filter((row) => isByHand(row) && !isGone(row));
  // Saved anew, it looks unsent. Where the server had it and has it no longer, somebody has put it together with another.
  const had = givenIn(told?.isi.diskon);
  const families = new Set(whole(server).map(({ id }) => familyOf(textOf(id))));
  const wasUndone = !isOwnNews && told?.ubahan.diskon?.ragu;
  const isNew = (row: PulledRow) =>
    !row.synced_at &&
    !wasUndone &&
    (families.has(familyOf(textOf(row.id))) || !had.some((one) => isSameGift(one, row)));
  const here = whole(local).filter((row) => isByHand(row) && (isOwnNews || isNew(row)));
  // Whoever saves a bill writes its discount anew: of one family, one is enough.
  const later = isOwnNews ? [...there, ...here] : [...here, ...there];
  const byHand = [...new Map(later.map((row) => [familyOf(textOf(row.id)), row])).values()];
  if (byHand.length > 0) return byHand;
  return whole(isOwnNews ? local : server).filter((row) => !isByHand(row));
}

/** A voucher that somebody has given instead of what the other copy still has. */
function inPlaceOfOther(...[one, other]: [readonly PulledRow[], readonly PulledRow[]]): PulledRow[] {
  const replace = (rows: readonly PulledRow[], known: readonly PulledRow[]) => {
    const families = new Set(known.filter(isByHand).map(({ id }) => familyOf(textOf(id))));
    return rows.filter((row) => !isByHand(row) && families.has(familyOf(textOf(row.id))));
  };
  return [...replace(one, other), ...replace(other, one)];
}
