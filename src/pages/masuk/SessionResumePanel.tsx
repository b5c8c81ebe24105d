import { useUnlock } from '@/components/LockScreen';
import { Avatar } from '@/components/ui/Avatar';
import { Button } from '@/components/ui/Button';
import { PinPad } from '@/components/ui/PinPad';
import { useAuthStore } from '@/stores/auth.store';

/** A session that outlived a restart needs no more than its owner's PIN. */
export function SessionResumePanel({ expiresAt }: { expiresAt: number }) {
  const name = useAuthStore((state) => state.currentUser?.name) ?? '';
  const { pin, setPin, error, busy, submit } = useUnlock();
  return (
    <div className="flex flex-col items-center gap-4">
      <Avatar name={name} />
      <h1 className="text-layar font-tebal">{name}</h1>
      <p className="text-label text-tinta-2">Sesi aktif sampai {formatExpiry(expiresAt)}</p>
      <PinPad value={pin} onChange={setPin} onSubmit={submit} disabled={busy} />
      {error && (
        <p role="alert" className="text-center text-label text-bahaya">
          {error}
        </p>
      )}
      <Button kind="polos" onClick={() => useAuthStore.getState().logout()}>
        Bukan saya / Ganti akun
      </Button>
    </div>
  );
}

function formatExpiry(expiresAt: number): string {
  const end = new Date(expiresAt);
  const clock = end.toLocaleTimeString('id-ID', { hour: '2-digit', minute: '2-digit' });
  return `${clock} · ${end.toLocaleDateString('id-ID', { day: 'numeric', month: 'short' })}`;
}
