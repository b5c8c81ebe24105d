import { useEffect, useState } from 'react';

const TICK_MS = 10_000;

/** The time, for ages that grow while somebody looks at them. */
export function useNowTicker(): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), TICK_MS);
    return () => clearInterval(timer);
  }, []);
  return now;
}
