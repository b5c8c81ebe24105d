/** No text on the plan is smaller than this on the screen. */
const LEAST_TEXT_PX = 13;
/** How wide a letter is, in parts of its height. */
const LETTER_WIDTH = 0.5;

/** The size in plan units, larger where the whole plan is drawn small. `scale` is the pixels of one unit. */
export function readableSize(size: number, scale: number): number {
  return Math.max(size, LEAST_TEXT_PX / scale);
}

/** At most two lines that fit the width: "10.00", "Hendra (4)". What is too long ends with dots. */
export function labelLines(label: string, width: number, size: number): string[] {
  const room = Math.max(3, Math.floor(width / (size * LETTER_WIDTH)));
  if (label.length <= room) return label ? [label] : [];
  const blank = label.indexOf(' ');
  const parts = blank > 0 ? [label.slice(0, blank), label.slice(blank + 1)] : [label];
  return parts.map((part) => (part.length > room ? `${part.slice(0, room - 1)}…` : part));
}

/** As bold as a table's number is. */
const BOLD_LETTER_WIDTH = 0.6;
const LINE_HEIGHT = 1.2;

/**
 * A table's number, as large as fits, and below it as much of the rest as still has room. Long numbers, such as "VIP
 * Keluarga", take two lines.
 */
export function tableWords(
  number: string,
  { label, seats }: { label: string; seats: string },
  { width, height }: { width: number; height: number },
  sizes: { number: number; label: number },
): { number: string[]; size: number; lines: string[] } {
  const isLong = number.length * sizes.label * BOLD_LETTER_WIDTH > width;
  const numberLines = isLong
    ? labelLines(number, width, sizes.label * (BOLD_LETTER_WIDTH / LETTER_WIDTH))
    : [number];
  // Half a word about free seats would read as another number.
  const wanted = label
    ? labelLines(label, width, sizes.label)
    : seats.length * sizes.label * LETTER_WIDTH > width
      ? []
      : [seats];
  const lineHeight = sizes.label * LINE_HEIGHT;
  const size = isLong
    ? sizes.label
    : Math.max(
        sizes.label,
        Math.min(
          sizes.number,
          width / (number.length * BOLD_LETTER_WIDTH),
          height - wanted.length * lineHeight,
        ),
      );
  const room = Math.floor((height - numberLines.length * size) / lineHeight);
  return { number: numberLines, size, lines: wanted.slice(0, Math.max(0, room)) };
}
