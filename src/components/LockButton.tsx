import { Lock } from 'lucide-react';
import { useAuthStore } from '@/stores/auth.store';
import { Button } from './ui/Button';
import { IconButton } from './ui/IconButton';
import { useViewport } from './use-viewport';

/** Only its sign on a phone, whose width belongs to the title. */
export function LockButton({ compact = false }: { compact?: boolean }) {
  const { isPhone } = useViewport();
  const lock = () => useAuthStore.getState().lock();
  if (compact || isPhone) return <IconButton label="Kunci layar" icon={<Lock />} onClick={lock} />;
  return (
    <Button size="sedang" icon={<Lock className="size-5.5" aria-hidden />} onClick={lock}>
      Kunci
    </Button>
  );
}
