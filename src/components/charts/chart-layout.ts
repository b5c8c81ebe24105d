/** How a chart is labelled in the room that it has. */
export interface ChartLayout {
  /** The places of the points that are named below. The last always is: it is now. */
  named: number[];
  /** Each point carries its amount, and no axis is needed. */
  hasAmounts: boolean;
  /** What stands at the axis, the lowest and the highest included. */
  marks: number[];
  /** What the axis takes of the width. */
  axisWidth: number;
  /** Room at both ends, so that no text is cut there. */
  padding: number;
}

const GAP = 6;
const MOST_STEPS = 4;

export function layOutChart({
  width,
  labels,
  values,
  say,
  mayCarryAmounts = false,
  isLine = false,
}: {
  width: number;
  labels: readonly string[];
  values: readonly number[];
  /** A value in short, as it stands at the axis and at the points. */
  say: (value: number) => string;
  mayCarryAmounts?: boolean;
  /** The first and the last point of a line lie at its ends; bars have room around them. */
  isLine?: boolean;
}): ChartLayout {
  const count = Math.max(1, labels.length);
  const marks = axisMarks(values);
  const [label, amount, mark] = [labels, values.map(say), marks.map(say)].map(widest) as [
    number,
    number,
    number,
  ];
  const hasAmounts = mayCarryAmounts && amount + GAP <= width / count;
  const axisWidth = hasAmounts ? 0 : mark + GAP;
  const room = (width - axisWidth) / count;
  const every = Math.ceil((label + GAP) / room);
  const text = hasAmounts ? Math.max(label, amount) : label;
  return {
    named: labels.map((_, place) => place).filter((place) => (count - 1 - place) % every === 0),
    hasAmounts,
    marks,
    axisWidth,
    padding: Math.max(0, isLine ? text / 2 : (text - room) / 2),
  };
}

/** Whole steps of 1, 2 or 5, so that no two marks read the same once they are shortened. */
function axisMarks(values: readonly number[]): number[] {
  const lowest = values.reduce((a, b) => Math.min(a, b), 0);
  const highest = values.reduce((a, b) => Math.max(a, b), 0);
  const least = Math.max(1, (highest - lowest) / MOST_STEPS);
  const power = 10 ** Math.floor(Math.log10(least));
  const step = [1, 2, 5, 10].map((times) => times * power).find((size) => size >= least)!;
  const first = Math.floor(lowest / step);
  const last = Math.max(first + 1, Math.ceil(highest / step));
  return Array.from({ length: last - first + 1 }, (_, place) => (first + place) * step);
}

function widest(texts: readonly string[]): number {
  return texts.map(widthOf).reduce((one, other) => Math.max(one, other), 0);
}

/** At the size of `AXIS`, rather too much than too little. */
function widthOf(text: string): number {
  return Array.from(text).reduce(
    (sum, sign) => sum + (/[ijlt,./ ]/.test(sign) ? 4.5 : /[MW%]/.test(sign) ? 12 : 7.7),
    0,
  );
}
