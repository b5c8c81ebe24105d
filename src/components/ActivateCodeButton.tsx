import { useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { buyerLookupQuery } from '@/services/customers/customer.queries';
import { aktifkanKodePelanggan, type PelangganPusat } from '@/services/customers/pelanggan-pusat';
import { PersonalCodeSheet } from './PersonalCodeSheet';
import { Button } from './ui/Button';

/** For a personal code that doesn't unlock the member's balance yet. */
export function ActivateCodeButton({ p }: { p: PelangganPusat }) {
  const cache = useQueryClient();
  const [isRunning, setRunning] = useState(false);
  const [isDone, setDone] = useState(false);
  const [activated, setActivated] = useState<PelangganPusat | null>(null);
  const [error, setError] = useState('');
  const activate = async () => {
    setRunning(true);
    setError('');
    try {
      setActivated(await aktifkanKodePelanggan(p.hp));
      setDone(true);
      void cache.invalidateQueries({ queryKey: buyerLookupQuery(p.hp).queryKey });
    } catch (failure) {
      setError((failure instanceof Error && failure.message) || 'Kode belum bisa diaktifkan.');
    } finally {
      setRunning(false);
    }
  };
  return (
    <>
      {!p.terverifikasi && !isDone && (
        <div className="flex items-center gap-3">
          <Button
            size="sedang"
            className="shrink-0 text-tinta"
            busy={isRunning && 'Mengaktifkan…'}
            onClick={() => void activate()}
          >
            Aktifkan kode
          </Button>
          <p
            role={error ? 'alert' : undefined}
            className={`text-kecil ${error ? 'text-bahaya' : 'text-tinta-2'}`}
          >
            {error || 'Kode ini belum membuka saldo.'}
          </p>
        </div>
      )}
      {activated && <PersonalCodeSheet {...activated} onTutup={() => setActivated(null)} />}
    </>
  );
}
