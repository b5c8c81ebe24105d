/*
 * Records a move of materials from one outlet to another. StockTransferTab gathers the outlets,
 * the materials and the server connection, and mounts TransferScreen only when there is no
 * connection and at least two outlets are active; otherwise it says what stands in the way.
 * TransferScreen keeps its entry in a draft named 'transfer', whose outlet ids can be older than
 * the outlet list and are therefore checked on each render. After a save the outlets and the date
 * stay for the next transfer, while notes and lines start afresh.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { DateField } from '@/components/ui/DateField';
import { Panel } from '@/components/ui/Panel';
import { SaveBar } from '@/components/ui/SaveBar';
import { SelectField } from '@/components/ui/SelectField';
import { EmptyState } from '@/components/ui/StateMessage';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { todayWib } from '@/lib/time';
import {
  newMaterialLine,
  readMaterialLines,
  type MaterialLine,
} from '@/pages/admin/inventory/material-lines';
import { MaterialLines } from '@/pages/admin/inventory/MaterialLines';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { serverConnectedQuery } from '@/services/accounts/staff.queries';
import { activeOutletsQuery, type OutletRow } from '@/services/settings/outlets.service';
import { allMaterialsQuery, type Material } from '@/services/stock/materials';
import { createStockTransfer, PESAN_TRANSFER_SATU_OUTLET } from '@/services/stock/transfer.service';
import { useAuthStore } from '@/stores/auth.store';
import { useFormDraft } from '@/stores/drafts.store';

interface TransferForm {
  fromOutletId: string;
  toOutletId: string;
  transferDate: string;
  notes: string;
  /**
   * Quantities stay text in here until readMaterialLines turns the lines into items at the moment
   * of saving.
   */
  lines: MaterialLine[];
}

export function StockTransferTab({ head, onOutlets }: { head: TabHead; onOutlets: () => void }) {
  const outlets = useQuery(activeOutletsQuery);
  const materials = useQuery(allMaterialsQuery);
  const linked = useQuery(serverConnectedQuery);
  // Compared with false exactly, because data is undefined while loading and that must not pass
  // for an unconnected tablet. The other tests also narrow the types, so TransferScreen can count
  // on complete lists. One active outlet fails, two pass.
  if (linked.data === false && outlets.data && outlets.data.length > 1 && materials.data) {
    return <TransferScreen head={head} outlets={outlets.data} materials={materials.data} />;
  }
  // Also the way taken while one of the queries has no data yet, which is why all of them go to
  // QueryView. Its callback then only has to tell a connected tablet from a shortage of outlets.
  return (
    <TabScreen head={head}>
      <QueryView query={[outlets, materials, linked]}>
        {([, , isLinked]) =>
          isLinked ? (
            <EmptyState message={PESAN_TRANSFER_SATU_OUTLET} />
          ) : (
            <EmptyState
              title="Transfer butuh minimal dua outlet aktif."
              message="Tambahkan outlet dulu di tab Kelola Outlet."
              action={<Button onClick={onOutlets}>Buka Kelola Outlet</Button>}
            />
          )
        }
      </QueryView>
    </TabScreen>
  );
}

function TransferScreen({
  head,
  outlets,
  materials,
}: {
  head: TabHead;
  outlets: readonly OutletRow[];
  materials: readonly Material[];
}) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  // The initialiser runs once per mount, so the default draft holds the same starting line on each
  // render and not a newly made one.
  const [lines] = useState(() => [newMaterialLine()]);
  const draft = useFormDraft<TransferForm>('transfer', {
    fromOutletId: '',
    toOutletId: '',
    transferDate: todayWib(),
    notes: '',
    lines,
  });
  // One that was switched off since can't be chosen any more.
  const stillOpen = (chosen: string) => (outlets.some(({ id }) => id === chosen) ? chosen : '');
  // An id that is no longer offered becomes empty in this copy, while the draft itself keeps it.
  // The fields, the disabled test and the save all read the copy, so an outlet missing from the
  // list can't be sent.
  const form = {
    ...draft.form,
    fromOutletId: stillOpen(draft.form.fromOutletId),
    toOutletId: stillOpen(draft.form.toOutletId),
  };
  // The lines are read inside the async function, so anything readMaterialLines throws becomes a
  // rejected promise, just like a failure of createStockTransfer.
  const saving = useSave(
    async () =>
      createStockTransfer({ ...form, items: readMaterialLines(form.lines), notes: form.notes, userId }),
    {
      fallback: 'Gagal menyimpan transfer.',
      // The next one often goes the same way.
      onDone: () => draft.change({ notes: '', lines: [newMaterialLine()] }),
    },
  );
  // Forgets the outcome of the last save before each edit, so its message doesn't linger beside
  // new input. onDone goes straight to draft.change, which leaves the outcome just reached alone.
  const change = (changes: Partial<TransferForm>) => {
    saving.forget();
    draft.change(changes);
  };
  // The empty choice is in each list, since '' stands for a side not yet chosen. With outlets A
  // and B and A as the source, the destination list offers the empty choice and B. The source list
  // leaves nothing out; picking the present destination there clears the destination instead, so
  // both sides can't be the same.
  const choices = (without = '') => [
    { value: '', label: '— Pilih —' },
    ...outlets.filter(({ id }) => id !== without).map(({ id, name }) => ({ value: id, label: name })),
  ];
  return (
    <TabScreen
      head={head}
      footer={
        <SaveBar
          label="Simpan Transfer"
          busy={saving.busy}
          error={saving.error}
          saved={saving.done ? 'Transfer tersimpan. Stok kedua outlet sudah disesuaikan.' : null}
          disabled={
            !form.fromOutletId ||
            !form.toOutletId ||
            !form.lines.some(({ materialId, qty }) => materialId && qty.trim())
          }
          save={() => saving.save()}
        />
      }
    >
      <Panel>
        <div className="grid grid-cols-1 items-start gap-4 tegak:grid-cols-2 lebar:grid-cols-4">
          <SelectField
            label="Dari outlet"
            value={form.fromOutletId}
            onChange={(fromOutletId) =>
              change({ fromOutletId, ...(fromOutletId === form.toOutletId ? { toOutletId: '' } : {}) })
            }
            options={choices()}
          />
          <SelectField
            label="Ke outlet"
            value={form.toOutletId}
            onChange={(toOutletId) => change({ toOutletId })}
            options={choices(form.fromOutletId)}
          />
          <DateField
            required
            label="Tanggal"
            value={form.transferDate}
            onChange={(transferDate) => change({ transferDate })}
          />
          <TextField
            label="Catatan (opsional)"
            autoComplete="off"
            value={form.notes}
            onChange={(notes) => change({ notes })}
          />
        </div>
      </Panel>
      <Panel title="Bahan yang dipindah">
        <MaterialLines
          lines={form.lines}
          materials={materials}
          newLine={newMaterialLine}
          onChange={(lines) => change({ lines })}
        />
      </Panel>
      <p className="max-w-240 text-label text-tinta-2">
        Transfer ditolak kalau stok di outlet asal tidak cukup. Berbeda dengan penjualan yang sengaja
        membolehkan stok minus supaya kasir tidak terblokir — transfer adalah tindakan terencana, jadi
        kekurangan stok berarti salah input.
      </p>
    </TabScreen>
  );
}
