import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { OwnerDecides } from '@/components/OwnerDecides';
import { QueryView } from '@/components/QueryView';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { TextField } from '@/components/ui/TextField';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { useAct } from '@/components/use-act';
import { useSave } from '@/components/use-save';
import {
  addMaterialCategory,
  addMaterialUnit,
  allMaterialCategoriesQuery,
  allMaterialUnitsQuery,
  setMaterialCategoryActive,
  setMaterialUnitActive,
} from '@/services/stock/material-lists';
import { useAuthStore } from '@/stores/auth.store';

const LISTS = {
  satuan: {
    label: 'Satuan baru',
    placeholder: 'cth: kg, liter, pcs',
    add: addMaterialUnit,
    setActive: setMaterialUnitActive,
  },
  kategori: {
    label: 'Kategori baru',
    placeholder: 'cth: Bahan Basah',
    add: addMaterialCategory,
    setActive: setMaterialCategoryActive,
  },
};

const TABS = [
  { id: 'satuan', label: 'Satuan' },
  { id: 'kategori', label: 'Kategori' },
] as const;

export function UnitsCategoriesDialog({ onClose }: { onClose: () => void }) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const [tab, setTab] = useState<keyof typeof LISTS>('satuan');
  const { label, placeholder, add, setActive } = LISTS[tab];
  const units = useQuery(allMaterialUnitsQuery);
  const categories = useQuery(allMaterialCategoriesQuery);
  const [name, setName] = useState('');
  const adding = useSave(() => add(name, userId), { onDone: () => setName('') });
  const { act, busy } = useAct();
  return (
    <BottomSheet title="Master Bahan Baku" onClose={onClose}>
      <div className="flex flex-col gap-4">
        <SegmentedChoice
          label="Master Bahan Baku"
          options={TABS}
          value={tab}
          onChange={(next) => {
            setTab(next);
            adding.forget();
          }}
        />
        <form
          noValidate
          className="flex items-start gap-3"
          onSubmit={(event) => {
            event.preventDefault();
            if (name.trim()) adding.save();
          }}
        >
          <TextField
            label={label}
            hideLabel
            className="flex-1"
            placeholder={placeholder}
            autoComplete="off"
            error={adding.error}
            value={name}
            onChange={setName}
          />
          <Button size="sedang" kind="aksi" type="submit" disabled={!name.trim() || adding.busy || busy}>
            Tambah
          </Button>
        </form>
        <OwnerDecides />
        <QueryView
          query={tab === 'satuan' ? units : categories}
          rows={4}
          empty={<p className="text-tinta-2">Belum ada data.</p>}
        >
          {(rows) => (
            <ul>
              {rows.map((row) => {
                const isActive = row.is_active === 1;
                return (
                  <li key={row.id} className="flex min-h-14 items-center gap-3 border-b border-garis">
                    <span
                      className={`min-w-0 flex-1 wrap-anywhere ${isActive ? '' : 'text-tinta-2 line-through'}`}
                    >
                      {row.name}
                    </span>
                    <ToggleSwitch
                      label={`${row.name} aktif`}
                      hideLabel
                      checked={isActive}
                      disabled={busy}
                      onChange={(active) => act(() => setActive(row.id, active, userId))}
                    />
                  </li>
                );
              })}
            </ul>
          )}
        </QueryView>
        <p className="text-label text-tinta-2">
          Yang dinonaktifkan tidak muncul saat menambah bahan baru, tapi data bahan yang sudah memakainya
          tetap utuh.
        </p>
      </div>
    </BottomSheet>
  );
}
