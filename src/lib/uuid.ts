/** The id of every new row. */
export function newId(): string {
  return crypto.randomUUID();
}
