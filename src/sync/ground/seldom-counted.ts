import { jamMonoton } from '@/lib/web/ambil-berbatas';

/** So many take a while to count, and each batch of a long sending leaves hardly fewer. */
const MANY = 5000;
/** Then counting takes no more than one part in so many of the time: whoever pays would stand behind it. */
const PARTS = 30;

let runs = 0;

/** A run of the sync is over: hardly anything waits any more. */
export function countAnew(): void {
  runs += 1;
}

/** Counts anew each time, unless there were many a moment ago. */
export function seldomCounted<Found>(
  count: (outletId: string) => Promise<Found>,
  sizeOf: (found: Found) => number,
): (outletId: string) => Promise<Found> {
  let last: { outletId: string; found: Found; until: number; after: number } | undefined;
  return async (outletId) => {
    const [begun, after] = [jamMonoton(), runs];
    const isKnown = last?.outletId === outletId && last.after === after && begun < last.until;
    if (isKnown && sizeOf(last!.found) > MANY) return last!.found;
    const found = await count(outletId);
    const end = jamMonoton();
    last = { outletId, found, until: end + PARTS * (end - begun), after };
    return found;
  };
}
