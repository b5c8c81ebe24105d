import { useMutation, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { lastDays } from '@/components/ui/DayRangeFields';
import { showToast } from '@/components/ui/Toast';
import { useDrawerOpenSince } from '@/components/use-blind-count';
import { useHistoryPerShiftLock } from '@/components/use-history-per-shift-lock';
import { messageOf } from '@/lib/message-of';
import { saveCsvToDownload } from '@/reports/save-csv';
import { auditPageQuery } from '@/reports/audit-log.queries';
import { countAuditPages, exportAuditLog } from '@/reports/audit-log';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';

const DAYS_BACK = 7;
const NOTICE_MS = 3000;

export interface AuditChoices {
  from: string;
  to: string;
  category: string;
  userId: string;
}

/** The entries that match the filters, as far as this user may see them. */
export function useAuditLog() {
  const viewerId = useAuthStore((state) => state.currentUser?.id ?? '');
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const [choices, setChoices] = useState<AuditChoices>(() => ({
    ...lastDays(DAYS_BACK),
    category: '',
    userId: '',
  }));
  const [page, setPage] = useState(0);
  const lock = useHistoryPerShiftLock(outletId);
  const cutoff = useDrawerOpenSince(outletId, new Date(`${choices.to}T23:59:59.999`).toISOString());

  const ready = lock.isReady && cutoff.isReady;
  const request = {
    viewerId,
    outletId,
    fromIso: new Date(`${choices.from}T00:00:00`).toISOString(),
    toIso: cutoff.to,
    category: choices.category || undefined,
    userId: lock.lockedTo || choices.userId || undefined,
  };
  const entries = useQuery({ ...auditPageQuery({ ...request, page }), enabled: ready });
  const total = ready ? (entries.data?.total ?? 0) : 0;
  const pages = countAuditPages(total);

  const csv = useMutation({
    mutationFn: async () => {
      const text = await exportAuditLog(request);
      await saveCsvToDownload(text, `audit-log-${choices.from}-${choices.to}.csv`, viewerId);
    },
    onError: (error) => showToast(`Gagal ekspor: ${messageOf(error)}`, { failed: true, ms: NOTICE_MS }),
  });

  return {
    choices,
    change: (changes: Partial<AuditChoices>) => {
      setChoices({ ...choices, ...changes });
      setPage(0);
    },
    lockedTo: lock.lockedTo,
    hiddenSince: cutoff.isCut ? cutoff.since : null,
    read: {
      /** Nothing until it is known what must stay hidden. */
      data: ready ? entries.data?.rows : undefined,
      isError: entries.isError,
      refetch: entries.refetch,
    },
    total,
    page: entries.data ? Math.min(page, pages - 1) : page,
    pages,
    setPage,
    exporting: csv.isPending,
    exportCsv: () => {
      if (ready && !csv.isPending) csv.mutate();
    },
  };
}
