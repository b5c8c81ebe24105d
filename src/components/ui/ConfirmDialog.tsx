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
  onConfirm,
  onCancel,
}: {
  title: string;
  message: ReactNode;
  confirmLabel?: string;
  cancelLabel?: string;
  danger?: boolean;
  aboveSheets?: boolean;
  onConfirm: () => void;
  onCancel: () => void;
}) {
  return (
    <ModalDialog
      title={title}
      message={message}
      aboveSheets={aboveSheets}
      closeLabel={cancelLabel}
      onClose={onCancel}
      footer={
        <Button kind={danger ? 'hapus' : 'aksi'} onClick={onConfirm}>
          {confirmLabel}
        </Button>
      }
    />
  );
}
