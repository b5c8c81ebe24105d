/** The text without outer blanks, every inner run of them made one. */
export function collapseSpaces(text: string): string {
  return text.trim().replace(/\s+/g, ' ');
}

/** For comparing what people have typed: neither capitals nor blanks make another name or answer of it. */
export function plainText(text: string): string {
  return collapseSpaces(text).toLowerCase();
}

/** The trimmed text, cut where it is longer than allowed. */
export function trimAndClip(text: string | null | undefined, max: number): string {
  return (text ?? '').trim().slice(0, max);
}

/** Lines of whole words, cut inside a word only where it is longer than a line. */
export function wrapWords(text: string, width: number): string[] {
  const lines: string[] = [];
  let rest = text.trim();
  while (rest.length > width) {
    const space = rest.lastIndexOf(' ', width);
    const cut = space > 0 ? space : width;
    lines.push(rest.slice(0, cut).trimEnd());
    rest = rest.slice(cut).trimStart();
  }
  return rest ? [...lines, rest] : lines;
}

/** What a server says begins with a small letter, and often ends without a full stop. */
export function asSentence(text: string): string {
  return withCapital(text).replace(/\.?$/, '.');
}

export function withCapital(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}
