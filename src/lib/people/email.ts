const ADDRESS = /^[^\s@]+@([\p{L}\d-]+\.)+\p{L}{2,}$/u;

/** Whether the text has the form of an e-mail address. */
export function canBeEmail(text: string): boolean {
  return ADDRESS.test(text.trim());
}
