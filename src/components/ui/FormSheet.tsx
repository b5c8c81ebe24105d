import { useId, type ReactNode } from 'react';
import { BottomSheet } from './BottomSheet';
import { Button } from './Button';
import { ResultLine } from './ResultLine';

/** A sheet whose fields are saved together, by its button or by the keyboard's. */
export function FormSheet({
  title,
  subtitle,
  saveLabel = 'Simpan',
  busyLabel = 'Menyimpan...',
  closeLabel = 'Batal',
  disabled,
  saving,
  onClose,
  children,
}: {
  title: string;
  subtitle?: string;
  saveLabel?: string;
  busyLabel?: string;
  closeLabel?: string;
  disabled?: boolean;
  /** What `useSave` returns. */
  saving: { save: () => void; busy: boolean; error: string | null };
  onClose: () => void;
  children: ReactNode;
}) {
  const id = useId();
  return (
    <BottomSheet
      title={title}
      subtitle={subtitle}
      closeLabel={closeLabel}
      onClose={onClose}
      busy={saving.busy}
      footer={
        <div className="flex flex-col gap-2">
          <ResultLine error={saving.error} />
          <Button
            kind="aksi"
            type="submit"
            form={id}
            className="w-full"
            disabled={disabled}
            busy={saving.busy && busyLabel}
          >
            {saveLabel}
          </Button>
        </div>
      }
    >
      <form
        id={id}
        noValidate
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          // The form of a dialog that is opened from here tells its own submit up to this one.
          if (event.target !== event.currentTarget) return;
          event.preventDefault();
          saving.save();
        }}
      >
        {children}
      </form>
    </BottomSheet>
  );
}
