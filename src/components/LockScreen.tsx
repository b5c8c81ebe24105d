import { useState } from 'react';
import { Avatar } from '@/components/ui/Avatar';
import { Button } from '@/components/ui/Button';
import { PinPad } from '@/components/ui/PinPad';
import { useAuthStore } from '@/stores/auth.store';

/** Covers everything until the user's PIN opens it. */
export function LockScreen() {
  const name = useAuthStore((state) => state.currentUser?.name) ?? 'Pengguna';
  const { pin, setPin, error, busy, submit } = useUnlock();
  return (
    <div
      role="dialog"
      aria-modal="true"
      aria-label="Terkunci"
      className="fixed inset-0 z-100 flex flex-col items-center justify-center gap-5 overflow-y-auto bg-meja p-4"
    >
      <p className="text-label text-tinta-2">Terkunci</p>
      <div className="flex items-center gap-3">
        <Avatar name={name} />
        <h1 className="text-layar font-tebal">{name}</h1>
      </div>
      <p className="text-tinta-2">Masukkan PIN untuk melanjutkan</p>
      <PinPad value={pin} onChange={setPin} onSubmit={submit} disabled={busy} />
      <p role="alert" className="min-h-6 text-center text-bahaya">
        {error}
      </p>
      {pin.length >= 4 && pin.length < 6 && (
        <Button kind="aksi" busy={busy && '...'} onClick={() => submit(pin)}>
          Buka Kunci
        </Button>
      )}
      <Button kind="polos" onClick={() => useAuthStore.getState().logout()}>
        Logout &amp; ganti akun
      </Button>
    </div>
  );
}

/** The way from typed digits to an open session, also used beside the login screen. */
export function useUnlock(onUnlocked?: () => void) {
  const [pin, setTyped] = useState('');
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);

  const unlock = async (typed: string) => {
    setBusy(true);
    setError('');
    // A failing database must not leave the pad dead: nobody could get past this screen.
    const result = await useAuthStore
      .getState()
      .unlockWithPin(typed)
      .catch(() => ({ ok: false, error: '' }) as const);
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
      if (!busy) void unlock(typed);
    },
  };
}
