import { useState } from 'react';

type Kept = { usr?: Record<string, unknown> } | null;

/**
 * A choice that lies with the screen's entry in the browser's history: it is there again for whoever comes back to
 * that entry, and forgotten by whoever opens the screen anew.
 */
export function useKeptState<Value>(name: string, first: () => Value): [Value, (value: Value) => void] {
  const [value, setValue] = useState(() => {
    const kept = (history.state as Kept)?.usr ?? {};
    return name in kept ? (kept[name] as Value) : first();
  });
  const keep = (next: Value) => {
    setValue(next);
    const entry = history.state as Kept;
    history.replaceState({ ...entry, usr: { ...entry?.usr, [name]: next } }, '');
  };
  return [value, keep];
}
