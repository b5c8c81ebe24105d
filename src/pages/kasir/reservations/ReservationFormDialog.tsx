import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { DateField } from '@/components/ui/DateField';
import { FormSheet } from '@/components/ui/FormSheet';
import { SelectField } from '@/components/ui/SelectField';
import { Stepper } from '@/components/ui/Stepper';
import { TextArea, TextField } from '@/components/ui/TextField';
import { TimeField } from '@/components/ui/TimeField';
import { useBusinessDate } from '@/components/use-business-date';
import { useSave } from '@/components/use-save';
import { changedFields } from '@/lib/changed-fields';
import { clockAfterMinutes, formatMealDuration } from '@/lib/floor/clock';
import { firstArrival } from '@/lib/floor/reservation-times';
import { formatRupiah } from '@/lib/money/money';
import type { ReservationRow } from '@/services/floor/reservations';
import { availableTablesQuery } from '@/services/floor/rooms';
import { choosableTablesQuery, diningTableQuery } from '@/services/floor/tables.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { PassedHour } from './PassedHour';
import { useMealMinutes } from './use-meal-minutes';
import { useOthersAtTable } from './use-others-at-table';

const NO_TABLE = '';

/** Books a table for guests, or changes what was booked. It takes no deposit. */
export function ReservationFormDialog({
  initial,
  onCancel,
  onSaved,
}: {
  initial?: ReservationRow;
  onCancel: () => void;
  onSaved: () => void;
}) {
  const today = useBusinessDate();
  const usualMinutes = useMealMinutes();
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const [opened] = useState(() => ({
    name: initial?.customer_name ?? '',
    phone: initial?.customer_phone ?? '',
    guests: initial?.party_size ?? 2,
    ...(initial
      ? { date: initial.reservation_date, arrival: initial.arrival_time.slice(0, 5) }
      : firstArrival(Date.now())),
    grace: initial?.grace_period_minutes ?? 15,
    tableId: initial?.table_id ?? NO_TABLE,
    notes: initial?.notes ?? '',
  }));
  const [form, setForm] = useState(opened);
  const change = (part: Partial<typeof form>) => setForm((before) => ({ ...before, ...part }));
  const tablesOn = useTableOptions(outletId, today, initial?.table_id ?? null);
  const mealMinutes = initial?.lama_makan_menit || usualMinutes;
  const { date, arrival } = form;
  const others = useOthersAtTable(outletId, usualMinutes, {
    id: initial?.id,
    date,
    arrival,
    minutes: mealMinutes,
  });
  const input = detailsOf(form);
  const changes = changedFields(detailsOf(opened), input);
  const isMoved = 'reservationDate' in changes || 'arrivalTime' in changes;
  const changeDay = (day: string) => {
    const isOffered = tablesOn(day).some(({ value }) => value === form.tableId);
    change({ date: day, tableId: isOffered ? form.tableId : NO_TABLE });
  };
  const storing = useSave(
    async () => {
      const { createTableReservation, updateTableReservation } =
        await import('@/services/floor/reservations');
      await (initial
        ? updateTableReservation(initial.id, changes, userId)
        : createTableReservation({ ...input, outletId, createdBy: userId }));
    },
    { onDone: onSaved },
  );
  // As long as people are asked, nothing is being saved.
  const checking = useSave(
    async () => {
      if (!form.name.trim()) throw new Error('Nama tamu wajib diisi.');
      if (form.date < today) throw new Error('Tanggal reservasi tidak boleh di masa lalu.');
      if (!form.arrival) throw new Error('Isi jam kedatangan.');
      const table = tablesOn(date).find(({ value }) => value === input.tableId);
      if (table && (!initial || isMoved || 'tableId' in changes))
        await others.assertAgreed(table.value, table.number);
    },
    { onDone: () => storing.save() },
  );
  const deposit = initial?.deposit_amount ?? 0;
  return (
    <FormSheet
      title={initial ? 'Edit Reservasi' : 'Buat Reservasi Baru'}
      saveLabel={initial ? 'Update' : 'Simpan'}
      saving={{ save: checking.save, busy: storing.busy, error: checking.error ?? storing.error }}
      onClose={onCancel}
    >
      <div className="grid items-start gap-3 tegak:grid-cols-2">
        <TextField
          label="Nama Tamu *"
          placeholder="Nama tamu"
          value={form.name}
          onChange={(name) => change({ name })}
        />
        <TextField
          label="No. HP"
          inputMode="tel"
          example="0812 3456 7890"
          value={form.phone}
          onChange={(phone) => change({ phone })}
        />
        <div className="grid grid-cols-[repeat(auto-fit,minmax(9em,1fr))] gap-3 tegak:contents">
          <DateField label="Tanggal *" min={today} required value={form.date} onChange={changeDay} />
          <TimeField
            label="Jam Kedatangan *"
            value={form.arrival}
            onChange={(arrival) => change({ arrival })}
          />
        </div>
        {(!initial || isMoved) && (
          <div className="tegak:col-span-2 empty:hidden">
            <PassedHour date={date} clock={arrival} onTomorrow={changeDay} />
          </div>
        )}
        <p className="flex items-center justify-between gap-4 rounded-tombol bg-baki px-4 py-3 text-label tegak:col-span-2">
          <span>
            Lama makan {formatMealDuration(mealMinutes)}. Beri tahu tamu
            {form.arrival ? ': meja dipakai sampai pukul' : ' batas waktu makannya.'}
          </span>
          <b className="text-uang font-tebal">{clockAfterMinutes(form.arrival, mealMinutes)}</b>
        </p>
        <div className="grid grid-cols-2 items-end gap-3">
          <Count label="Jumlah Tamu" min={1} value={form.guests} onChange={(guests) => change({ guests })} />
          <Count
            label="Grace Period (menit)"
            min={0}
            step={5}
            value={form.grace}
            onChange={(grace) => change({ grace })}
          />
        </div>
        <SelectField
          label="Meja (opsional)"
          options={tablesOn(date).map(({ value, name, size }) => ({
            value,
            label: name + (others.hintFor(value) || size),
          }))}
          value={form.tableId}
          onChange={(tableId) => change({ tableId })}
        />
      </div>
      <TextArea
        label="Catatan"
        example="permintaan khusus, alergi"
        rows={2}
        value={form.notes}
        onChange={(notes) => change({ notes })}
      />
      {deposit > 0 && (
        <p className="text-label text-tinta-2">
          Deposit {formatRupiah(deposit)} sudah tercatat untuk reservasi ini.
        </p>
      )}
      {others.question}
    </FormSheet>
  );
}

interface ReservationForm {
  name: string;
  phone: string;
  guests: number;
  date: string;
  arrival: string;
  grace: number;
  tableId: string;
  notes: string;
}

const detailsOf = (form: ReservationForm) => ({
  customerName: form.name.trim(),
  customerPhone: form.phone.trim() || null,
  partySize: form.guests,
  reservationDate: form.date,
  arrivalTime: form.arrival,
  gracePeriodMinutes: form.grace,
  tableId: form.tableId || null,
  notes: form.notes.trim() || null,
});

function Count({
  label,
  value,
  min,
  step,
  onChange,
}: {
  label: string;
  value: number;
  min: number;
  step?: number;
  onChange: (value: number) => void;
}) {
  return (
    <div>
      <p aria-hidden className="mb-1 text-label text-tinta-2">
        {label}
      </p>
      <Stepper canType {...{ label, value, min, step, onChange }} />
    </div>
  );
}

/** The tables that are free now, for another day all of them, and the one that the guests have already. */
function useTableOptions(outletId: string, today: string, ownId: string | null) {
  const { data: free = [] } = useQuery(availableTablesQuery(outletId));
  const { data: rooms = [] } = useQuery(choosableTablesQuery(outletId));
  const { data: own } = useQuery(diningTableQuery(ownId));
  const all = rooms.flatMap(({ name, meja }) => meja.map((table) => ({ ...table, room_name: name })));
  return (date: string) => {
    const listed = date === today ? free : all;
    const isListed = listed.some(({ id }) => id === ownId);
    return [
      { value: NO_TABLE, number: '', name: '— Belum tentukan meja —', size: '' },
      ...(own && !isListed
        ? [
            {
              value: own.id,
              number: own.table_number,
              name: own.table_number,
              size: ` (${own.capacity} kursi), meja sekarang`,
            },
          ]
        : []),
      ...listed.map(({ id, room_name, table_number, capacity }) => ({
        value: id,
        number: table_number,
        name: `${room_name} · ${table_number}`,
        size: ` (${capacity} kursi)`,
      })),
    ];
  };
}
