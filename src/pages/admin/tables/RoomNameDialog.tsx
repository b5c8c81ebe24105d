import { useState } from 'react';
import { FormDialog } from '@/components/ui/FormDialog';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { renameRoom } from '@/services/floor/room-editor';

export function RoomNameDialog({
  room,
  userId,
  onClose,
}: {
  room: { id: string; name: string };
  userId: string;
  onClose: () => void;
}) {
  const [name, setName] = useState(room.name);
  const { save, busy, error } = useSave(
    async () => {
      if (!name.trim()) throw new Error('Isi nama ruangannya.');
      await renameRoom(room.id, name.trim(), userId);
    },
    { onDone: onClose },
  );
  return (
    <FormDialog
      title="Ubah ruangan"
      busy={busy && 'Menyimpan...'}
      error={error}
      onSave={() => save()}
      onClose={onClose}
    >
      <TextField label="Nama ruangan" value={name} onChange={setName} />
    </FormDialog>
  );
}
