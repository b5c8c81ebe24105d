import { onPeopleWait, type RunningTask } from '@/lib/server-wait';
import { showToast, withdrawToast } from './ui/Toast';

const TEXT = 'Menunggu jawaban server. Tamu lain bisa dilayani dulu.';
/** Most answers have come by then. */
const UNTOLD_MS = 800;
const LONGEST_MS = 60_000;

/** Says for how long a task only waits for the server. */
export function tellLongWaits({ isWaiting }: RunningTask, work: Promise<unknown>): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = () => {
    clearTimeout(timer);
    withdrawToast(TEXT);
  };
  const follow = () => {
    end();
    if (isWaiting()) timer = setTimeout(() => showToast(TEXT, { ms: LONGEST_MS, stays: true }), UNTOLD_MS);
  };
  const unfollow = onPeopleWait(follow);
  const stop = () => {
    unfollow();
    end();
  };
  work.then(stop, stop);
}
