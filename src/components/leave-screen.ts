type Ask = (leave: () => void) => void;

/** The newest last: what lies above it on the screen holds more. */
const asks: Ask[] = [];

export const isLeavingAsked = () => asks.length > 0;

let isGivenUp = false;

/** Somebody has just agreed to lose what is on the screen: the next one takes its place in the history. */
export const isScreenGivenUp = () => isGivenUp;

/** Leaves the screen for another, after a question where something would be lost. */
export function leaveScreen(leave: () => void): void {
  const ask = asks.at(-1);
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
      isGivenUp = true;
      leave();
      isGivenUp = false;
    });
  const onUnload = (event: BeforeUnloadEvent) => {
    event.preventDefault();
    // Before version 119, Chrome asks only for this.
    event.returnValue = true;
  };
  const stop = () => {
    removeEventListener('beforeunload', onUnload);
    removeEventListener('pagehide', stop);
    if (asks.includes(askFirst)) asks.splice(asks.indexOf(askFirst), 1);
  };
  asks.push(askFirst);
  addEventListener('beforeunload', onUnload);
  // Safari may bring the page back, which then has to load anew: whoever stayed would find a database that is closed.
  addEventListener('pagehide', stop);
  return stop;
}
