import { useEffect, useState } from 'react';
import { askBeforeLeaving } from '@/components/leave-screen';
import { isBackForetold, useBackCloses } from './back-closes';
import { Button } from './Button';
import { ConfirmDialog } from './ConfirmDialog';
import { wayOn } from './WayOn';

/** The foot of a screen that saves: always in sight, and with it what went wrong or well. */
export function SaveBar({
  label = 'Simpan',
  busyLabel = 'Menyimpan...',
  save,
  form,
  busy,
  error,
  saved,
  unsaved,
  disabled,
}: {
  label?: string;
  busyLabel?: string;
  save?: () => void;
  /** Instead of `save`: the form that this button and the keyboard's submit. */
  form?: string;
  busy: boolean;
  error: string | null;
  /** Said after it worked. */
  saved?: string | null;
  /** Something was changed that leaving would lose, so whoever leaves is asked first. */
  unsaved?: boolean;
  disabled?: boolean;
}) {
  return (
    <div className="flex flex-1 flex-col gap-3 tegak:flex-row tegak:items-center tegak:justify-end">
      <p
        role="alert"
        className="text-label font-tegas text-bahaya empty:hidden tegak:pendek:max-w-[40vw] tegak:pendek:leading-4.5"
      >
        {error}
      </p>
      {error && wayOn(error)}
      <p role="status" className="text-label font-tegas text-baik empty:hidden">
        {error ? null : saved}
      </p>
      <Button
        kind="aksi"
        className="shrink-0 tegak:min-w-60 pendek:min-h-12 tegak:pendek:min-w-0"
        busy={busy && busyLabel}
        disabled={disabled}
        {...(form ? { type: 'submit', form } : { onClick: save })}
      >
        {label}
      </Button>
      {unsaved && <LeavingQuestion />}
    </div>
  );
}

function LeavingQuestion() {
  const [leaving, setLeaving] = useState<{ go: () => void } | null>(null);
  useEffect(() => askBeforeLeaving((go) => setLeaving({ go })), []);
  // Pressed quickly, the device's own button could leave the app before the browser has come back here.
  useBackCloses(() => history.back(), isBackForetold);
  return (
    leaving && (
      <ConfirmDialog
        danger
        title="Buang perubahan?"
        message="Yang Anda ubah di sini belum disimpan."
        confirmLabel="Ya, buang"
        cancelLabel="Lanjut mengisi"
        onConfirm={leaving.go}
        onCancel={() => setLeaving(null)}
      />
    )
  );
}
