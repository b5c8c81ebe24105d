import { useUnlock } from '@/components/LockScreen';
import { PersonPin } from '@/components/PersonPin';
import { Button } from '@/components/ui/Button';
import { formatClock } from '@/lib/time';
import { useAuthStore } from '@/stores/auth.store';

/** A session that outlived a restart needs no more than its owner's PIN. */
export function SessionResumePanel({ expiresAt }: { expiresAt: number }) {
  const name = useAuthStore((state) => state.currentUser?.name) ?? '';
  const { pin, setPin, error, busy, submit } = useUnlock();
  return (
    <PersonPin
      caption="Sesi aktif"
      name={name}
      note={`Sesi aktif sampai ${formatExpiry(expiresAt)}`}
      pin={pin}
      onChange={setPin}
      onSubmit={submit}
      busy={busy}
      error={error}
    >
      <Button kind="polos" onClick={() => useAuthStore.getState().logout()}>
        Bukan saya / Ganti akun
      </Button>
    </PersonPin>
  );
}

function formatExpiry(expiresAt: number): string {
  const end = new Date(expiresAt);
  return `${formatClock(end)} · ${end.toLocaleDateString('id-ID', { day: 'numeric', month: 'short' })}`;
}
