/** The text without outer blanks, every inner run of them made one. */
export function collapseSpaces(text: string): string {
  return text.trim().replace(/\s+/g, ' ');
}
