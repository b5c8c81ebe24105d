import { useId, type ReactNode } from 'react';
import { ResultLine } from './ResultLine';
import { Button } from './ui/Button';
import { ModalDialog } from './ui/ModalDialog';

/** A dialog whose fields are saved together, by its button or by the keyboard's. */
export function FormDialog({
  title,
  busy,
  error,
  onSave,
  onClose,
  children,
}: {
  title: string;
  busy: string | false;
  error: string | null;
  onSave: () => void;
  onClose: () => void;
  children: ReactNode;
}) {
  const id = useId();
  return (
    <ModalDialog
      role="dialog"
      title={title}
      actions={
        <>
          <Button onClick={onClose}>Batal</Button>
          <Button kind="aksi" type="submit" form={id} busy={busy}>
            Simpan
          </Button>
        </>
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
