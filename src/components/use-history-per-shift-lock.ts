import { useQuery } from '@tanstack/react-query';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { historyPerShiftQuery } from '@/reports/audit-log.queries';
import { useAuthStore } from '@/stores/auth.store';

export interface HistoryLock {
  /** The user whose entries are the only ones to show. */
  lockedTo: string | null;
  /** Until then nothing may be shown: it might have to be hidden. */
  isReady: boolean;
}

/** Confines cashiers and waiters to their own history where the outlet wants it so. */
export function useHistoryPerShiftLock(outletId: string | null | undefined): HistoryLock {
  const userId = useAuthStore((state) => state.currentUser?.id ?? null);
  const role = useAuthStore((state) => state.currentUser?.role ?? null);
  const applies = Boolean(outletId) && !isOwnerOrManager(role);
  const { data: perShift } = useQuery({ ...historyPerShiftQuery(outletId ?? ''), enabled: applies });
  if (!applies) return { lockedTo: null, isReady: true };
  return { lockedTo: perShift ? userId : null, isReady: perShift !== undefined };
}
