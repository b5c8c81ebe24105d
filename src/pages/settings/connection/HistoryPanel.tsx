import { useQuery } from '@tanstack/react-query';
import { ArrowDown, ArrowUp } from 'lucide-react';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { Panel } from '@/components/ui/Panel';
import { withCapital } from '@/lib/text';
import { formatDateTime } from '@/lib/time';
import { deviceDataQuery } from '@/services/device/connection.queries';
import { tableLabel } from '@/sync/ground/held-rows-texts';
import { recentSyncLogQuery, type SyncLogEntry } from '@/sync/ground/sync-log';

export function HistoryPanel() {
  const read = useQuery(recentSyncLogQuery);
  return (
    <Panel flush title="Riwayat Sinkronisasi">
      <QueryView
        query={read}
        rows={3}
        empty={<p className="px-4 text-tinta-2">Belum ada riwayat. Lakukan sync pertama dulu.</p>}
      >
        {(entries) => (
          <ul>
            {entries.map((entry) => (
              <LogRow key={entry.id} entry={entry} />
            ))}
          </ul>
        )}
      </QueryView>
      <div className="px-2 pb-1">
        <Button size="sedang" kind="polos" onClick={() => void read.refetch()}>
          Refresh riwayat
        </Button>
      </div>
    </Panel>
  );
}

function LogRow({ entry }: { entry: SyncLogEntry }) {
  const isPush = entry.direction === 'push';
  const hasSucceeded = entry.status === 'success';
  const Arrow = isPush ? ArrowUp : ArrowDown;
  return (
    <li className="flex items-start justify-between gap-x-3 max-tegak:flex-wrap border-t border-garis px-4 py-2 text-label">
      <span
        className={`flex w-16 shrink-0 items-center gap-1 font-tegas ${hasSucceeded ? 'text-baik' : 'text-awas'}`}
      >
        <Arrow className="size-4.5" aria-hidden />
        {isPush ? 'Push' : 'Pull'}
      </span>
      <span className="min-w-0 flex-1 wrap-anywhere max-tegak:order-last max-tegak:basis-full">
        {hasSucceeded ? moved(entry) : reason(entry)}
      </span>
      <span className="shrink-0 text-tinta-2">
        {entry.started_at ? formatDateTime(entry.started_at) : '—'}
      </span>
    </li>
  );
}

function moved({ direction, records_pulled: pulled, records_pushed: pushed }: SyncLogEntry): string {
  if (direction === 'pull' && pulled) return `${pulled.toLocaleString('id-ID')} item diunduh`;
  if (direction === 'push' && pushed) return `${pushed.toLocaleString('id-ID')} transaksi dikirim`;
  return 'tidak ada perubahan';
}

/** A refused row is logged as "table/id: reason". */
function reason({ error_message: message }: SyncLogEntry): string {
  const [, table, said] = /^([a-z_]+)\/[^:]+: (.*)$/s.exec(message ?? '') ?? [];
  return table ? `${withCapital(tableLabel(table))} ditolak: ${said}` : message || 'error';
}

export function DeviceDataPanel({ outletId }: { outletId: string }) {
  const counts = useQuery(deviceDataQuery(outletId));
  return (
    <Panel title="Info Data">
      <QueryView query={counts} loading={null}>
        {({ unsent, photos }) => (
          <dl className="flex flex-col gap-2">
            <LabelValueRow label="Transaksi belum sync" value={unsent} />
            <LabelValueRow label="Gambar menu tersimpan" value={photos} />
          </dl>
        )}
      </QueryView>
    </Panel>
  );
}
