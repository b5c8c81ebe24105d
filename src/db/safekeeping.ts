import { query } from './background';
import { tuntaskanWal, watchForDeletion } from './database';
import { forgetAccounts, rememberAccounts } from './remembered-accounts';
import { onTablesWritten } from './written-tables';

/** So long after the last write nobody is at work. */
const IDLE_MS = 5000;

let isKept = false;

/**
 * One damaged byte in the log costs all that was written after it, and the log would only be emptied after a
 * thousand pages. So it is emptied now, as soon as accounts have changed, and whenever nobody is at work.
 */
export function keepDatabaseSafe(onDeleted: () => void): void {
  if (isKept) return;
  isKept = true;
  let isGone = false;
  let isUrgent = true;
  let pause: ReturnType<typeof setTimeout> | undefined;
  const settle = () => {
    clearTimeout(pause);
    pause = setTimeout(
      () => {
        if (isUrgent && !isGone) rememberAccounts(query).catch(() => undefined);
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
  void watchForDeletion(() => {
    isGone = true;
    // What is remembered of the accounts would make the next start take the emptied tablet for a damaged one.
    void forgetAccounts();
    onDeleted();
  });
}
