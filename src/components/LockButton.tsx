import { Lock } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { useAuthStore } from '@/stores/auth.store';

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
