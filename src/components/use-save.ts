import { useMutation } from '@tanstack/react-query';
import { messageOf } from '@/lib/message-of';

/** Runs one save at a time. What refuses it, the form's own checks included, throws the sentence to show. */
export function useSave<Input = void, Result = unknown>(
  task: (input: Input) => Promise<Result>,
  { fallback = 'Gagal menyimpan.', onDone }: { fallback?: string; onDone?: (result: Result) => unknown } = {},
) {
  const { mutate, reset, isPending, isSuccess, data, error } = useMutation({
    mutationFn: task,
    onSuccess: (result) => onDone?.(result),
  });
  return {
    save: (input: Input) => {
      if (!isPending) mutate(input);
    },
    busy: isPending,
    done: isSuccess,
    result: data,
    error: error && (messageOf(error) || fallback),
    forget: reset,
  };
}
