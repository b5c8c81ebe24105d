import type { ReactNode } from 'react';
import { Button } from './Button';
import { ModalDialog } from './ModalDialog';

export function ConfirmDialog({
  title,
  message,
  confirmLabel = 'Ya, lanjut',
  cancelLabel = 'Batal',
  danger = false,
  aboveSheets,
  mustAnswer = false,
  onConfirm,
  onCancel,
}: {
  title: string;
  message: ReactNode;
  confirmLabel?: string;
  cancelLabel?: string;
  danger?: boolean;
  aboveSheets?: boolean;
  /** Both buttons say something that counts. The way back says neither, and leaves the question open. */
  mustAnswer?: boolean;
  onConfirm: () => void;
  onCancel: () => void;
}) {
  return (
    <ModalDialog
      title={title}
      message={message}
      aboveSheets={aboveSheets}
      closeLabel={cancelLabel}
      onClose={mustAnswer ? undefined : onCancel}
      footer={
        <>
          {mustAnswer && <Button onClick={onCancel}>{cancelLabel}</Button>}
          <Button kind={danger ? 'hapus' : 'aksi'} onClick={onConfirm}>
            {confirmLabel}
          </Button>
        </>
      }
    />
  );
}
