/**
 * The notes by which a bill is known that was made out of others. Other tablets and the server read and write
 * the same sentences.
 */
export const splitNote = (number: string) => `Dipisah dari nota ${number}`;
export const movedNote = (number: string) => `Dipindah dari bill ${number}`;
/** These dishes stay there on an order of their own. */
export const movedToGameNote = (number: string) => `${movedNote(number)}${TO_GAME}`;
export const TO_GAME = ' ke bill Arena';
export const restNote = (number: string) => `Sisa bill dari nota ${number}, belum dibayar`;

/** "T1-20261204-0007", "P-000012": cashiers who type such a note themselves name people or days. */
const ANY_NUMBER = String.raw`[^\s,]+-[^\s,]*\d[^\s,]*`;
const MADE_OF_OTHERS = new RegExp(
  `^(${[splitNote, movedNote, restNote].map((note) => note(ANY_NUMBER)).join('|')})`,
);

/** Whether the bill holds dishes that had been ordered on another one. */
export function isMadeOfOthers(notes: string | null): boolean {
  return MADE_OF_OTHERS.test(notes ?? '');
}

/** Whether it is a part of the bill with this number. */
export const isDividedFrom = (notes: string, number: string) =>
  [splitNote, restNote].some((note) => notes.startsWith(note(number)));

/** The server notes so on a game's rent what it is for. Others may type the same: ask for the line of rent first. */
export function rentedUnit(notes: string | null): string | null {
  return /^Sewa (.*\S)/.exec(notes ?? '')?.[1] ?? null;
}
