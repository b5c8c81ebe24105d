import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { QueryView } from '@/components/QueryView';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { StateTag } from '@/components/ui/StateTag';
import { formatDateTime } from '@/lib/time';
import { useAppStore } from '@/stores/app.store';
import { describeTableCounts } from '@/sync/ground/held-rows-texts';
import { stuckDataQuery } from '@/sync/stuck-data.queries';
import { forgetUnfinishedRun, syncStatusQuery, unfinishedRunQuery } from '@/sync/sync-status';
import type { SyncRun } from './use-sync-run';

/** Whether the central server knows everything, and how the last run went. */
export function StatusPanel({ outletId, run }: { outletId: string; run: SyncRun }) {
  const mode = useAppStore((state) => state.mode);
  const isLinked = useAppStore((state) => state.settings.sync_server_ready === '1');
  // On a tablet that sends nothing, all that it has ever sold would be counted.
  const statusRead = useQuery({ ...syncStatusQuery(outletId), enabled: isLinked && outletId !== '' });
  const status = statusRead.data;
  const { data: stuck } = useQuery(stuckDataQuery(outletId));
  const pending = status?.pendingCount;
  const refused = (stuck?.failedOrders.length ?? 0) + (stuck?.failedRows.length ?? 0);
  return (
    <Panel
      title="Status Sinkronisasi"
      aside={isLinked && status && stuck && <Summary pending={status.pendingCount} refused={refused} />}
    >
      <div className="flex flex-col gap-3">
        <QueryView query={statusRead} loading={null} />
        <dl className="flex flex-col gap-2">
          <LabelValueRow
            label="Sync terakhir"
            value={status?.lastSyncAt ? formatDateTime(status.lastSyncAt) : '—'}
          />
          <LabelValueRow
            label="Transaksi pending dikirim"
            value={
              <>
                {pending?.toLocaleString('id-ID') ?? '—'}
                {pending !== undefined && pending > 0 && (
                  <span className="block text-kecil font-biasa text-tinta-2">
                    {describeTableCounts(status!.pendingBreakdown)}
                  </span>
                )}
              </>
            }
          />
          <LabelValueRow label="Mode aktif" value={mode === 'online' ? 'Online' : 'Offline'} />
        </dl>
        {run.isRunningBehind && <p className="text-label text-tinta-2">Sinkronisasi sedang berjalan...</p>}
        <RunResult run={run} />
        {!run.isRunning && !run.outcome && <UnfinishedRun />}
      </div>
    </Panel>
  );
}

function Summary({ pending, refused }: { pending: number; refused: number }) {
  const [state, text] =
    refused > 0
      ? (['bahaya', `${refused} ditolak pusat`] as const)
      : pending > 0
        ? (['awas', `${pending.toLocaleString('id-ID')} belum terkirim`] as const)
        : (['baik', 'Semua terkirim'] as const);
  return (
    <StateTag state={state} large>
      {text}
    </StateTag>
  );
}

function RunResult({ run: { isRunning, outcome, current, seconds, isSlow, steps } }: { run: SyncRun }) {
  if (!isRunning && !outcome) return null;
  return (
    <Notice tone={outcome?.tone ?? 'info'}>
      {outcome ? (
        <>
          {outcome.title}
          {outcome.tone === 'bahaya' ? ': ' : '. '}
          {outcome.detail}
        </>
      ) : (
        `${current?.label ?? 'Menyelesaikan'} · ${seconds} detik`
      )}
      {steps.length > 0 && (
        <p className="font-biasa">Selesai: {steps.map(({ label }) => label).join(' · ')}</p>
      )}
      {isSlow && (
        <p className="font-biasa">
          Sudah {seconds} detik tanpa tahap baru — tunggu sebentar lagi, atau Batalkan lalu ulangi.
        </p>
      )}
    </Notice>
  );
}

function UnfinishedRun() {
  const { data: run } = useQuery(unfinishedRunQuery);
  useEffect(() => (run ? () => void forgetUnfinishedRun() : undefined), [run]);
  if (!run) return null;
  return (
    <Notice tone="awas">
      Sinkronisasi sebelumnya tidak selesai.
      <p className="font-biasa">
        Tahap terakhir yang tercatat: {run.label}
        {run.at && ` pada ${formatDateTime(run.at)}`}. Ketuk Sync Sekarang untuk mengulang; bila terulang,
        foto layar ini membantu kami menelusurinya.
      </p>
    </Notice>
  );
}
