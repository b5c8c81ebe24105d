export const AUTO_LOCK_HELP_TEXT =
  'Tablet terkunci sendiri bila tidak disentuh sekian menit. Isi 0 supaya tidak pernah terkunci sendiri. Aktivitas di dashboard dan Layar Meja tidak membuat tablet terkunci.';

let holds = 0;

/** Keeps the tablet open while a screen that is meant to stay on is shown. Returns the release. */
export function holdAutoLock(): () => void {
  holds += 1;
  let held = true;
  return () => {
    if (held) holds -= 1;
    held = false;
  };
}

export function isAutoLockHeld(): boolean {
  return holds > 0;
}

/** What to do about an idle tablet: leave it, take the wait as activity, or lock it. */
export function autoLockDecision(
  minutes: string,
  lastActivity: number,
  now: number,
  held: boolean,
): 'biarkan' | 'segarkan' | 'kunci' {
  const limit = Number.parseFloat(minutes);
  if (!(limit > 0) || !Number.isFinite(limit)) return 'biarkan';
  // After the clock was set back the wait would last until it has caught up.
  if (held || now < lastActivity) return 'segarkan';
  return now - lastActivity >= limit * 60_000 ? 'kunci' : 'biarkan';
}
