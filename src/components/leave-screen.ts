type Ask = (leave: () => void) => void;

let ask: Ask | null = null;

export const isLeavingAsked = () => ask !== null;

/** Leaves the screen for another, after a question where something would be lost. */
export function leaveScreen(leave: () => void): void {
  if (ask) ask(leave);
  else leave();
}

/**
 * Until the returned function is called, whoever leaves by the bar, by the arrow or by the back button is asked. Who
 * loads the page anew or closes it is asked by the browser.
 */
export function askBeforeLeaving(question: Ask): () => void {
  const askFirst: Ask = (leave) =>
    question(() => {
      stop();
      leave();
    });
  const onUnload = (event: BeforeUnloadEvent) => event.preventDefault();
  const stop = () => {
    removeEventListener('beforeunload', onUnload);
    if (ask === askFirst) ask = null;
  };
  ask = askFirst;
  addEventListener('beforeunload', onUnload);
  return stop;
}
