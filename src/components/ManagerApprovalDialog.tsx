import { useRef, useState, type ReactNode } from 'react';
import type { Approval } from '@/lib/people/approval';
import type { PermissionFlag } from '@/lib/people/hak-akses';
import { messageOf } from '@/lib/message-of';
import { approveWithPin } from '@/services/accounts/rights/approval';
import { Button } from './ui/Button';
import { ModalDialog } from './ui/ModalDialog';
import { PinPad } from './ui/PinPad';
import { ResultLine } from './ui/ResultLine';

export interface ApprovalResult {
  approved: true;
  approverUserId: Approval;
}

const MIN_DIGITS = 4;

/** Hands the tablet to an owner or manager, whose PIN allows what the user may not do alone. */
export function ManagerApprovalDialog({
  title = 'Persetujuan Manager',
  message = 'Aksi ini memerlukan PIN manager atau owner.',
  requirePermission,
  ownerOnly = false,
  details,
  onCancel,
  onResult,
}: {
  title?: string;
  message?: string;
  requirePermission?: PermissionFlag | readonly PermissionFlag[];
  ownerOnly?: boolean;
  /** What is being approved. */
  details?: ReactNode;
  onCancel: () => void;
  onResult: (result: ApprovalResult) => void;
}) {
  const [pin, setPin] = useState('');
  const [error, setError] = useState('');
  const [isBusy, setBusy] = useState(false);
  const [choice, setChoice] = useState<{ pin: string; people: { id: string; name: string }[] } | null>(null);
  const isChecking = useRef(false);

  const submit = async (typed = pin, pilihId?: string) => {
    if (isChecking.current) return;
    if (typed.length < MIN_DIGITS) return setError('PIN minimal 4 digit.');
    isChecking.current = true;
    setBusy(true);
    setError('');
    try {
      const answer = await approveWithPin(typed, {
        hak: requirePermission,
        hanyaPemilik: ownerOnly,
        pilihId,
      });
      if (answer.ok) return onResult({ approved: true, approverUserId: answer.approverUserId });
      setPin('');
      const people = answer.pilihan ?? [];
      setChoice(people.length > 1 ? { pin: typed, people } : null);
      setError(people.length > 1 ? '' : answer.galat);
    } catch (failure) {
      setError(messageOf(failure));
    } finally {
      isChecking.current = false;
      setBusy(false);
    }
  };

  return (
    <ModalDialog
      title={title}
      message={message}
      role="dialog"
      aboveSheets
      beside={
        !choice && (
          <PinPad
            value={pin}
            disabled={isBusy}
            error={error}
            onChange={(next) => {
              setError('');
              setPin(next);
            }}
            onSubmit={(full) => void submit(full)}
          />
        )
      }
      closeLabel="Tutup"
      busy={isBusy}
      onClose={onCancel}
      footer={
        <Button
          kind="aksi"
          busy={isBusy && 'Memeriksa...'}
          disabled={pin.length < MIN_DIGITS || choice !== null}
          onClick={() => void submit()}
        >
          Setujui
        </Button>
      }
    >
      {details && (
        // However much it is, no key of the PIN pad makes way for it.
        <div className="max-h-[max(5.75rem,100dvh-40rem)] shrink-0 overflow-y-auto rounded-tombol bg-baki px-4 py-3 tegak:pendek:max-h-none">
          {details}
        </div>
      )}
      {choice && (
        <div className="flex flex-col gap-2">
          <p>PIN ini dipakai lebih dari satu atasan. Pilih nama Anda.</p>
          {choice.people.map(({ id, name }) => (
            <Button key={id} disabled={isBusy} onClick={() => void submit(choice.pin, id)}>
              {name}
            </Button>
          ))}
          <p className="text-label text-tinta-2">Sebaiknya ganti PIN supaya tidak sama dengan atasan lain.</p>
          <ResultLine error={error} />
        </div>
      )}
    </ModalDialog>
  );
}
