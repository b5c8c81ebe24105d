import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { OwnerDecides } from '@/components/OwnerDecides';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { TextField } from '@/components/ui/TextField';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { useAct } from '@/components/use-act';
import { useSave } from '@/components/use-save';
import {
  allExpenseCategoriesQuery,
  saveExpenseCategory,
  setExpenseCategoryActive,
} from '@/services/cash/expense-categories';

export function ExpenseCategoriesSheet({ outletId, onClose }: { outletId: string; onClose: () => void }) {
  const { data: categories } = useQuery(allExpenseCategoriesQuery(outletId));
  const [name, setName] = useState('');
  const adding = useSave(() => saveExpenseCategory({ outletId, name }), { onDone: () => setName('') });
  const { act, busy } = useAct();
  return (
    <BottomSheet title="Kategori Biaya" onClose={onClose}>
      <div className="flex flex-col gap-4">
        <form
          className="flex items-end gap-3"
          noValidate
          onSubmit={(event) => {
            event.preventDefault();
            if (name.trim()) adding.save();
          }}
        >
          <div className="min-w-0 flex-1">
            <TextField
              label="Kategori baru"
              placeholder="Nama kategori baru"
              error={adding.error}
              value={name}
              onChange={setName}
            />
          </div>
          <Button type="submit" disabled={!name.trim() || adding.busy}>
            Tambah
          </Button>
        </form>
        <OwnerDecides />
        {categories?.length === 0 && <p className="text-tinta-2">Belum ada kategori.</p>}
        <ul className="divide-y divide-garis">
          {categories?.map(({ id, name: title, is_active: active }) => (
            <li key={id} className={active === 1 ? '' : 'text-tinta-2 line-through'}>
              <ToggleSwitch
                label={title}
                checked={active === 1}
                disabled={busy}
                onChange={(on) => act(() => setExpenseCategoryActive(id, on))}
              />
            </li>
          ))}
        </ul>
        <p className="text-label text-tinta-2">
          Kategori yang dinonaktifkan tidak muncul saat mencatat biaya baru, tapi catatan lama tetap utuh dan
          tetap terhitung di laporan.
        </p>
      </div>
    </BottomSheet>
  );
}
