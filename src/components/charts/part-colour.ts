const COLOURS = 5;

/** Colours of things, never of states. */
export const partColour = (index: number) => `var(--color-golongan-${(index % COLOURS) + 1})`;
