/** The text without outer blanks, every inner run of them made one. */
export function collapseSpaces(text: string): string {
  return text.trim().replace(/\s+/g, ' ');
}

/** The trimmed text, cut where it is longer than allowed. */
export function trimAndClip(text: string | null | undefined, max: number): string {
  return (text ?? '').trim().slice(0, max);
}
