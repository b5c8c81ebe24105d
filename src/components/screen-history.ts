import { createPath, NavigationType, parsePath, type Location, type Navigator } from 'react-router';
import { newId } from '@/lib/uuid';
import { isLeavingAsked, isScreenGivenUp, leaveScreen } from './leave-screen';
import { closeTopLayer, isLayerLeft } from './ui/back-closes';

/** What the browser keeps with each entry of its history, also while the page is loaded anew. */
interface Entry {
  key: string;
  /** What the screen was told, and what it keeps itself. */
  usr: unknown;
  idx: number;
  /** The addresses of the entries below it, the nearest last, as far as one came from there. */
  trail: readonly string[];
}

export interface ShownScreen {
  location: Location;
  action: NavigationType;
}

/** Through the history, which the browser takes in its own time. */
interface Step {
  since: number;
  arrive: () => void;
}

/** As many entries as browsers keep. */
const MOST = 50;
/** No step takes longer, unless there is nowhere to go. */
const STEP_MS = 1000;
/** Whatever was under way has mostly arrived by then. Where it hasn't, the next rest is longer. */
const REST_MS = 50;

let here: Entry = { key: '', usr: null, idx: -1, trail: [] };
let address = '';
let show: (next: ShownScreen) => void = () => undefined;
let step: Step | null = null;

/** Where the browser stands as the app starts. */
export function firstScreen(): ShownScreen {
  return read(NavigationType.Pop);
}

/** Returns the way to stop. */
export function followScreens(listener: typeof show): () => void {
  show = listener;
  addEventListener('popstate', onPop);
  return () => removeEventListener('popstate', onPop);
}

/** For the router. */
export const screenHistory = {
  createHref: (to) => `#${typeof to === 'string' ? to : createPath(to)}`,
  go: (steps) => history.go(steps),
  push: (to, usr: unknown) => {
    const isGivenUp = isScreenGivenUp();
    onceThere(() => {
      const entry = { key: newId(), usr };
      const href = screenHistory.createHref(to);
      // A way that ends where it began, such as a sale's, leaves no entry, or they would pile up all day. Neither does
      // the second of two quick taps.
      const leavesNone = isGivenUp || isTwice() || href === `#${address}`;
      if (leavesNone) history.replaceState({ ...here, ...entry }, '', href);
      else history.pushState({ ...entry, ...nextPlace() }, '', href);
      show(read(NavigationType.Push));
    });
  },
  replace: (to, usr: unknown) =>
    onceThere(() => {
      history.replaceState({ ...here, key: newId(), usr }, '', screenHistory.createHref(to));
      show(read(NavigationType.Replace));
    }),
} satisfies Navigator;

/** To the screen at a path, with what that is to be told: back to its entry, where one came from there. */
export function stepBackTo(path: string, usr?: object): void {
  const below = here.trail.at(isTwice() ? -2 : -1);
  const tell = () => screenHistory.replace(path, usr);
  if (below === undefined || parsePath(below).pathname !== path) tell();
  else stepBack(usr && tell);
}

function stepBack(arrive = () => show(read(NavigationType.Pop))): void {
  takeStep(isTwice() ? -2 : -1, arrive);
}

function takeStep(steps: number, arrive: () => void): void {
  step = { since: performance.now(), arrive };
  history.go(steps);
}

/**
 * The screen hasn't changed, and the browser goes back to its entry. A new one would be no barrier: without a touch in
 * between, the next press of the back button passes over all entries of a page that has added one.
 */
function stayAt(idx: number, act: () => void, restMs = REST_MS): void {
  if (here.idx === idx) return act();
  // Another press may lead the browser away again. Of two steps that are under way at once, each would then pass over the
  // entry and call for the next, for ever.
  const stay = () => onceAtRest(restMs, () => stayAt(idx, act, Math.min(restMs * 2, STEP_MS)));
  takeStep(idx - here.idx, () => (here.idx === idx ? act() : stay()));
}

/** Once the browser has taken no step for so long. */
function onceAtRest(ms: number, act: () => void): void {
  let isAtRest = false;
  const arrive = () => {
    clearTimeout(timer);
    if (isAtRest) act();
    else onceAtRest(ms, act);
  };
  const rest = { since: performance.now(), arrive };
  const timer = setTimeout(() => {
    // Somebody may have gone elsewhere meanwhile.
    if (step !== rest) return;
    isAtRest = true;
    endStep(rest);
  }, ms);
  step = rest;
}

function endStep({ arrive }: Step): void {
  step = null;
  arrive();
}

/** Whoever goes somewhere while the browser still takes a step gets there after it, or it would undo that. */
function onceThere(go: () => void): void {
  if (!step || performance.now() - step.since > STEP_MS) return go();
  const { arrive } = step;
  step.arrive = () => {
    arrive();
    onceThere(go);
  };
}

function onPop(): void {
  const left = { ...here, address };
  const next = read(NavigationType.Pop);
  if (step) return endStep(step);
  const isBack = here.idx < left.idx;
  if (isBack && isLayerLeft()) return stayAt(left.idx, closeTopLayer);
  if (isLeavingAsked()) {
    const { location: there } = next;
    const leave = () => (isBack ? stepBack() : screenHistory.push(there, there.state));
    return stayAt(left.idx, () => leaveScreen(leave));
  }
  // The same screen again: the back button would seem to do nothing.
  if (isBack && here.idx > 0 && address === left.address) return stepBack();
  show(next);
}

/** The entry below shows the same screen. */
const isTwice = () => here.trail.at(-1) === address;

const nextPlace = () => ({ idx: here.idx + 1, trail: [...here.trail, address].slice(-MOST) });

function read(action: NavigationType): ShownScreen {
  const known = history.state as Partial<Entry> | null;
  here = { key: 'default', usr: null, idx: here.idx + 1, trail: [], ...known };
  // An address that was typed has an entry that says nothing yet.
  if (!known?.trail) history.replaceState(here, '');
  address = `/${location.hash.replace(/^#?\/?/, '')}`;
  const { key, usr: state } = here;
  return { location: { pathname: '/', search: '', hash: '', ...parsePath(address), state, key }, action };
}
