import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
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
    <ModalDialog
      role="dialog"
      title="Pilih Meja untuk Seat"
      message={party_size ? `${customer_name} · ${party_size} orang` : customer_name}
      busy={busy}
      onClose={onCancel}
      footer={
        <Button kind="aksi" disabled={!tableId || busy} onClick={() => onSeat(tableId)}>
          Seat
        </Button>
      }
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
    </ModalDialog>
  );
}
