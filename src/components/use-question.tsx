import { useCallback, useState, type ReactNode } from 'react';
import { ConfirmDialog } from './ui/ConfirmDialog';

export type Question = Omit<Parameters<typeof ConfirmDialog>[0], 'onConfirm' | 'onCancel'>;

/** Asks in the middle of an action: `if (!(await ask({ title, message }))) return;` */
export function useQuestion(): { ask: (question: Question) => Promise<boolean>; question: ReactNode } {
  const [asked, setAsked] = useState<(Question & { answer: (yes: boolean) => void }) | null>(null);
  const ask = useCallback(
    (question: Question) =>
      new Promise<boolean>((resolve) => {
        const answer = (yes: boolean) => {
          setAsked(null);
          resolve(yes);
        };
        setAsked({ ...question, answer });
      }),
    [],
  );
  if (!asked) return { ask, question: null };
  const { answer, ...question } = asked;
  return {
    ask,
    question: (
      <ConfirmDialog
        key={question.title}
        {...question}
        onConfirm={() => answer(true)}
        onCancel={() => answer(false)}
      />
    ),
  };
}
