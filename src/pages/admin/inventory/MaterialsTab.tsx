import { useQuery } from '@tanstack/react-query';
import { FileSpreadsheet } from 'lucide-react';
import { useCallback, useState } from 'react';
import { OwnerDecides } from '@/components/OwnerDecides';
import { QueryView } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { LongList } from '@/components/ui/LongList';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { SearchField } from '@/components/ui/TextField';
import { useAct } from '@/components/use-act';
import { useSearch } from '@/components/use-search';
import { matchesMenuSearch } from '@/lib/menu/item-search';
import { isSuperior } from '@/lib/people/hak-akses';
import { ImportDialog } from '@/pages/admin/import/ImportDialog';
import {
  allMaterialsQuery,
  deleteMaterial,
  toggleMaterialActive,
  type Material,
} from '@/services/stock/materials';
import { useAuthStore } from '@/stores/auth.store';
import { useCanInputStock } from '@/stores/hak-akses';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { MaterialForm } from './MaterialForm';
import { MATERIAL_ROW_HEIGHT, MaterialRow } from './MaterialRow';

export function MaterialsTab({ head }: { head: TabHead }) {
  const materials = useQuery(allMaterialsQuery);
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const mayEdit = useAuthStore((state) => isSuperior(state.currentUser, state.permissions));
  const mayImport = useCanInputStock();
  const [typed, setTyped] = useState('');
  const [isImporting, setImporting] = useState(false);
  const [edited, setEdited] = useState<Material | 'new' | null>(null);
  const [doomed, setDoomed] = useState<Material | null>(null);
  const { act } = useAct();
  const shown = useSearch(materials.data, typed, matchesMenuSearch);
  const row = useCallback(
    (material: Material) => (
      <MaterialRow
        material={material}
        mayEdit={mayEdit}
        userId={userId}
        onEdit={() => setEdited(material)}
        onToggle={() => act(() => toggleMaterialActive(material.id, userId))}
        onDelete={() => setDoomed(material)}
      />
    ),
    [mayEdit, userId, act],
  );
  return (
    <TabScreen
      head={head}
      footer={
        (mayImport || mayEdit) && (
          <>
            {mayImport && (
              <Button
                onClick={() => setImporting(true)}
                className="max-tegak:px-3"
                icon={<FileSpreadsheet className="size-5.5 shrink-0 max-tegak:hidden" aria-hidden />}
              >
                Impor Excel
              </Button>
            )}
            {mayEdit && <AddButton label="Tambah Bahan Baku" onClick={() => setEdited('new')} />}
          </>
        )
      }
    >
      {mayEdit ? (
        <OwnerDecides />
      ) : (
        <Notice>
          Data bahan baku diatur owner atau manajer. Catat stok masuk, keluar dan opname di tab Stok.
        </Notice>
      )}
      {materials.data && materials.data.length > 0 && (
        <div className="flex items-center gap-3">
          <SearchField
            className="flex-1"
            label="Cari bahan baku"
            placeholder="Cari"
            value={typed}
            onChange={setTyped}
          />
          <p className="shrink-0 text-label text-tinta-2">{materials.data.length} bahan baku</p>
        </div>
      )}
      <QueryView
        query={materials}
        shown={shown}
        empty={
          materials.data?.length ? (
            'Tidak ada bahan yang cocok.'
          ) : (
            <EmptyState
              title="Belum ada bahan baku"
              message="Tambahkan bahan baku menggunakan tombol di bawah."
            />
          )
        }
      >
        {(rows) => (
          <Panel flush>
            <LongList
              label="Bahan baku"
              rows={rows}
              rowKey={({ id }) => id}
              rowHeight={MATERIAL_ROW_HEIGHT}
              row={row}
            />
          </Panel>
        )}
      </QueryView>
      {isImporting && <ImportDialog kind="bahan" userId={userId} onClose={() => setImporting(false)} />}
      {edited && <MaterialForm material={edited === 'new' ? null : edited} onClose={() => setEdited(null)} />}
      {doomed && (
        <ConfirmDialog
          danger
          title={`Hapus "${doomed.name}"?`}
          message="Stok harus 0."
          confirmLabel="Hapus"
          onConfirm={() => {
            setDoomed(null);
            act(() => deleteMaterial(doomed.id, userId));
          }}
          onCancel={() => setDoomed(null)}
        />
      )}
    </TabScreen>
  );
}
