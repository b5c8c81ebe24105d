import { Lock } from 'lucide-react';
import { useAuthStore } from '@/stores/auth.store';
import { Button } from './ui/Button';

export function LockButton() {
  return (
    <Button
      size="sedang"
      icon={<Lock className="size-5.5" aria-hidden />}
      onClick={() => useAuthStore.getState().lock()}
    >
      Kunci
    </Button>
  );
}
