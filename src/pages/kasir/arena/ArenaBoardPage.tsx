import { useEffect, useMemo, useState } from 'react';
import { useNavigate } from 'react-router';
import { AllMenusButton } from '@/components/AllMenusButton';
import { Button } from '@/components/ui/Button';
import { Screen } from '@/components/ui/Screen';
import { ErrorState } from '@/components/ui/StateMessage';
import { useArenaMap } from '@/components/use-arena-map';
import { useHoldAutoLock } from '@/components/use-auto-lock';
import type { ArenaAnswer } from '@/lib/arena/records';
import { messageOf } from '@/lib/message-of';
import { pathOf } from '@/lib/shell/screens';
import { onSyncFinished } from '@/lib/sync-request';
import { useOpenCentralBill } from '@/pages/kasir/open-bill/use-open-central-bill';
import { useArenaScreenTitle } from '@/stores/arena-settings';
import type { Hall } from './hall-clock';
import { SessionScreen } from './SessionScreen';
import { UnitBoard } from './UnitBoard';
import { useFinishGame } from './use-finish-game';

const NOT_HERE_YET =
  'Nota sewa sudah dibuat di pusat tetapi belum sampai ke tablet. Tagih dari Open Bill sesudah sinkron berikutnya.';

/** The hall: every table or court that is rented by time, or the one game that was touched. */
export function ArenaBoardPage() {
  const { data, error, isError, dataUpdatedAt, refetch } = useArenaMap();
  const [sessionId, setSessionId] = useState<string | null>(null);
  const closeSession = () => setSessionId(null);
  const [problem, setProblem] = useState<string | null>(null);
  const { openBill, question } = useOpenCentralBill(NOT_HERE_YET);
  const { finish, ending } = useFinishGame(openBill, (refusal) => {
    setProblem(refusal);
    closeSession();
  });
  const hall = useMemo(() => data && hallOf(data, dataUpdatedAt), [data, dataUpdatedAt]);
  useHoldAutoLock();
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
function NoHall({ error, onAgain }: { error: unknown; onAgain: () => void }) {
  const navigate = useNavigate();
  const title = useArenaScreenTitle();
  const counter = <Button onClick={() => void navigate(pathOf('cashier'))}>Buka kasir</Button>;
  return (
    <Screen wide title={title} aside={<AllMenusButton />}>
      {error ? (
        <ErrorState
          title={messageOf(error) || 'Layar Meja tidak bisa dimuat.'}
          message="Kasir tetap bisa dipakai tanpa internet. Layar Meja butuh internet karena waktu dan tarif dihitung di pusat."
          action={
            <div className="flex gap-3">
              {counter}
              <Button kind="aksi" onClick={onAgain}>
                Coba lagi
              </Button>
            </div>
          }
        />
      ) : (
        <>
          <div className="flex items-center justify-between gap-3">
            <p role="status" className="text-tinta-2">
              Memuat {title}…
            </p>
            {counter}
          </div>
          <div className="grid grid-cols-2 gap-2 lebar:grid-cols-4" aria-hidden>
            {Array.from({ length: 12 }, (_, place) => (
              <div key={place} className="h-31 rounded-kartu bg-kertas" />
            ))}
          </div>
        </>
      )}
    </Screen>
  );
}

function hallOf({ peta }: ArenaAnswer, arrivedAt: number): Hall {
  return {
    ahead: Date.parse(peta.sekarang) - arrivedAt,
    ratePerHour: peta.tarif_saat_ini,
    rateUnit: peta.satuan_tarif,
    minimumMinutes: peta.aturan?.minimum_menit ?? 0,
    warningMinutes: peta.peringatan_menit ?? 0,
  };
}
