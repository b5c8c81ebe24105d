import { useState } from 'react';

/**
 * An answer to begin a form with: not before it is up to date, and then kept while it is read again, so that
 * nothing empties under the finger.
 */
export function useSettled<Answer>({
  data,
  isFetching,
}: {
  data: Answer | undefined;
  isFetching: boolean;
}): Answer | undefined {
  const isFresh = !isFetching && data !== undefined;
  const [isSettled, setSettled] = useState(isFresh);
  if (isFresh && !isSettled) setSettled(true);
  return isSettled ? data : undefined;
}
