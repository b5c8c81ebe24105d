/*
 * Renames one room in a small form sheet: the field starts from the present name, and a finished
 * save closes the sheet through onDone.
 */
import { useState } from 'react';
import { FormSheet } from '@/components/ui/FormSheet';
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
  const saving = useSave(
    async () => {
      // A name of spaces alone counts as empty; throwing here stops the save before renameRoom is
      // called.
      if (!name.trim()) throw new Error('Isi nama ruangannya.');
      await renameRoom(room.id, name.trim(), userId);
    },
    { onDone: onClose },
  );
  return (
    <FormSheet size="small" title="Ubah ruangan" saving={saving} onClose={onClose}>
      <TextField label="Nama ruangan" value={name} onChange={setName} />
    </FormSheet>
  );
}
