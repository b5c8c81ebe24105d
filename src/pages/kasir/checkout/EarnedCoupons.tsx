import { useQuery } from '@tanstack/react-query';
import { Ticket } from 'lucide-react';
import { orderCouponsQuery } from '@/arena/coupons.queries';
import { Button } from '@/components/ui/Button';
import { ResultLine } from '@/components/ui/ResultLine';
import { useSave } from '@/components/use-save';
import { useHasPermission } from '@/stores/hak-akses';

/** The raffle coupons of a sale, if it has earned any. */
export function EarnedCoupons({ orderId }: { orderId: string }) {
  const { data: numbers = [] } = useQuery(orderCouponsQuery(orderId));
  const mayReprint = useHasPermission('can_reprint');
  const { save, busy, error } = useSave(async () => {
    const { reprintArenaCoupons } = await import('@/arena/coupons');
    if (!(await reprintArenaCoupons(orderId))) {
      throw new Error('Kupon gagal dicetak. Periksa printer lalu coba lagi.');
    }
  });
  if (numbers.length === 0) return null;
  return (
    <section className="flex flex-col gap-2">
      <h3 className="font-tebal">Kupon undian</h3>
      <p className="text-label text-tinta-2 tabular-nums">{numbers.join(', ')}</p>
      <Button
        size="sedang"
        icon={<Ticket className="size-5 shrink-0" aria-hidden />}
        busy={busy && 'Mencetak kupon…'}
        disabled={!mayReprint}
        onClick={() => save()}
      >
        Cetak kupon lagi
      </Button>
      <ResultLine error={error} />
    </section>
  );
}
