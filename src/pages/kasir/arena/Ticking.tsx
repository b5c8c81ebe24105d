import type { HallNow } from '@/lib/arena/unit-card';
import { useHallClock, type Hall } from './hall-clock';

/** A text that goes on with the time, and nothing around it. */
export function Ticking({ hall, textAt }: { hall: Hall; textAt: (now: HallNow) => string }) {
  return useHallClock(hall, textAt);
}
