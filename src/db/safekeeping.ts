import { query } from './background';
import { tuntaskanWal } from './database';
import { rememberAccounts } from './remembered-accounts';
import { onTablesWritten } from './written-tables';

/** So long after the last write nobody is at work. */
const IDLE_MS = 5000;

let isKept = false;

/**
 * One damaged byte in the log costs all that was written after it, and the log would only be emptied after a
 * thousand pages. So it is emptied now, as soon as accounts have changed, and whenever nobody is at work.
 */
export function keepDatabaseSafe(): void {
  if (isKept) return;
  isKept = true;
  let isUrgent = true;
  let pause: ReturnType<typeof setTimeout> | undefined;
  const settle = () => {
    clearTimeout(pause);
    pause = setTimeout(
      () => {
        if (isUrgent) rememberAccounts(query).catch(() => undefined);
        isUrgent = false;
        void tuntaskanWal(query);
      },
      isUrgent ? 0 : IDLE_MS,
    );
  };
  onTablesWritten((tables) => {
    isUrgent ||= tables.has('users');
    settle();
  });
  settle();
}
