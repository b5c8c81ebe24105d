import { useEffect, useRef, useState } from 'react';
import { useIsOpen } from './use-is-open';

/**
 * A question that something under way waits for. Null is no answer: whoever was asked went back or has left the screen, or
 * the next question has come, which ends the one before it.
 */
export function usePendingQuestion<Asked extends object, Answer>() {
  const [asked, setAsked] = useState<Asked | null>(null);
  const waiting = useRef<(answer: Answer | null) => void>(null);
  const isThere = useIsOpen();
  useEffect(() => () => waiting.current?.(null), []);
  const answer = (given: Answer | null) => {
    setAsked(null);
    waiting.current?.(given);
    waiting.current = null;
  };
  const ask = async (question: Asked) => {
    answer(null);
    if (!isThere()) return null;
    setAsked(question);
    return new Promise<Answer | null>((resolve) => {
      waiting.current = resolve;
    });
  };
  return { asked, ask, answer, isOpen: () => waiting.current !== null };
}
