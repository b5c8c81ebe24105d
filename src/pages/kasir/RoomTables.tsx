import { QueryView, type Reading } from '@/components/QueryView';
import { tableStateTexts, type FloorTableStatus } from '@/lib/floor/table-status';
import type { FloorRoom, FloorTable } from '@/services/floor/rooms';
import { PlaceButton } from './PlaceButton';

/** Beside the seats there is room for "Telat 20m". */
const LONGEST_BESIDE = 9;

/** The outlet's tables by room, each with what the plan shows of it. */
export function RoomTables({
  rooms,
  statusOf,
  chosenId,
  isHere = () => false,
  onChoose,
}: {
  rooms: Reading<readonly FloorRoom[] | undefined>;
  statusOf: (table: FloorTable) => FloorTableStatus;
  chosenId: string | null;
  /** The guests sit there already. */
  isHere?: (table: FloorTable) => boolean;
  onChoose: (table: FloorTable) => void;
}) {
  return (
    <QueryView query={rooms} rows={3}>
      {(found) =>
        found.map((room) => (
          <section key={room.id} className="pb-4">
            <h3 className="pb-2 font-tebal">{room.name}</h3>
            {room.meja.length === 0 && <p className="text-label text-tinta-2">Belum ada meja.</p>}
            <div className="grid grid-cols-3 gap-2 tegak:grid-cols-4">
              {room.meja.map((table) => {
                const status = statusOf(table);
                const [state = '', ...details] = tableStateTexts(status);
                const seats = `${table.capacity} kursi${state.length > LONGEST_BESIDE ? '\n' : ' · '}`;
                return (
                  <PlaceButton
                    key={table.id}
                    name={table.table_number}
                    detail={isHere(table) ? 'Meja sekarang' : [seats + state, ...details].join('\n')}
                    look={isHere(table) ? 'here' : status.kode}
                    isChosen={table.id === chosenId}
                    onChoose={() => onChoose(table)}
                  />
                );
              })}
            </div>
          </section>
        ))
      }
    </QueryView>
  );
}
