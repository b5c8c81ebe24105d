/*
 * Creates a run of numbered tables in one room from a prefix, an amount and a number of seats,
 * with a small preview beside the fields. The fields keep their raw text, and the usable numbers
 * are derived from it on each render, so the button, the preview and the save all work with the
 * same values. After saving, the footer tells how many tables the service reports as made.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { NumberField } from '@/components/ui/NumberField';
import { Panel } from '@/components/ui/Panel';
import { SaveBar } from '@/components/ui/SaveBar';
import { SelectField } from '@/components/ui/SelectField';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { TableSign } from '@/pages/kasir/floor/TableSign';
import { autoGenerateTables } from '@/services/floor/room-editor';
import { choosableTablesQuery } from '@/services/floor/tables.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { seatsOf } from './seats';

/**
 * The most tables one run can make; a higher amount is lowered to this.
 */
const MOST = 100;
/**
 * How many signs the preview draws. With 10 tables these are T1 to T5, followed by "+5 lainnya".
 */
const SHOWN = 5;

/** A run of numbered tables in one step: T1, T2, T3 … */
export function AutoGenerateTablesForm({ head }: { head: TabHead }) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const { data: rooms = [] } = useQuery(choosableTablesQuery(outletId));
  // Empty until a room is picked, which keeps the save button disabled.
  const [roomId, setRoomId] = useState('');
  const [prefix, setPrefix] = useState('T');
  // Text and not a number, so the field can be emptied while typing.
  const [amount, setAmount] = useState('10');
  const [seats, setSeats] = useState('4');
  // Always a whole number from 0 to 100, whatever was typed: "12.7" gives 12, "250" gives 100, and
  // "-3", an empty field or plain letters give 0. The fallback to 0 is needed because NaN would
  // pass through the rounding and both limits.
  const count = Math.min(MOST, Math.max(0, Math.floor(Number(amount) || 0)));
  const capacity = seatsOf(seats);
  // The returned value becomes the result of the save. It is undefined until one has succeeded,
  // and that is how the footer knows to show no message yet.
  const saving = useSave(async () => {
    // The disabled button covers this case as well; the check holds for any other way the save is
    // started.
    if (count === 0) throw new Error('Jumlah meja harus > 0.');
    // Trimmed for this test only. The prefix itself is sent as typed, so the spaces around it stay
    // part of what the service gets.
    if (!prefix.trim()) throw new Error('Prefix tidak boleh kosong.');
    return autoGenerateTables({ roomId, prefix, count, capacity }, userId);
  });
  return (
    <TabScreen
      head={head}
      footer={
        <SaveBar
          label={`Generate ${count} Meja`}
          busyLabel="Membuat meja..."
          disabled={!roomId || count === 0}
          {...saving}
          saved={saving.result === undefined ? null : `Berhasil membuat ${saving.result} meja.`}
        />
      }
    >
      <Panel title="Konfigurasi Auto-Generate">
        <div className="grid items-start gap-4 tegak:grid-cols-2">
          <div className="grid grid-cols-2 gap-3">
            <div className="col-span-2">
              <SelectField
                label="Ruangan *"
                value={roomId}
                onChange={setRoomId}
                options={[
                  { value: '', label: '— Pilih Ruangan —' },
                  ...rooms.map(({ id, name }) => ({ value: id, label: name })),
                ]}
              />
            </div>
            <TextField label="Prefix Nomor" className="col-span-2" value={prefix} onChange={setPrefix} />
            <NumberField whole label="Jumlah Meja" value={amount} onChange={setAmount} />
            <NumberField whole label="Kapasitas per Meja" value={seats} onChange={setSeats} />
          </div>
          {count > 0 && prefix && (
            <section>
              <h3 className="text-label text-tinta-2">Preview nomor meja:</h3>
              <div className="grid grid-cols-3 place-items-center gap-2">
                {Array.from({ length: Math.min(SHOWN, count) }, (_, index) => (
                  <TableSign
                    key={index}
                    number={`${prefix}${index + 1}`}
                    seats={capacity}
                    isRound={false}
                    kode="kosong"
                  />
                ))}
                {count > SHOWN && <b className="text-judul font-tebal">+{count - SHOWN} lainnya</b>}
              </div>
            </section>
          )}
        </div>
      </Panel>
    </TabScreen>
  );
}
