import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { OwnerDecides } from '@/components/OwnerDecides';
import { QueryView } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { ListRow } from '@/components/ui/ListRow';
import { LongList } from '@/components/ui/LongList';
import { MoreMenu } from '@/components/ui/MoreMenu';
import { Panel } from '@/components/ui/Panel';
import { EmptyState } from '@/components/ui/StateMessage';
import { StateTag } from '@/components/ui/StateTag';
import { useAct } from '@/components/use-act';
import {
  allSuppliersQuery,
  deleteSupplier,
  toggleSupplierActive,
  type Supplier,
} from '@/services/stock/suppliers';
import { useAuthStore } from '@/stores/auth.store';
import { useHasPermission } from '@/stores/hak-akses';
import { rowHint } from '@/pages/admin/row-hint';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { SupplierDetail } from './SupplierDetail';
import { SupplierForm } from './SupplierForm';

export function SuppliersTab({ head }: { head: TabHead }) {
  const mayPurchase = useHasPermission('can_input_purchase');
  if (mayPurchase) return <Suppliers head={head} />;
  return (
    <TabScreen head={head}>
      <EmptyState message="Tidak punya akses ke Tab Supplier." />
    </TabScreen>
  );
}

function Suppliers({ head }: { head: TabHead }) {
  const suppliers = useQuery(allSuppliersQuery);
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const [openedId, setOpenedId] = useState<string | null>(null);
  const [edited, setEdited] = useState<Supplier | 'new' | null>(null);
  const [doomed, setDoomed] = useState<Supplier | null>(null);
  const { act } = useAct();
  const opened = suppliers.data?.find(({ id }) => id === openedId);
  return (
    <TabScreen
      head={head}
      beside={rowHint('Ketuk satu supplier untuk melihat riwayat pembeliannya.', suppliers.data, {
        isOpened: Boolean(opened),
      })}
      footer={<AddButton label="Tambah Supplier" onClick={() => setEdited('new')} />}
    >
      <OwnerDecides />
      <QueryView
        query={suppliers}
        empty="Belum ada supplier. Tambahkan yang pertama sebelum mencatat pembelian."
      >
        {(rows) => (
          <>
            <p className="text-label text-tinta-2">{rows.length} supplier</p>
            <Panel flush>
              <LongList
                label="Supplier"
                rows={rows}
                rowKey={({ id }) => id}
                row={(supplier) => (
                  <SupplierRow
                    supplier={supplier}
                    selected={supplier.id === openedId}
                    onOpen={() => setOpenedId(supplier.id === openedId ? null : supplier.id)}
                    onEdit={() => setEdited(supplier)}
                    onToggle={() => act(() => toggleSupplierActive(supplier.id, userId))}
                    onDelete={() => setDoomed(supplier)}
                  />
                )}
              />
            </Panel>
          </>
        )}
      </QueryView>
      {opened && <SupplierDetail key={opened.id} supplier={opened} onClose={() => setOpenedId(null)} />}
      {edited && <SupplierForm supplier={edited === 'new' ? null : edited} onClose={() => setEdited(null)} />}
      {doomed && (
        <ConfirmDialog
          danger
          title={`Hapus supplier "${doomed.name}"?`}
          message="Yang sudah punya riwayat pembelian hanya bisa dinonaktifkan."
          confirmLabel="Hapus"
          onConfirm={() => {
            setDoomed(null);
            act(() => deleteSupplier(doomed.id, userId));
          }}
          onCancel={() => setDoomed(null)}
        />
      )}
    </TabScreen>
  );
}

function SupplierRow({
  supplier: { name, phone, email, is_active },
  selected,
  onOpen,
  onEdit,
  onToggle,
  onDelete,
}: {
  supplier: Supplier;
  selected: boolean;
  onOpen: () => void;
  onEdit: () => void;
  onToggle: () => void;
  onDelete: () => void;
}) {
  const isActive = is_active === 1;
  return (
    <div className={`flex items-center pr-2 ${selected ? 'bg-pilih-muda' : ''}`}>
      <div className="min-w-0 flex-1">
        <ListRow
          selected={selected}
          onClick={onOpen}
          title={<span className={isActive ? '' : 'text-tinta-2'}>{name}</span>}
          tag={!isActive && <StateTag state="kosong">Nonaktif</StateTag>}
          detail={`${phone || '—'} · ${email || '—'}`}
        />
      </div>
      <MoreMenu
        label={`Pilihan untuk ${name}`}
        groups={[
          [
            { id: 'ubah', label: 'Edit', onSelect: onEdit },
            { id: 'status', label: isActive ? 'Nonaktifkan' : 'Aktifkan', onSelect: onToggle },
            { id: 'hapus', label: 'Hapus', danger: true, onSelect: onDelete },
          ],
        ]}
      />
    </div>
  );
}
