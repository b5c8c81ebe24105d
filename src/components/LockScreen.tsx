import { useEffect, useRef, useState } from 'react';
import { prepareSession } from '@/services/accounts/session';
import { useAuthStore } from '@/stores/auth.store';
import { EntranceFrame } from './EntranceFrame';
import { PersonPin } from './PersonPin';
import { useBackCloses } from './ui/back-closes';
import { Button } from './ui/Button';

/** A right PIN opens sooner: drawing that it is being checked would only hold it up. */
const UNTOLD_MS = 300;

/** Covers everything until the user's PIN opens it. */
export function LockScreen() {
  const name = useAuthStore((state) => state.currentUser?.name) ?? 'Pengguna';
  const { pin, setPin, error, busy, submit } = useUnlock();
  const screen = useNothingElseReachable();
  useBackCloses(() => {}, true, true);
  return (
    <div
      ref={screen}
      tabIndex={-1}
      role="dialog"
      aria-modal="true"
      aria-label="Terkunci"
      data-kunci
      className="fixed inset-0 z-100 bg-meja outline-none"
    >
      <EntranceFrame>
        <PersonPin
          caption="Terkunci"
          name={name}
          note="Masukkan PIN untuk melanjutkan"
          pin={pin}
          onChange={setPin}
          onSubmit={submit}
          busy={busy}
          error={error}
        >
          {/* A PIN of six digits opens by itself. */}
          <Button
            kind="aksi"
            className={pin.length >= 4 && pin.length < 6 ? '' : 'invisible'}
            busy={busy && '...'}
            onClick={() => submit(pin)}
          >
            Buka Kunci
          </Button>
          <Button kind="polos" onClick={() => useAuthStore.getState().logout()}>
            Logout &amp; ganti akun
          </Button>
        </PersonPin>
      </EntranceFrame>
    </div>
  );
}

/**
 * Open sheets stand beside the app in the page and listen for keys there: while the element is shown,
 * nothing outside it can be reached.
 */
function useNothingElseReachable() {
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const screen = element.current!;
    const covered = new Set<HTMLElement>();
    const cover = () => {
      for (const other of document.body.querySelectorAll<HTMLElement>(':scope > :not([inert])')) {
        if (other.contains(screen)) continue;
        other.inert = true;
        covered.add(other);
      }
    };
    const keepKeys = (event: KeyboardEvent) => event.stopPropagation();
    // A sheet may also open later, when something that was begun before ends.
    const newcomers = new MutationObserver(cover);
    newcomers.observe(document.body, { childList: true });
    document.body.addEventListener('keydown', keepKeys);
    cover();
    screen.focus();
    return () => {
      newcomers.disconnect();
      document.body.removeEventListener('keydown', keepKeys);
      for (const other of covered) other.inert = false;
    };
  }, []);
  return element;
}

/** The way from typed digits to an open session, also used beside the login screen. */
export function useUnlock(onUnlocked?: () => void) {
  const [pin, setTyped] = useState('');
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);
  const isChecking = useRef(false);
  useEffect(() => {
    const user = useAuthStore.getState().currentUser;
    if (user) prepareSession(user);
  }, []);

  const unlock = async (typed: string) => {
    isChecking.current = true;
    const slow = setTimeout(() => setBusy(true), UNTOLD_MS);
    setError('');
    // A failing database must not leave the pad dead: nobody could get past this screen.
    const result = await useAuthStore
      .getState()
      .unlockWithPin(typed)
      .catch(() => ({ ok: false, error: '' }) as const);
    clearTimeout(slow);
    isChecking.current = false;
    setBusy(false);
    if (result.ok) return onUnlocked?.();
    setError(result.error || 'Gagal membuka kunci');
    setTyped('');
  };
  return {
    pin,
    error,
    busy,
    setPin: (typed: string) => {
      setTyped(typed);
      setError('');
    },
    submit: (typed: string) => {
      if (!isChecking.current) void unlock(typed);
    },
  };
}
