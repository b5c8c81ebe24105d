import { useEffect, useState } from 'react';
import { AppLogo } from '@/components/AppLogo';
import { ErrorState } from '@/components/ui/StateMessage';

/** By then most tablets have started. One with years of sales needs longer for its first start after an update. */
const LONG_MS = 5000;

export function Starting() {
  const [isLong, setLong] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLong(true), LONG_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    <main className="flex h-dvh flex-col items-center justify-center gap-4" aria-busy>
      <AppLogo />
      <p className="text-tinta-2">Memuat database lokal...</p>
      <p className={`px-4 text-center text-label text-tinta-2 ${isLong ? '' : 'invisible'}`}>
        Datanya sedang disiapkan. Biarkan Sorvena terbuka.
      </p>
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
