/*
 * Draws a panel for each room of the floor plan with its tables inside, and starts edits and
 * deletions from the buttons there. The plan comes from one query on outlet and business date,
 * while the status code of a table is looked up through statusOf. A button either sets the opened
 * state, which picks the dialog to show, or goes through remove, which asks before it deletes.
 * With isEditable false the editing buttons and the form for a new room are left out, but the QR
 * button of a table stays.
 */
import { useQuery } from '@tanstack/react-query';
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { TextField } from '@/components/ui/TextField';
import { useAct } from '@/components/use-act';
import { useBusinessDate } from '@/components/use-business-date';
import { useQuestion } from '@/components/use-question';
import { useSave } from '@/components/use-save';
import { createRoom, deleteRoom, deleteTable } from '@/services/floor/room-editor';
import { floorPlanQuery } from '@/services/floor/rooms';
import type { ChoosableTable, RoomWithTables } from '@/services/floor/tables.service';
import { useFloorStatus } from '@/pages/kasir/floor/use-floor-status';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { RoomNameDialog } from './RoomNameDialog';
import { TableDialog } from './TableDialog';
import { TableQrDialog } from './TableQrDialog';
import { TableRow } from './TableRow';

/**
 * Which dialog is open and what it works on; being one value, it rules out two at once. In 'meja'
 * the table is optional: with it TableDialog edits that table, without it the same dialog adds one
 * to roomId.
 */
type Opened =
  | { view: 'ruangan'; room: RoomWithTables }
  | { view: 'meja'; roomId: string; table?: ChoosableTable }
  | { view: 'qr'; table: ChoosableTable };

/** Each room with its tables. A connected tablet only shows them, and their codes. */
export function RoomsTablesEditor({ head, isEditable }: { head: TabHead; isEditable: boolean }) {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const rooms = useQuery(floorPlanQuery(outletId, useBusinessDate()));
  const { statusOf } = useFloorStatus();
  const { act, busy } = useAct();
  const { ask, question } = useQuestion();
  // Keeps the room or table as it was when its button was pressed, so a later refetch of the plan
  // doesn't swap it under an open dialog.
  const [opened, setOpened] = useState<Opened | null>(null);
  const close = () => setOpened(null);
  // Rooms and tables share this and differ only in title and task. The task comes as a function so
  // that nothing is deleted before the question has been answered.
  const remove = async (title: string, task: () => Promise<void>) => {
    if (
      await ask({
        title,
        message: 'Nomor dan namanya boleh dipakai lagi.',
        confirmLabel: 'Ya, hapus',
        danger: true,
      })
    ) {
      // Not awaited: remove ends while the deletion may still be running, and the room's own
      // button goes by busy for that time.
      act(task);
    }
  };
  return (
    <TabScreen head={head} footer={isEditable && <NewRoom outletId={outletId} userId={userId} />}>
      <QueryView query={rooms} empty="Belum ada ruangan. Tambahkan ruangan dulu.">
        {(listed) =>
          listed.map((room) => (
            <Panel key={room.id} flush>
              <header className="flex min-h-14 flex-wrap items-center pr-2 pl-4">
                <h2 className="min-w-0 flex-1 font-tebal">
                  {room.name}{' '}
                  <span className="text-label font-biasa text-tinta-2">{room.meja.length} meja</span>
                </h2>
                {isEditable && (
                  <>
                    <Button kind="polos" size="sedang" onClick={() => setOpened({ view: 'ruangan', room })}>
                      Edit
                    </Button>
                    <Button
                      kind="polos"
                      size="sedang"
                      disabled={busy}
                      onClick={() => void remove('Hapus ruangan ini?', () => deleteRoom(room.id, userId))}
                    >
                      Hapus
                    </Button>
                    <Button
                      kind="polos"
                      size="sedang"
                      icon={<Plus aria-hidden />}
                      onClick={() => setOpened({ view: 'meja', roomId: room.id })}
                    >
                      Meja
                    </Button>
                  </>
                )}
              </header>
              {room.meja.length === 0 && (
                <p className="px-4 py-3 text-tinta-2">Belum ada meja di ruangan ini.</p>
              )}
              <ul className="grid lebar:grid-cols-2">
                {room.meja.map((table) => (
                  <TableRow
                    key={table.id}
                    table={table}
                    code={statusOf(table).kode}
                    isEditable={isEditable}
                    onQr={() => setOpened({ view: 'qr', table })}
                    onEdit={() => setOpened({ view: 'meja', roomId: room.id, table })}
                    onDelete={() => void remove('Hapus meja ini?', () => deleteTable(table.id, userId))}
                  />
                ))}
              </ul>
            </Panel>
          ))
        }
      </QueryView>
      {opened?.view === 'ruangan' && <RoomNameDialog room={opened.room} userId={userId} onClose={close} />}
      {opened?.view === 'meja' && <TableDialog {...opened} userId={userId} onClose={close} />}
      {opened?.view === 'qr' && <TableQrDialog table={opened.table} onClose={close} />}
      {question}
    </TabScreen>
  );
}

/**
 * Adds a room by its name. The typed text lives here and not in the editor, so typing doesn't
 * redraw the list of rooms.
 */
function NewRoom({ outletId, userId }: { outletId: string; userId: string }) {
  const [name, setName] = useState('');
  // Cleared from onDone and not on submit, so the name stays in the field while the room is being
  // created.
  const adding = useSave(() => createRoom(outletId, name.trim(), userId), { onDone: () => setName('') });
  return (
    <form
      className="flex min-w-0 gap-3 max-tegak:flex-1"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        // Repeats the check behind the disabled button, so no way of submitting creates a room
        // without a name.
        if (name.trim()) adding.save();
      }}
    >
      <TextField
        label="Ruangan baru"
        hideLabel
        className="min-w-0 flex-1 tegak:w-100 tegak:pendek:w-48"
        placeholder="Nama ruangan baru..."
        error={adding.error}
        value={name}
        onChange={setName}
      />
      <Button type="submit" size="sedang" icon={<Plus aria-hidden />} disabled={!name.trim() || adding.busy}>
        Ruangan
      </Button>
    </form>
  );
}
