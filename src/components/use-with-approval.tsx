import type { ReactNode } from 'react';
import {
  NobodyAgreed,
  PerluPersetujuan,
  type Approval,
  type WantedApproval,
  type WithApproval,
} from '@/lib/people/approval';
import { ManagerApprovalDialog } from './ManagerApprovalDialog';
import { useIsOpen } from './use-is-open';
import { usePendingQuestion } from './use-pending-question';

interface Question {
  sentence: string;
  wanted: WantedApproval;
}

/**
 * The one way to ask a superior. The pad goes into the dialog or sheet that asks, or beside the screen's parts.
 *
 *     const { withApproval, pinPad } = useWithApproval();
 *     const { save } = useSave(() => withApproval((approvedBy) => closeShift({ …, approvedBy })));
 *     return <>… {pinPad}</>;
 */
export function useWithApproval(): {
  /**
   * Runs an operation, and where that wants an approval, repeats it with the one given on the PIN pad. Ends with
   * `NobodyAgreed` when the pad is closed, which `useSave` and `useAct` pass over in silence.
   */
  withApproval: WithApproval;
  /** For a step before the operation itself. Null when the pad is closed. */
  askSuperior: (sentence: string, wanted?: WantedApproval) => Promise<Approval | null>;
  pinPad: ReactNode;
} {
  const { asked, ask, answer } = usePendingQuestion<Question, Approval>();
  const isThere = useIsOpen();
  const askSuperior = (sentence: string, wanted: WantedApproval = {}) => ask({ sentence, wanted });
  return {
    withApproval: async (operation) => {
      for (let approvedBy: Approval | null = null; ;) {
        try {
          return await operation(approvedBy);
        } catch (failure) {
          if (!(failure instanceof PerluPersetujuan)) throw failure;
          approvedBy = await askSuperior(failure.message, failure.wanted);
          // Whoever has gone on to another screen must hear why it isn't done.
          if (!approvedBy) throw isThere() ? new NobodyAgreed() : failure;
        }
      }
    },
    askSuperior,
    pinPad: asked && <PinPadFor {...asked} answer={answer} />,
  };
}

function PinPadFor({ sentence, wanted, answer }: Question & { answer: (approval: Approval | null) => void }) {
  const { title, question = sentence, right, ownerOnly, details = [] } = wanted;
  return (
    <ManagerApprovalDialog
      title={title}
      message={question}
      requirePermission={right}
      ownerOnly={ownerOnly}
      details={details.length > 0 && <Details details={details} />}
      onCancel={() => answer(null)}
      onResult={({ approverUserId }) => answer(approverUserId)}
    />
  );
}

function Details({ details }: Required<Pick<WantedApproval, 'details'>>) {
  return (
    <ul className="flex flex-col gap-1 text-label">
      {details.map((detail, index) => (
        <li key={index} className="flex justify-between gap-4">
          {typeof detail === 'string' ? (
            detail
          ) : (
            <>
              <span className="min-w-0 text-tinta-2 wrap-anywhere">{detail[0]}</span>
              <b className="max-w-2/3 shrink-0 text-right font-tebal wrap-anywhere">{detail[1]}</b>
            </>
          )}
        </li>
      ))}
    </ul>
  );
}
