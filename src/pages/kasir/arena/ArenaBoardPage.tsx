import { useEffect, useMemo, useState } from 'react';
import { useArenaMap } from '@/components/use-arena-map';
import { useHoldAutoLock } from '@/components/use-auto-lock';
import { useOrdersFromServer } from '@/components/use-orders-from-server';
import type { ArenaMap } from '@/lib/arena/records';
import { onSyncFinished } from '@/lib/sync-request';
import { NothingFromServer } from '@/pages/kasir/NothingFromServer';
import { useOpenCentralBill } from '@/pages/kasir/open-bill/use-open-central-bill';
import { useArenaScreenTitle } from '@/stores/arena-settings';
import type { Hall } from './hall-clock';
import { SessionScreen } from './SessionScreen';
import { UnitBoard } from './UnitBoard';
import { useFinishGame } from './use-finish-game';

const NOT_HERE_YET =
  'Nota sewa sudah dibuat di pusat tetapi belum sampai ke tablet. Tagih dari Open Bill sesudah sinkron berikutnya.';

const CLOCK_TOLERANCE_MS = 1000;

/** The hall: every table or court that is rented by time, or the one game that was touched. */
export function ArenaBoardPage() {
  const { data, error, isError, dataUpdatedAt, refetch } = useArenaMap();
  const [sessionId, setSessionId] = useState<string | null>(null);
  const closeSession = () => setSessionId(null);
  const [problem, setProblem] = useState<string | null>(null);
  const { openBill, question } = useOpenCentralBill(NOT_HERE_YET);
  const { finish, ending, isEnding } = useFinishGame(openBill, dataUpdatedAt, (refusal) => {
    setProblem(refusal);
    closeSession();
  });
  const hall = useHall(data?.peta, dataUpdatedAt);
  useHoldAutoLock();
  useOrdersFromServer();
  // A run of the sync may have told the server that a game is paid.
  useEffect(() => onSyncFinished(() => void refetch()), [refetch]);

  if (!data || !hall) {
    return <NoHall error={isError ? error : null} onAgain={() => void refetch()} />;
  }
  const unit = ending ?? data.peta.unit.find(({ sesi }) => sesi && sesi.id === sessionId);
  return (
    <>
      {unit ? (
        <SessionScreen
          key={sessionId}
          unit={unit}
          map={data.peta}
          hall={hall}
          openBill={openBill}
          isEnding={isEnding(unit.sesi!.id)}
          onFinish={() => finish(unit)}
          onClose={closeSession}
        />
      ) : (
        <UnitBoard
          answer={data}
          hall={hall}
          isStale={isError}
          onAgain={() => void refetch()}
          problem={problem}
          onProblem={setProblem}
          openBill={openBill}
          onOpenSession={setSessionId}
        />
      )}
      {question}
    </>
  );
}

/** Times and rates are the server's alone: without it there is nothing true to show. */
function NoHall(answer: { error: unknown; onAgain: () => void }) {
  return (
    <NothingFromServer
      {...answer}
      title={useArenaScreenTitle()}
      message="Kasir tetap bisa dipakai tanpa internet. Layar Meja butuh internet karena waktu dan tarif dihitung di pusat."
    >
      <div className="grid grid-cols-2 gap-2 lebar:grid-cols-4" aria-hidden>
        {Array.from({ length: 12 }, (_, place) => (
          <div key={place} className="h-31 rounded-kartu bg-kertas" />
        ))}
      </div>
    </NothingFromServer>
  );
}

/** Stays the same from one answer to the next, unless something of it has changed: every card depends on it. */
function useHall(map: ArenaMap | undefined, arrivedAt: number): Hall | undefined {
  const measured = map ? Date.parse(map.sekarang) - arrivedAt : 0;
  const [ahead, setAhead] = useState(measured);
  // An answer that was slower than the last mustn't set all clocks back.
  if (Math.abs(measured - ahead) > CLOCK_TOLERANCE_MS) setAhead(measured);
  const {
    tarif_saat_ini: ratePerHour,
    satuan_tarif: rateUnit,
    aturan,
    peringatan_menit: warningMinutes = 0,
  } = map ?? {};
  const minimumMinutes = aturan?.minimum_menit ?? 0;
  return useMemo(
    () =>
      ratePerHour === undefined
        ? undefined
        : { ahead, ratePerHour, rateUnit, minimumMinutes, warningMinutes },
    [ahead, ratePerHour, rateUnit, minimumMinutes, warningMinutes],
  );
}
