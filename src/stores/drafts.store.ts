import { useCallback } from 'react';
import { create } from 'zustand';
import { useAuthStore } from './auth.store';

const useDrafts = create<{ drafts: Readonly<Record<string, unknown>> }>()(() => ({ drafts: {} }));

/**
 * What somebody is filling in and hasn't saved. It outlives the screen, so that looking something up elsewhere
 * costs nothing; only its owner finds it again. Undefined when there is none, and to forget it.
 */
export function useDraft<Draft>(
  name: string,
): [Draft | undefined, (change: (before: Draft | undefined) => Draft | undefined) => void] {
  const userId = useAuthStore((state) => state.currentUser?.id);
  const key = `${userId}:${name}`;
  const draft = useDrafts((state) => state.drafts[key]) as Draft | undefined;
  const change = useCallback(
    (next: (before: Draft | undefined) => Draft | undefined) =>
      useDrafts.setState(({ drafts }) => ({
        drafts: { ...drafts, [key]: next(drafts[key] as Draft | undefined) },
      })),
    [key],
  );
  return [draft, change];
}
