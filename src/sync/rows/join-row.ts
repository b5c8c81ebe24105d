import { textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import { isReceivedTwice } from '@/sync/crossed/twice-received';
import { afterJoining, holdsHere, type TwoVersions } from '@/sync/ground/own-changes';
import type { PulledRow } from '@/sync/ground/statement';
import { columnsOf, isSamePart, partsOf, type Part } from '@/sync/ground/row-parts';
import { knownBefore, withContent, type ToldRow } from './told-rows';

/** A run sends such a row only as the last pull has left it: it is no older than one request may take. */
const RUN_MS = 20_000;

/**
 * The parts in which this tablet's version of a row holds against the server's: those that only this tablet has
 * changed, and of what both have changed the later.
 */
export function partsThatHold(told: ToldRow, mine: PulledRow, theirs: PulledRow): Part[] {
  return partsOf(told.table).filter((part) => {
    if (isSamePart(part, mine, theirs)) return false;
    if (part[0] === 'deposit_amount' && isReceivedTwice(knownBefore(told), mine, theirs)) return false;
    if (part[0] === 'status' && (mine.dp_nasib || theirs.dp_nasib)) return isDecisionHere(mine, theirs);
    return holdsHere(versionsOf(part, told, mine, theirs));
  });
}

function versionsOf(part: Part, told: ToldRow, mine: PulledRow, theirs: PulledRow): TwoVersions<PulledRow> {
  const [mineAt, theirsAt] = [mine, theirs].map(({ updated_at }) => textOf(updated_at));
  return {
    mine,
    theirs,
    told: told.isi,
    unanswered: told.terkirim,
    own: told.ubahan[part[0]],
    mineAt: mineAt!,
    theirsAt: theirsAt!,
    isOlder: mineAt! >= theirsAt!,
    runMs: RUN_MS,
    isSame: (one, other) => isSamePart(part, one, other),
  };
}

/** What is known of the changes that hold here, or gave way. */
export function changesAfterJoining(
  told: ToldRow,
  mine: PulledRow,
  theirs: PulledRow,
  held: readonly Part[],
): ToldRow['ubahan'] {
  const different = partsOf(told.table).filter((part) => !isSamePart(part, mine, theirs));
  const changes = different.flatMap((part) => {
    const isHeld = held.includes(part);
    const own = told.ubahan[part[0]] ?? (isHeld ? { sebelum: [], pada: serverNowIso() } : undefined);
    return own ? [[part[0], afterJoining(own, versionsOf(part, told, mine, theirs), isHeld)] as const] : [];
  });
  return { ...told.ubahan, ...Object.fromEntries(changes) };
}

/**
 * What the server says of the row from now on. A value that was changed here, too, isn't one from before this change:
 * two tablets would answer each other without end.
 */
export function toldAnew(told: ToldRow, mine: PulledRow, theirs: PulledRow, held: readonly Part[]): ToldRow {
  const ownChanges = held.filter((part) => !isSamePart(part, mine, told.isi));
  return withContent(told, { ...theirs, ...columnsOf(ownChanges.flat(), told.isi) });
}

/**
 * Whoever was told that a deposit is given back or kept can't be told otherwise, and what was given back is gone. Of two
 * who gave it back the first holds, but not before the other tablet's decision was sent: both have to see that it was
 * twice.
 */
function isDecisionHere(mine: PulledRow, theirs: PulledRow): boolean {
  if (mine.dp_nasib !== theirs.dp_nasib) return mine.dp_nasib === 'dikembalikan' || !theirs.dp_nasib;
  return mine.is_dirty === 1 || textOf(mine.dp_selesai_pada) < textOf(theirs.dp_selesai_pada);
}
