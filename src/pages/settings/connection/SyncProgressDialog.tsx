/*
 * Draws a sync run in a dialog: a notice when it is slow, a notice with its outcome, the progress
 * bar and a checklist of the steps. It keeps no state; what it shows comes from the SyncRun passed
 * in, and each new report or clock tick there draws it anew. Closing calls run.leave, which ends
 * the watching while the sync itself goes on.
 */
import { Check, Circle, LoaderCircle } from 'lucide-react';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { Notice } from '@/components/ui/Notice';
import { ProgressBar } from '@/components/ui/ProgressBar';
import { SYNC_PROGRESS_STEPS } from './sync-steps';
import type { SyncRun } from './use-sync-run';

const SLOW =
  'Jaringan lambat atau server sedang sibuk — tunggu sebentar lagi, atau Batalkan lalu coba ulang.';

export function SyncProgressDialog({ run }: { run: SyncRun }) {
  const { isRunning, seconds, isSlow, outcome, share, counts, current, updated, sent } = run;
  return (
    <ModalDialog
      role="dialog"
      title="Sinkronisasi Data"
      closeLabel={isRunning ? 'Batalkan' : 'Tutup'}
      onClose={run.leave}
    >
      {isSlow && (
        <Notice tone="awas">
          Sudah {seconds} detik tanpa tahap baru. {SLOW}
        </Notice>
      )}
      {outcome && (
        <Notice tone={outcome.tone}>
          <p className="font-tebal">{outcome.tone === 'baik' ? `${outcome.title}!` : outcome.title}</p>
          {outcome.detail && <p className="font-biasa">{outcome.detail}</p>}
          {outcome.tone === 'baik' && updated > 0 && (
            <p className="font-biasa">{updated.toLocaleString('id-ID')} data diperbarui</p>
          )}
          {outcome.tone === 'baik' && sent > 0 && (
            <p className="font-biasa">{sent.toLocaleString('id-ID')} transaksi terkirim</p>
          )}
        </Notice>
      )}
      <ProgressBar
        label={isRunning ? `sedang berjalan · ${seconds} detik` : 'Tahap selesai'}
        share={share}
        detail={isRunning ? 'Bila ditutup, sinkronisasi tetap berjalan di latar.' : undefined}
      />
      <ol className="flex flex-col gap-1 text-label">
        {SYNC_PROGRESS_STEPS.map(({ key, label }) => {
          // Undefined means the step has not been told of, 0 that it was told of and had nothing
          // to bring. So the checks below compare with undefined: a step with count 0 gets its
          // check mark, only without "0 item".
          const count = counts.get(key);
          // A run that stops early still has a current step, the first one not told of. Without
          // isRunning its spinner would go on turning beside the outcome. While it runs, the label
          // of current replaces the fixed one, as it may carry how far the step is.
          const isCurrent = isRunning && key === current?.key;
          return (
            <li
              key={key}
              aria-current={isCurrent ? 'step' : undefined}
              className={`flex items-center gap-2 ${count === undefined && !isCurrent ? 'text-tinta-2' : ''}`}
            >
              <StepMark isDone={count !== undefined} isCurrent={isCurrent} />
              <span className="flex-1">{isCurrent ? current.label : label}</span>
              {count !== undefined && count > 0 && (
                <span className="text-tinta-2">{count.toLocaleString('id-ID')} item</span>
              )}
            </li>
          );
        })}
      </ol>
    </ModalDialog>
  );
}

function StepMark({ isDone, isCurrent }: { isDone: boolean; isCurrent: boolean }) {
  // Only this mark speaks for itself to a screen reader; the running step is announced by
  // aria-current on its row.
  if (isDone) return <Check className="size-4.5 shrink-0 text-baik" strokeWidth={3} aria-label="selesai" />;
  if (isCurrent) return <LoaderCircle className="size-4.5 shrink-0 animate-spin text-info" aria-hidden />;
  return <Circle className="size-4.5 shrink-0" aria-hidden />;
}
