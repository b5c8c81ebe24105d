import { sumDenominations } from '@/services/cash/denominations';
import type { Denominations } from '@/services/cash/drawer-count';
import { useDraft } from './drafts.store';

export interface DrawerDraft {
  mode: 'manual' | 'denom';
  /** Digits, as typed. */
  amount: string;
  pieces: Denominations;
}

const EMPTY: DrawerDraft = { mode: 'manual', amount: '', pieces: {} };

/** A drawer half counted stays counted when the cashier has to serve somebody in between. */
export function useDrawerDraft(shiftId: string): [DrawerDraft, (changes: Partial<DrawerDraft>) => void] {
  const [draft = EMPTY, setDraft] = useDraft<DrawerDraft>(`laci ${shiftId}`);
  return [draft, (changes) => setDraft((before = EMPTY) => ({ ...before, ...changes }))];
}

/** What lies in the drawer so far, null before anything is typed. Where pieces are counted, nothing else counts. */
export function countedIn({ mode, amount, pieces }: DrawerDraft): number | null {
  if (mode === 'denom') return Object.keys(pieces).length > 0 ? sumDenominations(pieces) : null;
  return amount === '' ? null : Number(amount);
}
