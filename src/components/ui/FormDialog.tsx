import { useId, type ReactNode } from 'react';
import { Button } from './Button';
import { ModalDialog } from './ModalDialog';
import { ResultLine } from './ResultLine';

/** A dialog whose fields are saved together, by its button or by the keyboard's. */
export function FormDialog({
  title,
  busy,
  error,
  saveLabel = 'Simpan',
  onSave,
  onClose,
  children,
}: {
  title: string;
  busy: string | false;
  error: string | null;
  saveLabel?: string;
  onSave: () => void;
  onClose: () => void;
  children: ReactNode;
}) {
  const id = useId();
  return (
    <ModalDialog
      role="dialog"
      title={title}
      onClose={onClose}
      footer={
        <Button kind="aksi" type="submit" form={id} busy={busy}>
          {saveLabel}
        </Button>
      }
    >
      <form
        id={id}
        noValidate
        className="flex flex-col gap-3"
        onSubmit={(event) => {
          event.preventDefault();
          onSave();
        }}
      >
        {children}
        <ResultLine error={error} />
      </form>
    </ModalDialog>
  );
}
