import { isDerived, markedDerived } from '@/lib/derived-id';

/**
 * Whoever orders a dish tells the kitchen of it. By the mark in its id, other tablets know that the one that stored it
 * has printers for that, whatever bill the dish stands on by now.
 */
export const isPrintedByMaker = (firstLineId: string) => isDerived(firstLineId);

/** The same id each time it is asked for: a change that is stored again finds its own row. */
export const printedDishId = (lineId: string) => markedDerived(lineId);

/** Under which ids the cart's line may be stored, where nobody could tell whether it was. */
export const idsOfDish = (lineId: string) => [lineId, printedDishId(lineId)];
