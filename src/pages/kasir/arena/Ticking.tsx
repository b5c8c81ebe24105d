import { useLayoutEffect, useRef } from 'react';
import type { HallNow } from '@/lib/arena/unit-card';
import { followHallClock, type Hall } from './hall-clock';

/** A text that goes on with the time, and nothing around it. */
export function Ticking({ hall, textAt }: { hall: Hall; textAt: (now: HallNow) => string }) {
  const place = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => followHallClock(place.current!, hall, textAt));
  return <span ref={place} />;
}
