import { useCallback } from 'react';
import { create } from 'zustand';
import { parseObject } from '@/lib/parse-object';
import { todayWib, wibDate } from '@/lib/time';
import { onShownOrHidden } from '@/platform/lifecycle';
import { useAuthStore } from './auth.store';

interface Kept {
  draft: unknown;
  /** On which it was begun. */
  day: string;
  /** It outlives the app, too. */
  isLasting: boolean;
}

type Drafts = Readonly<Record<string, Kept | undefined>>;

const STORAGE_KEY = 'sorvena-isian';
const DAY_MS = 86_400_000;

const useDrafts = create<{ drafts: Drafts }>()(() => ({ drafts: storedDrafts() }));

/**
 * What somebody is filling in and hasn't saved. It outlives the screen, so that looking something up elsewhere
 * costs nothing; only its owner finds it again. Undefined when there is none, and to forget it. Texts alone can be
 * lasting: no photos. A lasting form whose fields change their meaning needs another name.
 */
export function useDraft<Draft>(
  name: string,
  { isLasting = false } = {},
): [
  draft: Draft | undefined,
  change: (next: (before: Draft | undefined) => Draft | undefined) => void,
  day: string | undefined,
] {
  const userId = useAuthStore((state) => state.currentUser?.id);
  const key = `${userId}:${name}`;
  const kept = useDrafts((state) => state.drafts[key]);
  const change = useCallback(
    (fill: (before: Draft | undefined) => Draft | undefined) =>
      useDrafts.setState(({ drafts }) => {
        const before = drafts[key];
        const draft = fill(before?.draft as Draft | undefined);
        const after = draft === undefined ? undefined : { draft, day: before?.day ?? todayWib(), isLasting };
        const next = { ...drafts, [key]: after };
        if (isLasting) storeDrafts(next);
        return { drafts: next };
      }),
    [key, isLasting],
  );
  return [kept?.draft as Draft | undefined, change, kept?.day];
}

/**
 * The same for a form. `now` is what stands in it where nobody has typed, such as today's date: that isn't kept,
 * since it is another one tomorrow.
 */
export function useFormDraft<Form extends object>(name: string, now: Form) {
  const [typed, setTyped] = useDraft<Partial<Form>>(name, { isLasting: true });
  return {
    form: { ...now, ...typed },
    isBegun: typed !== undefined,
    change: (changes: Partial<Form>) => setTyped((before) => ({ ...before, ...changes })),
    forget: () => setTyped(() => undefined),
  };
}

/** The system may throw the page away behind another app: until it is back they all last, but for photos. */
export function keepDrafts(): () => void {
  const keep = () => storeDrafts(useDrafts.getState().drafts);
  // What has come back with this start is in hand again.
  keep();
  return onShownOrHidden(keep);
}

/** Of people who have nothing here any more. */
export function forgetDrafts(): void {
  useDrafts.setState({ drafts: {} });
  storeDrafts({});
}

function storedDrafts(): Drafts {
  try {
    const stored = (parseObject(localStorage.getItem(STORAGE_KEY)) ?? {}) as Drafts;
    const yesterday = wibDate(new Date(Date.now() - DAY_MS));
    return Object.fromEntries(
      Object.entries(stored).filter(([, kept]) => kept && (kept.isLasting || kept.day >= yesterday)),
    );
  } catch {
    return {};
  }
}

function storeDrafts(drafts: Drafts): void {
  const lasting = Object.entries(drafts).filter(([, kept]) => kept?.isLasting || document.hidden);
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(Object.fromEntries(lasting), withoutPhotos));
  } catch {
    // Without room they last as long as the app is open.
  }
}

function withoutPhotos(name: string, value: unknown): unknown {
  if (name === 'photos') return undefined;
  return value instanceof Blob ? null : value;
}
