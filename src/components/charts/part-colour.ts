const COLOURS = 6;

/** Colours of things, never of states. With more parts than colours, those that meet in a ring still differ. */
export const partColour = (index: number) =>
  `var(--color-golongan-${((index + Math.floor(index / COLOURS)) % COLOURS) + 1})`;
