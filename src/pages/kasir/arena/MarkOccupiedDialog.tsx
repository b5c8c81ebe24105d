import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import type { QrStartEntry } from '@/lib/arena/records';
import { messageOf } from '@/lib/message-of';
import { currentUserId } from '@/stores/auth.store';
import { useArenaCommand } from './use-arena-command';

/** A guest who has paid by phone stands at the table: their time begins with this answer. */
export function MarkOccupiedDialog({
  entry,
  onProblem,
  onClose,
}: {
  entry: QrStartEntry;
  onProblem: (message: string | null) => void;
  onClose: () => void;
}) {
  const { save, busy } = useArenaCommand(
    async () => {
      const { markQrStartOccupied } = await import('@/arena/games');
      // What refuses it stands on the board, where the table is.
      return markQrStartOccupied(entry, currentUserId()).then(() => null, messageOf);
    },
    {
      onDone: (refusal) => {
        onProblem(refusal);
        onClose();
      },
    },
  );
  return (
    <ModalDialog
      title={`Tandai ${entry.unit_nama} terisi?`}
      message="Sudah dibayar lewat QR. Waktu main mulai sekarang."
      busy={busy}
      onClose={onClose}
      footer={
        <Button kind="aksi" busy={busy && 'Memproses…'} onClick={() => save()}>
          Ya, mulai main
        </Button>
      }
    />
  );
}
