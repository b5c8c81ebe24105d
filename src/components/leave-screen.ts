type Ask = (leave: () => void) => void;

let ask: Ask | null = null;
/** The open screen has an entry of its own for the back button, beside the one that led to it. */
let hasSecondEntry = false;

/** Asked once, by whoever puts another screen in the place of that one. */
export function takeSecondEntry(): boolean {
  const had = hasSecondEntry;
  hasSecondEntry = false;
  return had;
}

/** Leaves the screen for another, after a question where something would be lost. */
export function leaveScreen(leave: () => void): void {
  if (ask) ask(leave);
  else leave();
}

/**
 * Until the returned function is called, whoever leaves by the bar, by the arrow or by the back button is asked. Who
 * loads the page anew or closes it is asked by the browser.
 */
export function askBeforeLeaving(question: Ask): (options?: { stays: boolean }) => void {
  const stop = ({ stays } = { stays: false }) => {
    removeEventListener('popstate', onBack);
    removeEventListener('beforeunload', onUnload);
    if (ask === askFirst) ask = null;
    // On a screen that goes on, the next press of the back button leads somewhere again.
    if (!stays) return;
    hasSecondEntry = false;
    history.back();
  };
  // The back button takes an entry of its own first, which leads nowhere.
  const holdBack = () => {
    hasSecondEntry = true;
    history.pushState({ ...history.state, isHeld: true }, '');
  };
  const onBack = () => {
    holdBack();
    question(() => {
      stop();
      hasSecondEntry = false;
      history.go(-2);
    });
  };
  const askFirst: Ask = (leave) =>
    question(() => {
      stop();
      leave();
    });
  const onUnload = (event: BeforeUnloadEvent) => event.preventDefault();
  ask = askFirst;
  holdBack();
  addEventListener('popstate', onBack);
  addEventListener('beforeunload', onUnload);
  return stop;
}
