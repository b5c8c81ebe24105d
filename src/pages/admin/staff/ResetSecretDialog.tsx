/*
 * Two dialogs that set a new password or a new PIN for a staff account, built on one shared shell.
 * Each dialog holds its own fields and hands the shell a task that first checks the input and then
 * calls the service. The shell runs the task, shows its error in the form, and after a success
 * swaps the form for a short message before it closes.
 */
import { CircleCheck } from 'lucide-react';
import { useEffect, useState, type ReactNode } from 'react';
import { ActorVerificationField, useActorProof } from '@/components/ActorVerificationField';
import { FormSheet } from '@/components/ui/FormSheet';
import { PinField } from '@/components/PinField';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { PasswordField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { NEW_PASSWORD_MIN_LENGTH, resetPassword, resetPin } from '@/services/accounts/staff.service';

interface ResetProps {
  staffId: string;
  actorId: string;
  onClose: () => void;
}

/**
 * Long enough to read the message, after which the dialog closes by itself.
 */
const SUCCESS_SHOWN_MS = 1500;

export function ResetPasswordDialog({ staffId, actorId, onClose }: ResetProps) {
  const [password, setPassword] = useState('');
  const [repeated, setRepeated] = useState('');
  return (
    <ResetDialog
      title="Reset Password"
      success="Password berhasil diperbarui!"
      onClose={onClose}
      task={async () => {
        // A throw ends the task before the service is reached, and its text becomes the error of
        // the form. Length is checked before the repetition, so a short password that also differs
        // gets the length message.
        if (password.length < NEW_PASSWORD_MIN_LENGTH) {
          throw new Error(`Password minimal ${NEW_PASSWORD_MIN_LENGTH} karakter.`);
        }
        if (password !== repeated) throw new Error('Konfirmasi tidak cocok.');
        await resetPassword(staffId, password, actorId);
      }}
    >
      <PasswordField
        label={`Password baru (min ${NEW_PASSWORD_MIN_LENGTH})`}
        value={password}
        onChange={setPassword}
      />
      <PasswordField label="Konfirmasi password" value={repeated} onChange={setRepeated} />
    </ResetDialog>
  );
}

export function ResetPinDialog({ staffId, actorId, onClose }: ResetProps) {
  const [pin, setPin] = useState('');
  const [repeated, setRepeated] = useState('');
  // Proof that the person at the screen is the actor, made for this actor and this account. Unlike
  // the password reset, the PIN reset sends it along to the service.
  const proof = useActorProof(actorId, staffId);
  return (
    <ResetDialog
      title="Reset PIN"
      success="PIN berhasil diperbarui!"
      onClose={onClose}
      task={async () => {
        // Checks the length only; that the characters are digits is not tested here.
        if (pin.length !== 6) throw new Error('PIN harus tepat 6 angka.');
        if (pin !== repeated) throw new Error('Konfirmasi tidak cocok.');
        // Last of the checks, so mistakes in the new PIN are reported before a missing proof.
        if (!proof.isComplete) throw new Error('Ketik PIN atau sandi Anda untuk mengesahkan.');
        await resetPin(staffId, pin, actorId, proof.given);
      }}
    >
      <ActorVerificationField proof={proof} />
      <PinField label="PIN baru (tepat 6 angka)" value={pin} onChange={setPin} />
      <PinField label="Konfirmasi PIN" value={repeated} onChange={setRepeated} />
    </ResetDialog>
  );
}

/**
 * The frame both resets share. It knows nothing of the secret itself: the fields come in as
 * children and the work as a task that throws when it fails.
 */
function ResetDialog({
  title,
  success,
  task,
  onClose,
  children,
}: {
  title: string;
  success: string;
  task: () => Promise<void>;
  onClose: () => void;
  children: ReactNode;
}) {
  const { save, busy, done, error } = useSave(task, { fallback: 'Gagal' });
  // Starts the closing timer once the task has succeeded. The cleanup stops it if the dialog is
  // removed earlier or onClose changes, so an outdated onClose is not called later.
  useEffect(() => {
    if (!done) return;
    const timer = setTimeout(onClose, SUCCESS_SHOWN_MS);
    return () => clearTimeout(timer);
  }, [done, onClose]);

  // The form is replaced as a whole, so the same reset cannot be sent twice while the message
  // shows.
  if (done) {
    return (
      <ModalDialog title={title}>
        <p role="status" className="flex items-center gap-3 py-4 font-tegas text-baik">
          <CircleCheck className="size-8 shrink-0" aria-hidden />
          {success}
        </p>
      </ModalDialog>
    );
  }
  return (
    <FormSheet size="small" title={title} saving={{ save, busy, error }} onClose={onClose}>
      {children}
    </FormSheet>
  );
}
