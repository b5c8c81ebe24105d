/*
 * Shows the dialog that belongs to the current step of a restore and sends the answer back to
 * `useRestore`. The first question starts a run with the file and the owner's PIN; later ones
 * repeat the attempt with one more answer added, either the backup's password or the consent to
 * back up first. `cancel` leaves from each question, while the waiting dialog offers no way out.
 * The dialogs keep typed values to themselves until they are submitted.
 */
import { useState } from 'react';
import { TypedWord } from '@/components/TypedWord';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { FormSheet } from '@/components/ui/FormSheet';
import { leadToField } from '@/components/ui/lead-to-field';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { afterNextFrame } from '@/components/ui/next-frame';
import { ProgressBar } from '@/components/ui/ProgressBar';
import { PasswordField } from '@/components/ui/TextField';
import type { useRestore } from './use-restore';

/**
 * Serves both as the word shown and as the word compared, so the two can't drift apart.
 */
const SURE_WORD = 'HAPUS';

/** Everything between "Restore" and the restored tablet. */
export function RestoreDialogs({ restore }: { restore: ReturnType<typeof useRestore> }) {
  const { step, cancel, run } = restore;
  // No step, or one that asks nothing, renders nothing. In the retry cases `step.attempt` is
  // spread first, so what it already holds is kept and the new answer wins.
  switch (step?.ask) {
    case undefined:
      return null;
    case 'sure':
      return (
        <SureDialog
          fileName={step.file.fileName}
          refusal={step.error}
          onCancel={cancel}
          onSure={(pinPemilik) => void run({ file: step.file, pinPemilik })}
        />
      );
    case 'own password':
      return (
        <ConfirmDialog
          title="Tablet ini belum punya sandi cadangan"
          message={step.text}
          confirmLabel="Setel Sandi"
          onCancel={cancel}
          onConfirm={() => {
            // The dialog has to go first; the field is sought a frame later, when the page behind
            // it can take the focus. The name passed there is the one the password panel carries
            // in its `data-kolom`.
            cancel();
            afterNextFrame(() => leadToField('sandi-cadangan'));
          }}
        />
      );
    case 'password':
      return (
        <PasswordDialog
          fileName={step.attempt.file.fileName}
          refusal={step.error}
          onCancel={cancel}
          onPassword={(sandi) => void run({ ...step.attempt, sandi })}
        />
      );
    case 'unsent':
      return (
        <ConfirmDialog
          title="Cadangkan dulu?"
          message={`${step.text} Cadangkan data sekarang lalu pulihkan?`}
          confirmLabel="Cadangkan lalu pulihkan"
          onCancel={cancel}
          onConfirm={() => void run({ ...step.attempt, cadangkanDulu: true })}
        />
      );
    // Has no close handler on purpose of the step: the data is being replaced, and the text asks
    // to keep the app open.
    case 'wait':
      return (
        <ModalDialog
          title="Sedang restore data..."
          message="Jangan tutup aplikasi. Proses ini membutuhkan beberapa saat."
        >
          <ProgressBar share={step.share} label="Restore data" />
        </ModalDialog>
      );
  }
}

/**
 * Three stages before anything is deleted: the warning, the typed word and the owner's PIN. Going
 * forward is a matter of local state, and `onSure` isn't called before the third stage has a PIN.
 */
function SureDialog({
  fileName,
  refusal,
  onCancel,
  onSure,
}: {
  fileName: string;
  /** Of the PIN that was typed last. */
  refusal: string;
  onCancel: () => void;
  onSure: (pin: string) => void;
}) {
  // Read once, when the dialog mounts. Without a refusal it begins at stage 1; with a refused PIN
  // it begins at stage 3, so the owner needn't read the warning and type the word again.
  const [stage, setStage] = useState(refusal ? 3 : 1);
  const [word, setWord] = useState('');
  const [pin, setPin] = useState('');
  // Starts as the refusal from the last run and later also holds the local message about an empty
  // PIN.
  const [error, setError] = useState(refusal);
  if (stage === 1) {
    return (
      <ModalDialog
        title="Restore Data"
        onClose={onCancel}
        footer={
          <Button kind="hapus" onClick={() => setStage(2)}>
            Lanjutkan
          </Button>
        }
      >
        <p className="wrap-anywhere">File: {fileName}</p>
        <p>
          Semua data saat ini akan <strong>dihapus permanen</strong> dan diganti data dari backup. Proses ini
          tidak dapat dibatalkan.
        </p>
      </ModalDialog>
    );
  }
  // The comparison is exact, so a word with a trailing space or a missing letter keeps the button
  // disabled.
  if (stage === 2) {
    return (
      <ModalDialog
        title="Konfirmasi Akhir"
        onClose={onCancel}
        footer={
          <Button kind="hapus" disabled={word !== SURE_WORD} onClick={() => setStage(3)}>
            Lanjutkan
          </Button>
        }
      >
        <TypedWord word={SURE_WORD} value={word} onChange={setWord} />
      </ModalDialog>
    );
  }
  // An empty PIN is answered here with a message. Whether a typed one is right comes out in the
  // run, which is why a refusal arrives from outside.
  return (
    <FormSheet
      size="small"
      title="Verifikasi PIN Owner"
      saveLabel="Restore Sekarang"
      onClose={onCancel}
      saving={{ save: () => (pin ? onSure(pin) : setError('Masukkan PIN owner.')), busy: false, error }}
    >
      <p className="text-tinta-2">Masukkan PIN owner untuk otorisasi restore.</p>
      <PasswordField
        label="PIN owner"
        inputMode="numeric"
        maxLength={8}
        autoFocus
        value={pin}
        onChange={(typed) => {
          setPin(typed);
          // Whatever the error said was about the previous entry.
          setError('');
        }}
      />
    </FormSheet>
  );
}

function PasswordDialog({
  fileName,
  refusal,
  onCancel,
  onPassword,
}: {
  fileName: string;
  refusal: string;
  onCancel: () => void;
  onPassword: (password: string) => void;
}) {
  // Starts empty after each mount, so a refused password isn't offered again. Submitting an empty
  // field does nothing and leaves the dialog as it is.
  const [password, setPassword] = useState('');
  return (
    <FormSheet
      size="small"
      title="Sandi Cadangan"
      saveLabel="Restore Sekarang"
      onClose={onCancel}
      saving={{ save: () => password && onPassword(password), busy: false, error: refusal }}
    >
      <p className="wrap-anywhere text-tinta-2">
        {fileName} dibuat di tablet lain atau sebelum data aplikasi ini dihapus. Masukkan sandi cadangan yang
        dipakai saat itu.
      </p>
      <PasswordField label="Sandi cadangan" autoFocus value={password} onChange={setPassword} />
    </FormSheet>
  );
}
