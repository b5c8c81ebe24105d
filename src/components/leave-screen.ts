type Ask = (leave: () => void) => void;

let ask: Ask | null = null;
/** By its key, the screen that has an entry of its own for the back button, beside the one that led to it. */
let doubled: string | null = null;

/** Asked once, by whoever puts another screen in the place of that one. */
export function takeSecondEntry(key: string): boolean {
  const had = doubled === key;
  if (had) doubled = null;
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
    doubled = null;
    history.back();
  };
  // The back button takes an entry of its own first, which leads nowhere.
  const holdBack = () => {
    const state = history.state as { key?: string; isHeld?: true } | null;
    doubled = state?.key ?? 'default';
    // It may be there still from what was asked before.
    if (!state?.isHeld) history.pushState({ ...state, isHeld: true }, '');
  };
  const onBack = () => {
    holdBack();
    question(() => {
      stop();
      doubled = null;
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
