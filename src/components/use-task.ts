import { useMutation } from '@tanstack/react-query';
import { useCallback, useRef } from 'react';
import { messageOf } from '@/lib/message-of';
import { NobodyAgreed } from '@/lib/people/approval';

/** Runs what a button does, one at a time. What refuses it throws the sentence to show. */
export function useTask<Input = void, Result = unknown>(
  task: (input: Input) => Promise<Result>,
  {
    fallback = '',
    onDone,
    onFailed,
  }: {
    fallback?: string;
    onDone?: (result: Result, input: Input) => unknown;
    /** For what is told elsewhere than beside the button. */
    onFailed?: (text: string, input: Input) => void;
  } = {},
) {
  // The state changes only with the next render; a second tap may come before it.
  const isRunning = useRef(false);
  const textOf = (error: unknown) => messageOf(error) || fallback;
  const { mutate, reset, isPending, isSuccess, data, error, variables } = useMutation({
    mutationFn: (input: Input) => task(input),
    onSuccess: (result, input) => onDone?.(result, input),
    onError: (failure, input) => {
      if (!(failure instanceof NobodyAgreed)) onFailed?.(textOf(failure), input);
    },
    onSettled: () => {
      isRunning.current = false;
    },
  });
  const run = useCallback(
    (input: Input) => {
      if (isRunning.current) return;
      isRunning.current = true;
      mutate(input);
    },
    [mutate],
  );
  return {
    /** The same function at every drawing. */
    run,
    busy: isPending,
    /** What it was given, while it runs. */
    running: isPending ? (variables as Input) : null,
    done: isSuccess,
    result: data,
    error: error && !(error instanceof NobodyAgreed) ? textOf(error) : null,
    forget: reset,
  };
}
