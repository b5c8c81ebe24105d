import { useSyncExternalStore } from 'react';
import { latestTask, onPeopleWait } from '@/lib/server-wait';

const isTaskWaiting = () => latestTask().isWaiting();

/**
 * The way out of a sheet or dialog. What runs in it must end first, unless that only waits for the server: whoever
 * leaves then has given it up.
 */
export function useWayOut(busy = false, leave: () => void = () => undefined) {
  const isWaiting = useSyncExternalStore(onPeopleWait, isTaskWaiting);
  const isLocked = busy && !isWaiting;
  return {
    isLocked,
    leave: () => {
      if (isLocked) return;
      if (busy) latestTask().giveUp();
      leave();
    },
  };
}
