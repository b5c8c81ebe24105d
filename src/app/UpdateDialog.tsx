import { lazy, Suspense, useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import { pathOf } from '@/lib/shell/screens';
import { checkLatestVersion, type LatestVersion } from '@/services/settings/update.service';
import { useAuthStore } from '@/stores/auth.store';

/** The first seconds after the start belong to the person who wants to sell. */
const CHECK_AFTER_MS = 4000;
/** Told at the next start if its file can't be had now: a failure here would take the whole app away. */
const UpdateNotice = lazy(() => import('./UpdateNotice').catch(() => ({ default: () => null })));
/** Here nobody takes money. */
const QUIET_PATHS = [pathOf('login'), pathOf('home'), pathOf('allMenus'), pathOf('kitchen')];
const DISMISSED_KEY = 'pembaruan_diabaikan_kode';

/** Tells once per start that a newer version can be installed, at a quiet moment. */
export function UpdateDialog() {
  const [latest, setLatest] = useState<LatestVersion | null>(null);
  const isLocked = useAuthStore((state) => state.isLocked);
  const isQuiet = QUIET_PATHS.includes(useLocation().pathname);

  useEffect(() => {
    let shown = true;
    const tell = async () => {
      const check = await checkLatestVersion();
      if (shown && check.newer && isWorthTelling(check.latest)) setLatest(check.latest);
    };
    const timer = setTimeout(() => void tell(), CHECK_AFTER_MS);
    return () => {
      shown = false;
      clearTimeout(timer);
    };
  }, []);

  // Waits behind the lock screen, whose keys it would otherwise make unreachable.
  if (!latest || isLocked || !isQuiet) return null;
  const close = () => {
    rememberDismissed(latest.version_code);
    setLatest(null);
  };
  return (
    <Suspense fallback={null}>
      <UpdateNotice latest={latest} onClose={close} />
    </Suspense>
  );
}

function isWorthTelling({ wajib, version_code: code }: LatestVersion): boolean {
  if (wajib) return true;
  try {
    return localStorage.getItem(DISMISSED_KEY) !== String(code);
  } catch {
    return true;
  }
}

function rememberDismissed(code: number): void {
  try {
    localStorage.setItem(DISMISSED_KEY, String(code));
  } catch {
    // The notice then comes again at the next start.
  }
}
