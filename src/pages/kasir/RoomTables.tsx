import { QueryView, type Reading } from '@/components/QueryView';
import { TABLE_STATUS_LABELS } from '@/lib/order/kasir';
import { PlaceButton } from './PlaceButton';
import type { ChoosableTable, RoomWithTables } from '@/services/floor/tables.service';

/** The outlet's tables by room, each with what it is doing now. */
export function RoomTables({
  rooms,
  chosenId,
  isHere = () => false,
  onChoose,
}: {
  rooms: Reading<readonly RoomWithTables[] | undefined>;
  chosenId: string | null;
  /** The guests sit there already. */
  isHere?: (table: ChoosableTable) => boolean;
  onChoose: (table: ChoosableTable) => void;
}) {
  return (
    <QueryView query={rooms} rows={3}>
      {(found) =>
        found.map((room) => (
          <section key={room.id} className="pb-4">
            <h3 className="pb-2 font-tebal">{room.name}</h3>
            {room.meja.length === 0 && <p className="text-label text-tinta-2">Belum ada meja.</p>}
            <div className="grid grid-cols-3 gap-2 tegak:grid-cols-4">
              {room.meja.map((table) => (
                <PlaceButton
                  key={table.id}
                  name={table.table_number}
                  detail={
                    isHere(table)
                      ? 'Meja sekarang'
                      : `${table.capacity} kursi · ${TABLE_STATUS_LABELS[table.status]}`
                  }
                  look={isHere(table) ? 'here' : table.status}
                  isChosen={table.id === chosenId}
                  onChoose={() => onChoose(table)}
                />
              ))}
            </div>
          </section>
        ))
      }
    </QueryView>
  );
}
