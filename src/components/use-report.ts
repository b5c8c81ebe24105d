import { useQuery, useQueryClient, type UseQueryResult } from '@tanstack/react-query';
import { useMemo, useSyncExternalStore } from 'react';
import {
  fetchReport,
  reportTokenVersion,
  type ReportAnswer,
  type ReportRequest,
} from '@/reports/report-source';
import { dengarTokenLaporan } from '@/services/device/token-laporan.service';
import { useAuthStore } from '@/stores/auth.store';
import { useSave } from './use-save';

export interface ReportOptions<Report> extends Omit<ReportRequest<Report>, 'userId' | 'peran'> {
  /** Tells apart who reads the same path in different ways. */
  bentuk: string;
  enabled?: boolean;
  refetchInterval?: number;
}

const REPORTS = 'laporan';
/** What other devices have sold meanwhile is worth asking for again after this time. */
const CENTRAL_FRESH_MS = 30_000;
/** An open report is read anew after every sale. A long one rests in between, for so many times as long as it took. */
const REST = 20;
const LONGEST_REST_MS = 60_000;
/** When somebody last wanted newer figures than those on the screen. */
let wantedAt = 0;

/** A report from the central server or from this tablet, as whoever is signed in may see it. */
export function useReport<Report>(options: ReportOptions<Report>): UseQueryResult<ReportAnswer<Report>> {
  const { bentuk, enabled = true, refetchInterval, ...request } = options;
  const { jalur, outletId, dari, sampai, saringan = {} } = request;
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const peran = useAuthStore((state) => state.currentUser?.role ?? '');
  const tokenVersion = useSyncExternalStore(dengarTokenLaporan, reportTokenVersion);
  const cache = useQueryClient();
  const period = [outletId, dari, sampai, JSON.stringify(saringan)];
  const queryKey = [REPORTS, jalur, bentuk, userId, peran, ...period, tokenVersion];
  const question = JSON.stringify(queryKey);
  // Whoever asks something else doesn't rest from what was asked before.
  const last = useMemo(() => ({ question, ended: 0, took: 0 }), [question]);
  return useQuery({
    queryKey,
    queryFn: async ({ signal }) => {
      const { ended, took } = last;
      const rest = ended + Math.min(LONGEST_REST_MS, REST * took) - performance.now();
      if (cache.getQueryData(queryKey) && rest > 0 && wantedAt < ended) await pause(rest, signal);
      const began = performance.now();
      const answer = await fetchReport({ ...request, userId, peran }, (later) =>
        cache.setQueryData(queryKey, later),
      );
      Object.assign(last, { ended: performance.now(), took: performance.now() - began });
      return answer;
    },
    enabled: enabled && outletId !== '',
    refetchInterval,
    staleTime: CENTRAL_FRESH_MS,
  });
}

/** For them, the reports on the screen are asked for without a rest. */
export function useReloadReports() {
  const cache = useQueryClient();
  return useSave(() => {
    wantedAt = performance.now();
    return cache.refetchQueries({ queryKey: [REPORTS], type: 'active' });
  });
}

/** Ends early, as a failure, when nobody waits for what comes after it. */
function pause(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(resolve, ms);
    signal.addEventListener('abort', () => {
      clearTimeout(timer);
      reject(signal.reason as Error);
    });
  });
}
