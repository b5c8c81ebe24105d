import { QueryView, type Reading } from '@/components/QueryView';
import { TABLE_STATUS_LABELS } from '@/lib/order/kasir';
import type { ChoosableTable, RoomWithTables } from '@/services/floor/tables.service';

const LOOKS = {
  available: 'bg-kertas inset-ring inset-ring-garis-kuat',
  occupied: 'bg-awas-muda text-awas',
  reserved: 'bg-info-muda text-info',
};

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
                <button
                  key={table.id}
                  type="button"
                  disabled={isHere(table)}
                  aria-pressed={table.id === chosenId}
                  onClick={() => onChoose(table)}
                  className={`min-h-18 rounded-tombol px-2 ${isHere(table) ? 'bg-baki text-tinta-2' : LOOKS[table.status]} ${table.id === chosenId ? 'ring-3 ring-pilih' : ''}`}
                >
                  <b className="block text-judul font-tebal">{table.table_number}</b>
                  <span className="text-kecil">
                    {isHere(table)
                      ? 'Meja sekarang'
                      : `${table.capacity} kursi · ${TABLE_STATUS_LABELS[table.status]}`}
                  </span>
                </button>
              ))}
            </div>
          </section>
        ))
      }
    </QueryView>
  );
}
