import { useIsFetching, useQuery, useQueryClient, type UseQueryResult } from '@tanstack/react-query';
import { useRef, useSyncExternalStore } from 'react';
import {
  fetchReport,
  reportTokenVersion,
  type ReportAnswer,
  type ReportRequest,
} from '@/reports/report-source';
import { dengarTokenLaporan } from '@/services/device/token-laporan.service';
import { useAuthStore } from '@/stores/auth.store';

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

/** A report from the central server or from this tablet, as whoever is signed in may see it. */
export function useReport<Report>(options: ReportOptions<Report>): UseQueryResult<ReportAnswer<Report>> {
  const { bentuk, enabled = true, refetchInterval, ...request } = options;
  const { jalur, outletId, dari, sampai, saringan = {} } = request;
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const peran = useAuthStore((state) => state.currentUser?.role ?? '');
  const tokenVersion = useSyncExternalStore(dengarTokenLaporan, reportTokenVersion);
  const cache = useQueryClient();
  const last = useRef({ ended: 0, took: 0 });
  const period = [outletId, dari, sampai, JSON.stringify(saringan)];
  const queryKey = [REPORTS, jalur, bentuk, userId, peran, ...period, tokenVersion];
  return useQuery({
    queryKey,
    queryFn: async ({ signal }) => {
      const { ended, took } = last.current;
      const rest = ended + Math.min(LONGEST_REST_MS, REST * took) - performance.now();
      if (cache.getQueryData(queryKey) && rest > 0) await pause(rest, signal);
      const began = performance.now();
      const answer = await fetchReport({ ...request, userId, peran });
      // An old answer needn't last: whoever wants a new one gets it at once.
      const time = answer.belumTerbaru ? 0 : performance.now() - began;
      last.current = { ended: performance.now(), took: time };
      return answer;
    },
    enabled: enabled && outletId !== '',
    refetchInterval,
    staleTime: CENTRAL_FRESH_MS,
  });
}

/** For whoever wants newer figures than those on the screen. */
export function useReloadReports(): { reload: () => void; isLoading: boolean } {
  const cache = useQueryClient();
  const isLoading = useIsFetching({ queryKey: [REPORTS] }) > 0;
  return { reload: () => void cache.refetchQueries({ queryKey: [REPORTS], type: 'active' }), isLoading };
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
