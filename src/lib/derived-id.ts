import { newId } from './uuid';

/**
 * What follows from something stored has an id that follows from it, too: two tablets that do the same write the
 * same row. Always the same UUID for the same parts.
 */
export function derivedId(...parts: readonly string[]): string {
  const hex = hashOf(parts.join('\n'));
  return markedDerived(
    `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-a${hex.slice(17, 20)}-${hex.slice(20, 32)}`,
  );
}

/** How the last group begins of an id that follows from other rows, and of one that took portions along. */
const DERIVED = 'eeeee';
const TAKEN = 'fffff';
const TAIL_AT = 'xxxxxxxx-xxxx-xxxx-xxxx-'.length;
const AFTER_MARK = TAIL_AT + DERIVED.length;
export const FAMILY_LENGTH = 'xxxxxxxx-xxxx'.length;

/** One in a million can't be told, here and in `isFirstOfFamily`. */
export const isDerived = (id: string) => id.startsWith(DERIVED, TAIL_AT);

export const markedDerived = (id: string) => id.slice(0, TAIL_AT) + DERIVED + id.slice(AFTER_MARK);

/** The other id as one of this id's family, derived if this one is. */
export const asRelative = (id: string, other: string) =>
  familyOf(id) +
  other.slice(FAMILY_LENGTH, TAIL_AT) +
  id.slice(TAIL_AT, AFTER_MARK) +
  other.slice(AFTER_MARK);

/** By these digits all rows are known that portions of one dish stand in, wherever they were moved. */
export function familyOf(lineId: string): string {
  return lineId.slice(0, FAMILY_LENGTH);
}

/** For a row that takes portions of a line along: the same for the same line and place. */
export function relatedId(lineId: string, ...place: readonly string[]): string {
  return `${lineId.slice(0, TAIL_AT)}${tailFor(lineId, ...place)}`;
}

/** The end of an id by which a row is known within its family, and that of the row that takes portions to a place. */
export const tailOf = (id: string) => id.slice(TAIL_AT);
export const tailFor = (lineId: string, ...place: readonly string[]) =>
  `${TAKEN}${hashOf([lineId, ...place].join('\n')).slice(0, 12 - TAKEN.length)}`;

/** Whether the dish was first ordered in this row. */
export function isFirstOfFamily(lineId: string): boolean {
  return !lineId.startsWith(TAKEN, TAIL_AT);
}

/** For a row that takes portions of a line along, and that nobody else makes. */
export function newRelatedId(lineId: string): string {
  return relatedId(lineId, newId());
}

/** 128 bits in four lanes that stir each other. It needn't keep secrets, only never meet itself. */
function hashOf(text: string): string {
  let [a, b, c, d] = [0x3c6ef372, 0x1b873593, 0x78dde6e4, 0x2545f491];
  for (let at = 0; at < text.length; at += 1) {
    const code = text.charCodeAt(at);
    a = b ^ Math.imul(a ^ code, 0x239b961b);
    b = c ^ Math.imul(b ^ code, 0xab0e9789);
    c = d ^ Math.imul(c ^ code, 0x38b34ae5);
    d = a ^ Math.imul(d ^ code, 0xa1e38b93);
  }
  for (let round = 0; round < 3; round += 1) {
    a = mixed(a ^ d);
    b = mixed(b ^ a);
    c = mixed(c ^ b);
    d = mixed(d ^ c);
  }
  return [a, b, c, d].map((lane) => (lane >>> 0).toString(16).padStart(8, '0')).join('');
}

function mixed(lane: number): number {
  let value = Math.imul(lane ^ (lane >>> 16), 0x85ebca6b);
  value = Math.imul(value ^ (value >>> 13), 0xc2b2ae35);
  return value ^ (value >>> 16);
}
