import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { FormSheet } from '@/components/ui/FormSheet';
import { SelectField } from '@/components/ui/SelectField';
import { useBusinessDate } from '@/components/use-business-date';
import { formatClockText } from '@/lib/floor/clock';
import type { ReservationRow } from '@/services/floor/reservations';
import { floorPlanQuery, type FloorTable } from '@/services/floor/rooms';
import { useAppStore } from '@/stores/app.store';

/** For guests who are there, and have no table or others at it. */
export function SeatDialog({
  reservation: { id, customer_name, party_size },
  taken,
  busy,
  onCancel,
  onSeat,
}: {
  reservation: ReservationRow;
  /** The tables where others sit. */
  taken: readonly string[];
  busy: boolean;
  onCancel: () => void;
  onSeat: (tableId: string) => void;
}) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const tables = useQuery(floorPlanQuery(outletId, useBusinessDate()));
  const [tableId, setTableId] = useState('');
  const takenLast = tables.data?.flatMap(({ meja }) => meja).find((table) => table.id === taken.at(-1));
  return (
    <FormSheet
      size="small"
      title="Pilih Meja untuk Seat"
      subtitle={party_size ? `${customer_name} · ${party_size} orang` : customer_name}
      saveLabel="Seat"
      disabled={!tableId}
      saving={{ save: () => onSeat(tableId), busy, error: null }}
      onClose={onCancel}
    >
      {takenLast && <p>Di meja {takenLast.table_number} duduk tamu lain.</p>}
      <QueryView query={tables} rows={1} empty="Tidak ada meja kosong.">
        {(rooms) => (
          <SelectField
            label="Meja"
            value={tableId}
            onChange={setTableId}
            options={[
              { value: '', label: '— Pilih meja —' },
              ...rooms.flatMap(({ name, meja }) =>
                meja.flatMap((table) => {
                  if (taken.includes(table.id)) return [];
                  const label = `${name} · ${table.table_number} (${table.capacity} kursi)${whoElse(table, id)}`;
                  return { value: table.id, label };
                }),
              ),
            ]}
          />
        )}
      </QueryView>
    </FormSheet>
  );
}

/** By evening a table is booked that is free at noon. Who sits there is asked about once it is chosen. */
function whoElse(table: FloorTable, ownId: string): string {
  const { current_order_id: bill, reservasi_duduk: seated, reservasi_menunggu: waiting } = table;
  const next = waiting.find(({ id }) => id !== ownId);
  if (next) return ` · dipesan ${formatClockText(next.arrival_time)}`;
  // They may have been served there already.
  if (bill) return ' · ada nota';
  if (seated) return ' · ada tamu';
  return table.status === 'reserved' && waiting.length === 0 ? ' · dipesan' : '';
}
