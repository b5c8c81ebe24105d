import { useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { arenaMapQuery } from '@/arena/games.queries';
import { QueryView } from '@/components/QueryView';
import { showToast } from '@/components/ui/Toast';
import { useArenaMap } from '@/components/use-arena-map';
import { useSave } from '@/components/use-save';
import type { ArenaUnit } from '@/lib/arena/records';
import { freeUnits } from '@/lib/arena/unit-state';
import { picuSinkronSegera } from '@/lib/sync-request';
import { PlaceButton } from '@/pages/kasir/PlaceButton';
import { currentUserId } from '@/stores/auth.store';

/** Another table for somebody who plays; the time and the rent go along. */
export function useGameMove({
  sessionId,
  isShown,
  onDone,
}: {
  sessionId: string | null;
  isShown: boolean;
  onDone: () => void;
}) {
  const queries = useQueryClient();
  const read = useArenaMap({ enabled: isShown, retry: false });
  const [chosen, setChosen] = useState<ArenaUnit['unit'] | null>(null);
  const here = read.data?.peta.unit.find(({ sesi }) => sesi?.id === sessionId);
  const free = new Set(read.data && freeUnits(read.data));
  const saving = useSave(
    async () => {
      const { moveArenaSession } = await import('@/arena/games');
      await moveArenaSession(sessionId!, chosen!.id, currentUserId(), chosen!.nama);
    },
    {
      onDone: () => {
        void queries.invalidateQueries(arenaMapQuery);
        // The bill gets its new name there.
        picuSinkronSegera();
        showToast(`Main pindah ke ${chosen!.nama}.`);
        onDone();
      },
    },
  );
  return {
    subtitle:
      'Pindahkan meja Arena bill ini ke meja Arena lain yang kosong. Waktu main dan sewanya ikut pindah.',
    disabled: !chosen || !here,
    saving,
    content: (
      <QueryView query={read} rows={3} failure={read.error?.message || 'Meja Arena tidak bisa dimuat.'}>
        {({ peta }) =>
          here ? (
            <>
              <p className="pb-3">Sekarang di {here.unit.nama}.</p>
              <div className="grid grid-cols-3 gap-2 tegak:grid-cols-4">
                {peta.unit
                  .filter((unit) => unit !== here)
                  .map((unit) => (
                    <PlaceButton
                      key={unit.unit.id}
                      name={unit.unit.nama}
                      detail={free.has(unit) ? 'Kosong' : unit.laga ? 'Laga turnamen' : 'Terisi'}
                      look={free.has(unit) ? 'kosong' : 'terisi'}
                      isChosen={unit.unit.id === chosen?.id}
                      disabled={!free.has(unit)}
                      onChoose={() => setChosen(unit.unit)}
                    />
                  ))}
              </div>
            </>
          ) : (
            <p className="text-tinta-2">
              Sesi main bill ini sudah selesai, jadi mejanya tidak bisa dipindah lagi.
            </p>
          )
        }
      </QueryView>
    ),
  };
}
