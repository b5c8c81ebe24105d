import type { SessionBill } from '@/arena/session-bills';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { ResultLine } from '@/components/ui/ResultLine';
import { useSave } from '@/components/use-save';
import { formatArenaRupiah } from '@/lib/arena/rate-texts';
import { useHallClock } from './hall-clock';
import { runningRent, unpaidAtEnd } from './running-rent';
import type { SessionProps } from './SessionScreen';

/** The clock stops and the guest pays: the amount is what the counter will ask for. */
export function FinishGame({
  session,
  hall,
  noun,
  bills,
  onFinish,
}: SessionProps & { bills: readonly SessionBill[] | undefined; onFinish: () => Promise<unknown> }) {
  const { save, busy, error } = useSave(onFinish);
  const rent = useHallClock(hall, (now) => runningRent(session, now));
  const { total: unpaid, apart } = unpaidAtEnd(bills ?? [], rent);
  const isPaid = session.cara === 'paket' && bills !== undefined && rent + unpaid === 0;
  return (
    <div className="flex w-full flex-col gap-2">
      <ResultLine error={error} />
      <Button
        kind="aksi"
        size="utama"
        className={`w-full ${busy ? '' : 'justify-between!'}`}
        busy={busy && 'Menghentikan timer…'}
        onClick={() => save()}
      >
        <span>Selesai dan Tagih</span>
        {bills && <Amount value={rent + unpaid} size="uang" />}
      </Button>
      <p className="text-kecil text-balance text-tinta-2 pendek:hidden">
        {unpaid > 0
          ? `Timer berhenti, lalu bill ${noun} ini dibuka di kasir. Sudah termasuk ${formatArenaRupiah(unpaid)} yang belum dibayar.`
          : isPaid
            ? 'Timer berhenti. Semuanya sudah dibayar.'
            : 'Timer berhenti, nota sewa dibuat lalu dibuka di kasir.'}
        {apart > 0 && ` ${formatArenaRupiah(apart)} dibayar terpisah di Open Bill.`}
      </p>
    </div>
  );
}
