import { useState } from 'react';
import { useLocation, useNavigationType } from 'react-router';

export type CounterTab = 'menu' | 'cart';

/** What the counter shows where menu and bill take turns: the menu, unless whoever leads here names the other. */
export function useCounterTab() {
  const { key, state } = useLocation();
  const isBack = useNavigationType() === 'POP';
  const wanted = (state as { tab?: CounterTab } | null)?.tab;
  const [tab, setTab] = useState<CounterTab>(wanted ?? 'menu');
  const [arrival, setArrival] = useState(key);
  if (key !== arrival) {
    setArrival(key);
    // Back on a counter that is open already, it stays as it was left.
    if (wanted && !isBack) setTab(wanted);
  }
  return [tab, setTab] as const;
}
