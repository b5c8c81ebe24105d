const CHIME_INTERVAL_MS = 10_000;
/** Whoever hasn't come by then isn't near. */
const CHIME_MAX_MS = 180_000;

export interface ChimeRepeater {
  mulai: () => void;
  henti: () => void;
  berjalan: () => boolean;
}

/** Rings at once, and again as long as somebody is needed. */
export function createChimeRepeater(isNeeded: () => boolean, ring: () => void): ChimeRepeater {
  let timer: ReturnType<typeof setInterval> | undefined;
  let start = 0;
  const henti = () => {
    clearInterval(timer);
    timer = undefined;
  };
  return {
    mulai() {
      start = Date.now();
      ring();
      timer ??= setInterval(() => {
        if (!isNeeded() || Date.now() - start >= CHIME_MAX_MS) henti();
        else ring();
      }, CHIME_INTERVAL_MS);
    },
    henti,
    berjalan: () => timer !== undefined,
  };
}
