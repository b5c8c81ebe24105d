import { useCallback } from 'react';
import { create } from 'zustand';
import { todayWib } from '@/lib/time';
import { useAuthStore } from './auth.store';

interface Kept {
  draft: unknown;
  /** On which it was begun. */
  day: string;
}

const useDrafts = create<{ drafts: Readonly<Record<string, Kept | undefined>> }>()(() => ({ drafts: {} }));

/**
 * What somebody is filling in and hasn't saved. It outlives the screen, so that looking something up elsewhere
 * costs nothing; only its owner finds it again. Undefined when there is none, and to forget it.
 */
export function useDraft<Draft>(
  name: string,
): [
  draft: Draft | undefined,
  change: (next: (before: Draft | undefined) => Draft | undefined) => void,
  day: string | undefined,
] {
  const userId = useAuthStore((state) => state.currentUser?.id);
  const key = `${userId}:${name}`;
  const kept = useDrafts((state) => state.drafts[key]);
  const change = useCallback(
    (next: (before: Draft | undefined) => Draft | undefined) =>
      useDrafts.setState(({ drafts }) => {
        const before = drafts[key];
        const draft = next(before?.draft as Draft | undefined);
        const after = draft === undefined ? undefined : { draft, day: before?.day ?? todayWib() };
        return { drafts: { ...drafts, [key]: after } };
      }),
    [key],
  );
  return [kept?.draft as Draft | undefined, change, kept?.day];
}

/**
 * The same for a form. `now` is what stands in it where nobody has typed, such as today's date: that isn't kept,
 * since it is another one tomorrow.
 */
export function useFormDraft<Form extends object>(name: string, now: Form) {
  const [typed, setTyped] = useDraft<Partial<Form>>(name);
  return {
    form: { ...now, ...typed },
    isBegun: typed !== undefined,
    change: (changes: Partial<Form>) => setTyped((before) => ({ ...before, ...changes })),
    forget: () => setTyped(() => undefined),
  };
}
