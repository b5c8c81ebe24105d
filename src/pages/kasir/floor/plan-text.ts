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
