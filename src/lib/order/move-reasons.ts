/**
 * Why a dish or a bill is called off that has only moved. Stored bills and other tablets have the same sentences, and
 * know by them that nobody has to make or pay it twice.
 */
const SPLIT_INTO = 'Dipisah ke nota ';
const MERGED_INTO = 'Digabung ke nota ';
/** Portions that two tablets have moved at the same moment: one of the places has to do. */
export const ALREADY_MOVED = 'Sudah ada di nota lain';

export const splitReason = (number: string) => SPLIT_INTO + number;
export const mergeReason = (number: string) => MERGED_INTO + number;

/** The number of the bill that has taken all of this one in; null where it ended otherwise. */
export const mergedInto = (reason: string) =>
  reason.startsWith(MERGED_INTO) ? reason.slice(MERGED_INTO.length) : null;

/** Whether dishes have gone to the bill of this number. */
export const namesBill = (reason: string, number: string) =>
  [splitReason(number), mergeReason(number)].includes(reason);

export const isMoveReason = (reason: string) =>
  [SPLIT_INTO, MERGED_INTO, ALREADY_MOVED].some((words) => reason.startsWith(words));
