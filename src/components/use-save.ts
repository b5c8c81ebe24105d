import { useMutation } from '@tanstack/react-query';
import { useRef } from 'react';
import { messageOf } from '@/lib/message-of';
import { NobodyAgreed } from '@/lib/people/approval';
import { untilReread } from '@/lib/rereading';
import { refusedEntry } from './ui/refused-entry';

/** Runs one save at a time. What refuses it, the form's own checks included, throws the sentence to show. */
export function useSave<Input = void, Result = unknown>(
  task: (input: Input) => Promise<Result>,
  { fallback = 'Gagal menyimpan.', onDone }: { fallback?: string; onDone?: (result: Result) => unknown } = {},
) {
  // The state changes only with the next render; a second tap may come before it.
  const isRunning = useRef(false);
  const { mutate, reset, isPending, isSuccess, data, error } = useMutation({
    mutationFn: ({ input, refused }: { input: Input; refused: string | null }) =>
      refused ? Promise.reject(new Error(refused)) : task(input),
    onSuccess: async (result) => {
      await untilReread();
      await onDone?.(result);
    },
    onSettled: () => {
      isRunning.current = false;
    },
  });
  return {
    save: (input: Input) => {
      if (isRunning.current) return;
      isRunning.current = true;
      mutate({ input, refused: refusedEntry() });
    },
    busy: isPending,
    done: isSuccess,
    result: data,
    error: error && !(error instanceof NobodyAgreed) ? messageOf(error) || fallback : null,
    forget: reset,
  };
}
