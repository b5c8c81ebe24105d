/*
 * Adds a table to a room or edits one, in the same form sheet. Whether table is given decides the
 * title, the button's label, the starting values and which service call the save makes.
 */
import { useState } from 'react';
import { FormSheet } from '@/components/ui/FormSheet';
import { NumberField } from '@/components/ui/NumberField';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { createTable, updateTable } from '@/services/floor/room-editor';
import type { ChoosableTable } from '@/services/floor/tables.service';
import { seatsOf } from './seats';

/** A new table of the room, or another number or size for one that it has. */
export function TableDialog({
  roomId,
  table,
  userId,
  onClose,
}: {
  roomId: string;
  table?: ChoosableTable;
  userId: string;
  onClose: () => void;
}) {
  const [number, setNumber] = useState(table?.table_number ?? '');
  // Kept as text because that is what the field edits; a new table, or one without a capacity,
  // starts from '4'.
  const [seats, setSeats] = useState(String(table?.capacity ?? 4));
  const saving = useSave(
    async () => {
      if (!number.trim()) throw new Error('Isi nomor mejanya.');
      // Turns the text into a whole number: '6.9' gives 6, while '0' or text that is no number
      // falls back to 4.
      const capacity = seatsOf(seats);
      if (table) await updateTable(table.id, { table_number: number, capacity }, userId);
      else await createTable(roomId, number.trim(), capacity, userId);
    },
    { onDone: onClose },
  );
  return (
    <FormSheet
      size="small"
      title={table ? `Ubah meja ${table.table_number}` : 'Tambah meja'}
      saveLabel={table ? 'Simpan' : 'Tambah'}
      saving={saving}
      onClose={onClose}
    >
      <div className="grid grid-cols-2 gap-3">
        <TextField label="No. Meja" example="T1" value={number} onChange={setNumber} />
        <NumberField whole label="Kapasitas" value={seats} onChange={setSeats} />
      </div>
    </FormSheet>
  );
}
