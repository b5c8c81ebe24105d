import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { FormSheet } from '@/components/ui/FormSheet';
import { SelectField } from '@/components/ui/SelectField';
import type { ReservationRow } from '@/services/floor/reservations';
import { choosableTablesQuery } from '@/services/floor/tables.service';
import { useAppStore } from '@/stores/app.store';

/** For guests who are there, and have no table or others at it. */
export function SeatDialog({
  reservation: { customer_name, party_size },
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
  const tables = useQuery(choosableTablesQuery(outletId));
  const [tableId, setTableId] = useState('');
  const takenLast = tables.data?.flatMap(({ meja }) => meja).find(({ id }) => id === taken.at(-1));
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
                meja.flatMap(({ id, table_number, capacity, status, current_order_id: bill }) => {
                  // They may have been served there already.
                  if ((status === 'occupied' && !bill) || taken.includes(id)) return [];
                  const label = `${name} · ${table_number} (${capacity} kursi)${bill ? ' · ada nota' : ''}`;
                  return { value: id, label };
                }),
              ),
            ]}
          />
        )}
      </QueryView>
    </FormSheet>
  );
}
