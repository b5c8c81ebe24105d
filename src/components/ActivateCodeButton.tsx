import { useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { buyerLookupQuery } from '@/services/customers/customer.queries';
import { aktifkanKodePelanggan, type PelangganPusat } from '@/services/customers/pelanggan-pusat';
import { PersonalCodeSheet } from './PersonalCodeSheet';
import { Button } from './ui/Button';
import { useSave } from './use-save';

/** For a personal code that doesn't unlock the member's balance yet. */
export function ActivateCodeButton({ buyer }: { buyer: PelangganPusat }) {
  const cache = useQueryClient();
  const [activated, setActivated] = useState<PelangganPusat | null>(null);
  const { save, busy, done, error } = useSave(() => aktifkanKodePelanggan(buyer.hp), {
    fallback: 'Kode belum bisa diaktifkan.',
    onDone: (customer) => {
      setActivated(customer);
      void cache.invalidateQueries({ queryKey: buyerLookupQuery(buyer.hp).queryKey });
    },
  });

  return (
    <>
      {!buyer.terverifikasi && !done && (
        <div className="flex items-center gap-3">
          <Button
            size="sedang"
            className="shrink-0 text-tinta"
            busy={busy && 'Mengaktifkan…'}
            onClick={() => save()}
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
      {activated && <PersonalCodeSheet buyer={activated} onClose={() => setActivated(null)} />}
    </>
  );
}
