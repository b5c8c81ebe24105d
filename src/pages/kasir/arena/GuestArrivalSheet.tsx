import { useState } from 'react';
import { FormSheet } from '@/components/ui/FormSheet';
import { SelectField } from '@/components/ui/SelectField';
import { Stepper } from '@/components/ui/Stepper';
import { TextField } from '@/components/ui/TextField';
import type { ArenaMap } from '@/lib/arena/records';
import { nounInSentence } from '@/lib/arena/unit-names';
import { useArenaCommand } from './use-arena-command';

const MOST_PEOPLE = 99;

/** Somebody wants to play: they wait for a unit, or for one certain unit. */
export function GuestArrivalSheet({ map, onClose }: { map: ArenaMap; onClose: () => void }) {
  const [name, setName] = useState('');
  const [phone, setPhone] = useState('');
  const [people, setPeople] = useState(2);
  const [unitId, setUnitId] = useState('');
  const [before] = useState(map.antrean);
  const noun = map.sebutan_unit || 'Meja';
  const isNameless = name.trim() === '';
  const saving = useArenaCommand(
    async () => {
      const { addArenaQueueEntry } = await import('@/arena/games');
      const guest = { nama: name, hp: phone, jumlah_orang: people, unit_id: unitId };
      await addArenaQueueEntry(guest, before);
    },
    { onDone: onClose },
  );
  return (
    <FormSheet
      title="Tamu Datang"
      saveLabel="Masuk Antrean"
      note={isNameless && 'Isi nama tamu dulu.'}
      disabled={isNameless}
      saving={saving}
      onClose={onClose}
    >
      <div className="grid gap-4 tegak:grid-cols-2">
        <TextField
          label="Nama tamu"
          placeholder="Nama tamu"
          maxLength={80}
          autoFocus
          autoComplete="off"
          value={name}
          onChange={setName}
        />
        <TextField
          label="Nomor HP"
          placeholder="HP, boleh kosong"
          type="tel"
          maxLength={20}
          autoComplete="off"
          value={phone}
          onChange={setPhone}
        />
        <div>
          <p className="mb-1 text-label text-tinta-2">Jumlah orang</p>
          <Stepper canType label="Jumlah orang" value={people} max={MOST_PEOPLE} onChange={setPeople} />
        </div>
        <SelectField
          label={`Minta ${nounInSentence(noun)}`}
          value={unitId}
          onChange={setUnitId}
          options={[
            { value: '', label: `${noun} mana saja` },
            ...map.unit.map(({ unit }) => ({ value: unit.id, label: unit.nama })),
          ]}
        />
      </div>
    </FormSheet>
  );
}
