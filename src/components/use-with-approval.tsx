import { useState, type ReactNode } from 'react';
import { NobodyAgreed, PerluPersetujuan, type Approval } from '@/lib/people/approval';
import { ManagerApprovalDialog } from './ManagerApprovalDialog';
import { LabelValueRow } from './ui/LabelValueRow';

interface Question {
  refusal: PerluPersetujuan;
  answer: (approval: Approval | null) => void;
}

/**
 * The one way to ask a superior. Runs an operation, and where that wants an approval, repeats it with the one
 * that was given on the PIN pad. Ends with `NobodyAgreed` when the pad is closed, which `useSave` and `useAct`
 * pass over in silence.
 *
 *     const { withApproval, pinPad } = useWithApproval();
 *     const { save } = useSave(() => withApproval((approvedBy) => closeShift({ …, approvedBy })));
 *     return <>… {pinPad}</>;
 */
export function useWithApproval(): {
  withApproval: <Result>(operation: (approvedBy: Approval | null) => Promise<Result>) => Promise<Result>;
  pinPad: ReactNode;
} {
  const [question, setQuestion] = useState<Question | null>(null);
  const ask = (refusal: PerluPersetujuan) =>
    new Promise<Approval | null>((resolve) => {
      const answer = (approval: Approval | null) => {
        setQuestion(null);
        resolve(approval);
      };
      setQuestion({ refusal, answer });
    });
  return {
    withApproval: async (operation) => {
      for (let approvedBy: Approval | null = null; ;) {
        try {
          return await operation(approvedBy);
        } catch (failure) {
          if (!(failure instanceof PerluPersetujuan)) throw failure;
          approvedBy = await ask(failure);
          if (!approvedBy) throw new NobodyAgreed();
        }
      }
    },
    pinPad: question && <PinPadFor {...question} />,
  };
}

function PinPadFor({ refusal: { message, wanted }, answer }: Question) {
  const { title, question, right, ownerOnly, details = [] } = wanted;
  return (
    <ManagerApprovalDialog
      title={title}
      message={question ?? message}
      requirePermission={right}
      ownerOnly={ownerOnly}
      details={
        details.length > 0 && (
          <dl className="flex flex-col gap-1">
            {details.map(([label, value]) => (
              <LabelValueRow key={label} label={label} value={value} />
            ))}
          </dl>
        )
      }
      onCancel={() => answer(null)}
      onResult={({ approverUserId }) => answer(approverUserId)}
    />
  );
}
