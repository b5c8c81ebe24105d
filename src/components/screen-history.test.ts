import { expect, onTestFinished, test, vi } from 'vitest';
import { askBeforeLeaving } from './leave-screen';
import { firstScreen, followScreens, screenHistory } from './screen-history';

test.each([10, 300])('however often somebody presses back, they are asked: steps of %i ms', (stepMs) => {
  const browser = standInForHistory(stepMs);
  firstScreen();
  onTestFinished(followScreens(() => undefined));
  for (const pathname of ['/menu', '/staf', '/perangkat', '/nota', '/cadangan']) {
    screenHistory.push({ pathname, search: '', hash: '' }, null);
  }
  history.go(-2);
  browser.rest();
  const ask = vi.fn();
  onTestFinished(askBeforeLeaving(ask));
  for (let press = 0; press < 2; press += 1) history.go(-1);
  browser.rest();
  expect(location.hash).toBe('#/perangkat');
  expect(ask).toHaveBeenCalledOnce();
});

/** A browser that takes each step so long after the one before, from wherever that has led. */
function standInForHistory(stepMs: number) {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  const entries: { state: unknown; hash: string }[] = [{ state: null, hash: '#/' }];
  const steps: number[] = [];
  let at = 0;
  let onPop = () => {};
  const takeStep = (to: number) => {
    if (!entries[to]) return;
    at = to;
    onPop();
  };
  vi.stubGlobal('history', {
    get state() {
      return entries[at]!.state;
    },
    go: (by: number) => steps.push(by),
    pushState: (state: unknown, _: string, hash: string) => {
      at += 1;
      entries.splice(at, entries.length, { state, hash });
    },
    replaceState: (state: unknown, _: string, hash = entries[at]!.hash) => (entries[at] = { state, hash }),
  });
  vi.stubGlobal('location', {
    get hash() {
      return entries[at]!.hash;
    },
  });
  vi.stubGlobal('addEventListener', (event: string, act: () => void) => {
    if (event === 'popstate') onPop = act;
  });
  vi.stubGlobal('removeEventListener', () => undefined);
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  return {
    rest() {
      for (let taken = 0; steps.length > 0 || vi.getTimerCount() > 0; taken += 1) {
        if (taken === 1000) throw new Error('The browser goes back and forth for ever.');
        vi.advanceTimersByTime(stepMs);
        const by = steps.shift();
        if (by !== undefined) takeStep(at + by);
      }
    },
  };
}
