import { isOwnerOrManager, type Role } from '@/lib/people/hak-akses';

export interface ShiftGateCase {
  role: Role | null;
  isShiftRequired: boolean;
  /** A user is signed in and an outlet is current. */
  isReady: boolean;
  isLoading: boolean;
  adaShift: boolean;
}

export type ShiftGateDecision = 'lanjut' | 'memuat' | 'panel-atasan' | '/shift/open';

/** Where who wants to sell goes first. */
export function shiftGateDecision(of: ShiftGateCase): ShiftGateDecision {
  if (of.role === 'waiter' || !of.isShiftRequired || !of.isReady) return 'lanjut';
  if (of.isLoading) return 'memuat';
  if (of.adaShift) return 'lanjut';
  return isOwnerOrManager(of.role) ? 'panel-atasan' : '/shift/open';
}
