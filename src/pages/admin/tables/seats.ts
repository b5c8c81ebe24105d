const USUAL_SEATS = 4;

/** What was typed as the seats of a table. */
export function seatsOf(text: string): number {
  return Math.floor(Number(text)) || USUAL_SEATS;
}
