import { useMutation } from '@tanstack/react-query';
import { useCallback, useEffect, useRef } from 'react';
import { messageOf } from '@/lib/message-of';
import { NobodyAgreed } from '@/lib/people/approval';
import { asTask, type RunningTask } from '@/lib/server-wait';
import { tellLongWaits } from './long-waits';

/**
 * Runs what a button does, one at a time. What refuses it throws the sentence to show. Whoever leaves while it waits for
 * the server has given it up.
 */
export function useTask<Input = void, Result = unknown>(
  task: (input: Input) => Promise<Result>,
  {
    fallback = '',
    onDone,
    onFailed,
    givesWay = false,
  }: {
    fallback?: string;
    onDone?: (result: Result, input: Input) => unknown;
    /** For what is told elsewhere than beside the button. */
    onFailed?: (text: string, input: Input) => void;
    /** While it waits for the server, the next one takes its place. */
    givesWay?: boolean;
  } = {},
) {
  // The state changes only with the next render; a second tap may come before it.
  const running = useRef(0);
  const begun = useRef<RunningTask>(null);
  const textOf = (error: unknown) => messageOf(error) || fallback;
  const { mutate, reset, isPending, isSuccess, data, error, variables } = useMutation({
    mutationFn: (input: Input) =>
      asTask((started) => {
        begun.current = started;
        const work = task(input);
        tellLongWaits(started, work);
        return work;
      }),
    onSuccess: (result, input) => onDone?.(result, input),
    onError: (failure, input) => {
      if (!(failure instanceof NobodyAgreed)) onFailed?.(textOf(failure), input);
    },
    onSettled: () => {
      running.current -= 1;
    },
  });
  const run = useCallback(
    (input: Input) => {
      if (running.current > 0) {
        if (!givesWay || !begun.current?.isWaiting()) return;
        begun.current.giveUp();
      }
      running.current += 1;
      mutate(input);
    },
    [mutate, givesWay],
  );
  const giveUp = useCallback(() => begun.current?.giveUp(), []);
  useEffect(() => giveUp, [giveUp]);
  return {
    /** The same function at every drawing. */
    run,
    busy: isPending,
    /** Ends its waiting for the server. */
    giveUp,
    /** What it was given, while it runs. */
    running: isPending ? (variables as Input) : null,
    done: isSuccess,
    result: data,
    error: error && !(error instanceof NobodyAgreed) ? textOf(error) : null,
    forget: reset,
  };
}
