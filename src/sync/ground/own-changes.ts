import { textOf } from '@/lib/parse-object';
import { serverNowIso } from '@/lib/server-clock';
import type { PulledRow } from './statement';

/**
 * Copies from the central server travel late: one may come from a tablet that hadn't heard of what was changed here. So
 * each tablet notes what the server last said of a bill, a person or a booking, and what had stood there before its own
 * changes. All these times go by the server's clock: a tablet's own may be wrong by a day.
 */

/** One fact that was changed here: all that had stood there before, and when the server took the change. */
export interface OwnChange<Value> {
  sebelum: readonly Value[];
  pada: string;
  /** It may have been undone since: nobody has heard here whether it ever arrived. */
  ragu?: boolean;
}

export type OwnChanges<Value> = Readonly<Record<string, OwnChange<Value>>>;

/** Whoever is told the same so often has heard it by now: two tablets would answer each other without end. */
export const MOST_REPEATS = 3;

/** One fact, as it stands here and in the server's copy. */
export interface TwoVersions<Value> {
  mine: Value;
  theirs: Value;
  /** What the server was last known to say. */
  told: Value;
  /** What has left here since, and may have arrived. */
  unanswered?: readonly Value[];
  own: OwnChange<Value> | undefined;
  /** When both copies were changed, and whether the server's was first. */
  mineAt: string;
  theirsAt: string;
  isOlder: boolean;
  /** So old may be what another tablet sends: a change that the server took from here since then isn't in it. */
  runMs: number;
  isSame: (one: Value, other: Value) => boolean;
}

/** Whether this tablet's version holds: only this one has changed it, or has changed it later. */
export function holdsHere<Value>(versions: TwoVersions<Value>): boolean {
  const { mine, theirs, told, unanswered = [], own, isOlder, isSame } = versions;
  if (own?.ragu && (isSame(mine, told) || isAnswer(versions))) return false;
  if (isUnaware(versions) || unanswered.some((one) => isSame(one, theirs))) return true;
  return !isSame(mine, told) && (isOlder || isSame(theirs, told));
}

/**
 * The time of what a tablet has put together out of its own copy and the server's: the later wish is somebody's, never a
 * tablet's. One millisecond is enough for the server to take it, and tells whoever had sent that copy that it has arrived.
 */
export function timeAfter(mine: PulledRow, theirs: PulledRow): string {
  const [here, there] = [textOf(mine.updated_at), textOf(theirs.updated_at)];
  if (here > there) return here;
  return there ? new Date(Date.parse(there) + ANSWER_MS).toISOString() : serverNowIso();
}
const isAnswer = ({ mineAt, theirsAt }: Pick<TwoVersions<unknown>, 'mineAt' | 'theirsAt'>) =>
  Date.parse(theirsAt) - Date.parse(mineAt) === ANSWER_MS;
const ANSWER_MS = 1;

/** The copy is as it was before a change that the server has taken from here: it was sent without knowing of that. */
function isUnaware<Value>({ theirs, own, theirsAt, runMs, isSame }: TwoVersions<Value>): boolean {
  const answers = own?.sebelum.filter((one) => isSame(one, theirs)).length ?? 0;
  if (!own || answers === 0 || answers >= MOST_REPEATS) return false;
  return !theirsAt || Date.parse(theirsAt) - Date.parse(own.pada) < runMs;
}

/**
 * Both versions are joined. A change that had left here unanswered, and that a later copy lacks, is sent once more: if
 * somebody has undone it, that tablet says so again, and then it holds.
 */
export function afterJoining<Value>(
  own: OwnChange<Value>,
  {
    mine,
    theirs,
    told,
    unanswered = [],
    isOlder,
    isSame,
  }: Omit<TwoVersions<Value>, 'own' | 'mineAt' | 'theirsAt' | 'runMs'>,
  isHeld: boolean,
): OwnChange<Value> {
  const hasLeft = [...own.sebelum, ...unanswered].some((one) => isSame(one, mine));
  const isUnheard = hasLeft && !isOlder && isSame(theirs, told);
  return { ...own, ragu: isHeld && (own.ragu || isUnheard) };
}

/** The server has taken what stands here: other tablets may still send what it had before. */
export function withBefore<Value>(
  own: OwnChange<Value> | undefined,
  before: readonly Value[],
  takenAt: string,
): OwnChange<Value> {
  return { ...own, sebelum: [...(own?.sebelum ?? []), ...before], pada: takenAt };
}
