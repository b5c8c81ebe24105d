import { useQuery } from '@tanstack/react-query';
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { sessionDishesQuery } from '@/arena/games.queries';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { ResultLine } from '@/components/ui/ResultLine';
import { useBillsMadeItemsOnly } from '@/components/use-kitchen';
import { formatQty } from '@/lib/money/quantity';
import { dishName } from '@/lib/order/dish-name';
import { MergeIntoGame } from './MergeIntoGame';
import { SectionHead } from './SectionHead';
import type { SessionProps } from './SessionScreen';
import { useAddCafeOrder } from './use-add-cafe-order';

/** What the players eat and drink, which is paid with their game. */
export function SessionCafe({ session }: SessionProps) {
  const isMadeOnly = useBillsMadeItemsOnly();
  const dishes = useQuery(sessionDishesQuery(session.id, isMadeOnly));
  const [isMerging, setMerging] = useState(false);
  const [joined, setJoined] = useState<string | null>(null);
  const { addOrder, busy, error, question } = useAddCafeOrder(session);
  const total = (dishes.data ?? []).reduce((sum, { nilai }) => sum + nilai, 0);
  return (
    <Panel>
      <SectionHead aside={dishes.data && <Amount size="baris" value={total} className="text-tinta" />}>
        PESANAN KAFE
      </SectionHead>
      <div className="py-2">
        <QueryView
          query={dishes}
          rows={2}
          empty={
            <p className="text-label text-tinta-2">
              {isMadeOnly ? 'Belum ada pesanan kafe yang sudah dibuat.' : 'Belum ada pesanan kafe.'}
            </p>
          }
        >
          {(lines) => (
            <ul className="text-label">
              {lines.map(({ id, jumlah, nilai, ...dish }) => (
                <li key={id} className="grid grid-cols-[32px_minmax(0,1fr)_auto] gap-x-1 py-1.5">
                  <b className="font-tebal">{formatQty(jumlah)}×</b>
                  <span>{dishName(dish)}</span>
                  <Amount size="baris" value={nilai} />
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </div>
      <ResultLine error={error} success={joined ?? false} />
      <div className="flex flex-wrap gap-2 pt-1 pb-2 *:grow">
        <Button
          size="sedang"
          className="px-1! whitespace-nowrap"
          icon={<Plus className="size-5" aria-hidden />}
          busy={busy && 'Membuka…'}
          onClick={addOrder}
        >
          Tambah pesanan
        </Button>
        <Button
          size="sedang"
          onClick={() => {
            setJoined(null);
            setMerging(true);
          }}
        >
          Gabung bill
        </Button>
      </div>
      <p className="text-kecil text-tinta-2">
        {isMadeOnly && 'Menu baru tampil di sini sesudah diterima di Antrean atau Dapur. '}
        Harga sebelum pajak dan service.
      </p>
      {isMerging && (
        <MergeIntoGame session={session} onJoined={setJoined} onClose={() => setMerging(false)} />
      )}
      {question}
    </Panel>
  );
}
