import { useQuery } from '@tanstack/react-query';
import { RefreshCw } from 'lucide-react';
import { formatLastSyncTime } from '@/sync/ground/sync-age';
import { syncStatusQuery, type SyncStatus } from '@/sync/sync-status';
import { useAppStore } from '@/stores/app.store';
import { Button } from './ui/Button';
import { CountBadge } from './ui/CountBadge';
import { IconButton } from './ui/IconButton';
import { useManualSync, type SyncNotice } from './use-manual-sync';

interface SyncButtonProps {
  /** Only the sign. */
  compact?: boolean;
  /** With the time of the last good run, and what has kept the one that was asked for. */
  withTime?: boolean;
  onlyLinked?: boolean;
  label?: string;
  /** Belongs to a sentence that says how much waits, and names the button by its label. */
  inSentence?: boolean;
}

/** How much the server doesn't know yet, and the way to tell it now. */
export function SyncButton({ compact, withTime, onlyLinked, label, inSentence }: SyncButtonProps) {
  const outletId = useAppStore((state) => state.outlet?.id ?? state.settings.outlet_id ?? '');
  const isLinked = useAppStore((state) => state.settings.sync_server_ready === '1');
  const { data: status } = useQuery({ ...syncStatusQuery(outletId), enabled: isLinked && outletId !== '' });
  // A sentence that grew would move what stands below it.
  const hasRoom = withTime && !compact && !inSentence;
  const { sync, isBusy, isJustSynced, notice: told } = useManualSync(isLinked, !hasRoom);
  if (onlyLinked && !isLinked) return null;

  const notice = told && !isOutdated(told, status) ? told : null;
  const pending = isLinked && !isBusy ? (status?.pendingCount ?? 0) : 0;
  const description = notice?.text ?? (isLinked ? describe(pending) : 'Baca ulang data di perangkat ini');
  const icon = <RefreshCw className={`size-5.5 shrink-0 ${isBusy ? 'animate-spin' : ''}`} aria-hidden />;
  const look = notice ? (notice.failed ? 'text-bahaya' : 'text-awas') : 'text-tinta';
  const badge = !inSentence && (
    <CountBadge count={pending} tone="awas" className="absolute -top-1 -right-1" />
  );
  if (compact) {
    return (
      <span className="relative">
        <IconButton
          label={description}
          icon={
            <span className="grid justify-items-center text-kecil leading-tight font-tegas">
              {icon}
              {inSentence && label}
            </span>
          }
          className={`${look} ${inSentence ? 'w-16 bg-kertas inset-ring inset-ring-garis-kuat inset-shadow-tuts' : ''}`}
          disabled={isBusy}
          onClick={sync}
        />
        {badge}
      </span>
    );
  }
  const idleLabel = label ?? (withTime ? 'Sinkron' : 'Refresh');
  return (
    <div className="flex max-w-72 flex-col items-end gap-1">
      <span className="relative">
        <Button
          size="sedang"
          icon={icon}
          className={look}
          disabled={isBusy}
          title={description}
          onClick={sync}
        >
          <span className="py-1 text-left leading-tight">
            {isBusy ? 'Menyinkron…' : isJustSynced ? 'Sudah tersinkron' : idleLabel}
            {withTime && !isBusy && !isJustSynced && (
              <span className="block text-kecil font-biasa text-tinta-2">
                {status?.lastSyncAt ? `Terakhir ${formatLastSyncTime(status.lastSyncAt)}` : 'Belum pernah'}
              </span>
            )}
          </span>
        </Button>
        {badge}
      </span>
      {hasRoom && notice && (
        <p role="status" className={`text-right text-kecil ${look}`}>
          {notice.text}
        </p>
      )}
    </div>
  );
}

function describe(pending: number): string {
  return pending > 0 ? `Sinkron dengan pusat (${pending} perubahan belum terkirim)` : 'Sinkron dengan pusat';
}

/** A later run has gone well. */
function isOutdated({ at }: SyncNotice, status: SyncStatus | undefined): boolean {
  return Boolean(status?.lastSyncAt && !status.isRunning && status.lastSyncAt > at);
}
