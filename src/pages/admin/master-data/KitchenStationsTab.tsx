/*
 * Lists an outlet's kitchen stations, with a switch and a delete button in each row, and a sheet
 * to add one. The tab owns the query and the actions; the rows just report what was pressed, and
 * NamedRow asks before a delete goes through. The signed-in user's id goes along with each write.
 * An outlet without stations sees a text saying that orders then share one kitchen screen.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { FormSheet } from '@/components/ui/FormSheet';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { TextField } from '@/components/ui/TextField';
import { useAct } from '@/components/use-act';
import { useSave } from '@/components/use-save';
import { allKitchensQuery, createKitchen, deleteKitchen, setKitchenActive } from '@/services/menu/kitchens';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { NamedRow } from './NamedRow';

export function KitchenStationsTab({ head }: { head: TabHead }) {
  // Empty when no outlet is chosen. The list query takes the empty text as it is, while the add
  // form gets null in its place.
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const stations = useQuery(allKitchensQuery(outletId));
  // Shared by all rows, so a running toggle or delete locks the switches and bins of the others
  // too.
  const { act, busy } = useAct();
  // The stored flag is a number: 1 is on, anything else is shown as off.
  return (
    <TabScreen
      head={head}
      footer={
        <AddButton
          label="Tambah Stasiun"
          form={(close) => <StationForm outletId={outletId || null} userId={userId} onClose={close} />}
        />
      }
    >
      <p className="text-tinta-2">
        Stasiun memisahkan layar dapur: bar hanya melihat minuman, dapur panas hanya melihat makanan. Menu
        yang belum diarahkan ke stasiun mana pun akan tampil di <strong>semua</strong> layar — jadi tidak ada
        pesanan yang hilang saat fitur ini baru dinyalakan.
      </p>
      <QueryView
        query={stations}
        rows={3}
        empty={
          <EmptyState
            title="Belum ada stasiun."
            message="Tanpa stasiun, semua pesanan tampil di satu layar dapur seperti biasa."
          />
        }
      >
        {(rows) => (
          <Panel flush>
            <ul>
              {rows.map(({ id, name, item_count, is_active }) => (
                <NamedRow
                  key={id}
                  name={name}
                  detail={`${item_count} menu diarahkan ke sini`}
                  isActive={is_active === 1}
                  busy={busy}
                  onToggle={(active) => act(() => setKitchenActive(id, active, userId))}
                  question={`Hapus stasiun "${name}"?`}
                  warning="Menu yang diarahkan ke stasiun ini akan kembali tampil di semua layar dapur. Tidak ada menu yang hilang."
                  onDelete={() => act(() => deleteKitchen(id, userId))}
                />
              ))}
            </ul>
          </Panel>
        )}
      </QueryView>
    </TabScreen>
  );
}

function StationForm({
  outletId,
  userId,
  onClose,
}: {
  /**
   * Null when no outlet is chosen; createKitchen gets it unchanged.
   */
  outletId: string | null;
  userId: string;
  onClose: () => void;
}) {
  const [name, setName] = useState('');
  const saving = useSave(() => createKitchen(name, outletId, userId), {
    fallback: 'Gagal menambah.',
    onDone: onClose,
  });
  // A name of spaces alone keeps the save button off.
  return (
    <FormSheet
      size="small"
      title="Tambah Stasiun"
      saveLabel="Tambah"
      disabled={!name.trim()}
      saving={saving}
      onClose={onClose}
    >
      <TextField
        label="Nama"
        autoFocus
        example="Dapur Panas / Bar / Griller"
        autoComplete="off"
        value={name}
        onChange={setName}
      />
    </FormSheet>
  );
}
