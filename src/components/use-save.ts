import { useEffect } from 'react';
import { untilReread } from '@/lib/rereading';
import { refusedEntry } from './ui/refused-entry';
import { useTask } from './use-task';

/** The task of a form: it stores nothing that a field refuses, and ends once the screens show what was stored. */
export function useSave<Input = void, Result = unknown>(
  task: (input: Input) => Promise<Result>,
  { fallback = 'Gagal menyimpan.', onDone }: { fallback?: string; onDone?: (result: Result) => unknown } = {},
) {
  const { run, busy, done, result, error, forget } = useTask(
    ({ input, refused }: { input: Input; refused: string | null }) =>
      refused ? Promise.reject(new Error(refused)) : task(input),
    {
      fallback,
      onDone: async (stored) => {
        await untilReread();
        await onDone?.(stored);
      },
    },
  );
  useEffect(() => {
    if (!error) return;
    // What was refused may be right by now.
    document.addEventListener('input', forget, { once: true });
    return () => document.removeEventListener('input', forget);
  }, [error, forget]);
  return {
    save: (input: Input) => run({ input, refused: refusedEntry() }),
    busy,
    done,
    result,
    error,
    forget,
  };
}
