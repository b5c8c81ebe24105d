import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { FormSheet } from '@/components/ui/FormSheet';
import { SelectField } from '@/components/ui/SelectField';
import type { ReservationRow } from '@/services/floor/reservations';
import { availableTablesQuery } from '@/services/floor/rooms';
import { useAppStore } from '@/stores/app.store';

/** For guests who are there and have no table yet. */
export function SeatDialog({
  reservation: { customer_name, party_size },
  busy,
  onCancel,
  onSeat,
}: {
  reservation: ReservationRow;
  busy: boolean;
  onCancel: () => void;
  onSeat: (tableId: string) => void;
}) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const tables = useQuery(availableTablesQuery(outletId));
  const [tableId, setTableId] = useState('');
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
      <QueryView query={tables} rows={1} empty="Tidak ada meja kosong.">
        {(free) => (
          <SelectField
            label="Meja"
            value={tableId}
            onChange={setTableId}
            options={[
              { value: '', label: '— Pilih meja —' },
              ...free.map(({ id, room_name, table_number, capacity }) => ({
                value: id,
                label: `${room_name} · ${table_number} (${capacity} kursi)`,
              })),
            ]}
          />
        )}
      </QueryView>
    </FormSheet>
  );
}
