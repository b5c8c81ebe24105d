import { useQuery } from '@tanstack/react-query';
import { Notice } from '@/components/ui/Notice';
import { formatArenaRupiah } from '@/lib/arena/rate-texts';
import type { ArenaSession } from '@/lib/arena/records';
import { openBillsQuery } from '@/services/bills/open-bills.queries';
import { useAppStore } from '@/stores/app.store';
import { cafeBillsOf } from './cafe-bills-of';

/** The player still owes for what they ate before: it isn't on the game's bill. */
export function CafeDebtNotice({ session }: { session: ArenaSession }) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { data = [] } = useQuery(openBillsQuery(outletId));
  const bills = cafeBillsOf(session, data);
  if (bills.length === 0) return null;
  const owed = bills.reduce((sum, { total }) => sum + total, 0);
  const names = bills.map(({ kode, nomor }) => `${kode ? `${kode} ` : ''}#${nomor.join(', #')}`);
  return (
    <Notice tone="awas">
      {session.tamu_nama || 'Tamu ini'} masih punya bill kafe belum dibayar{' '}
      <span className="whitespace-nowrap">{formatArenaRupiah(owed)}.</span>
      <span className="block font-biasa">
        {names.join(' · ')}. Tagih juga sebelum tamu pulang, atau gabungkan di layar bayar.
      </span>
    </Notice>
  );
}
