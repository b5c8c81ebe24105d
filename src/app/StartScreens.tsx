import { AppLogo } from '@/components/AppLogo';
import { ErrorState } from '@/components/ui/StateMessage';

export function Starting() {
  return (
    <main className="flex h-dvh flex-col items-center justify-center gap-4" aria-busy>
      <AppLogo />
      <p className="text-tinta-2">Memuat database lokal...</p>
    </main>
  );
}

export function StartFailed({ message }: { message: string }) {
  return (
    <main className="flex h-dvh items-center justify-center p-4">
      <ErrorState isScreen title="Gagal memuat aplikasi" message={message} />
    </main>
  );
}
