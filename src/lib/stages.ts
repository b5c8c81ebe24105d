type Tell = (share: number) => void;

/** One bar for several pieces of work, each of which counts from 0 to 1 and moves the bar up to its own end. */
export function stagesOf(tell: Tell | undefined): (until: number) => Tell {
  let done = 0;
  return (until) => {
    const from = done;
    return (share) => {
      done = from + (until - from) * share;
      tell?.(done);
    };
  };
}
