/**
 * Whoever orders a dish tells the kitchen of it. By the version of its id, other tablets know that the one that stored it
 * has printers for that, whatever bill the dish stands on by now.
 */
const PRINTED = '8';
const VERSION_AT = 'xxxxxxxx-xxxx-'.length;

export const isPrintedByMaker = (firstLineId: string) => firstLineId[VERSION_AT] === PRINTED;

/** The same id each time it is asked for: a change that is stored again finds its own row. */
export const printedDishId = (lineId: string) =>
  lineId.slice(0, VERSION_AT) + PRINTED + lineId.slice(VERSION_AT + 1);

/** Under which ids the cart's line may be stored, where nobody could tell whether it was. */
export const idsOfDish = (lineId: string) => [lineId, printedDishId(lineId)];
