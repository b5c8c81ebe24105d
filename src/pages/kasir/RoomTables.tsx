import { QueryView, type Reading } from '@/components/QueryView';
import { formatClockText } from '@/lib/floor/clock';
import { tableStateTexts, type FloorTableStatus } from '@/lib/floor/table-status';
import type { FloorRoom, FloorTable } from '@/services/floor/rooms';
import { PlaceButton } from './PlaceButton';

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
            <div className="grid auto-rows-fr grid-cols-3 gap-2 *:min-h-26 tegak:grid-cols-4">
              {room.meja.map((table) => {
                const status = statusOf(table);
                return (
                  <PlaceButton
                    key={table.id}
                    name={table.table_number}
                    detail={isHere(table) ? 'Meja sekarang' : `${table.capacity} kursi`}
                    state={isHere(table) ? undefined : stateLines(table, status)}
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

/** What it is doing with the hour, and for whom: two lines, however much there is to say. */
function stateLines({ reservasi_berikut: next }: FloorTable, status: FloorTableStatus): string[] {
  const [state = '', detail = ''] = tableStateTexts(status);
  if (next && status.kode === 'telat') return [state, next.customer_name];
  if (next && status.kode === 'dipesan') {
    return [`${state} ${formatClockText(next.arrival_time)}`, next.customer_name];
  }
  return [state, detail];
}
