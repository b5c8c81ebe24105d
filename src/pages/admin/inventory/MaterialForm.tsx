import { useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { FormSheet } from '@/components/ui/FormSheet';
import { NumberField } from '@/components/ui/NumberField';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SelectField } from '@/components/ui/SelectField';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { formatQty, parseDecimal } from '@/lib/money/quantity';
import {
  allMaterialUnitsQuery,
  materialCategoriesQuery,
  seedMaterialUnitsAndCategories,
} from '@/services/stock/material-lists';
import {
  createMaterial,
  materialUnitLockQuery,
  updateMaterial,
  type Material,
} from '@/services/stock/materials';
import { isSameUnit } from '@/services/stock/unit-conversions';
import { useAuthStore } from '@/stores/auth.store';
import { UnitsCategoriesDialog } from './UnitsCategoriesDialog';

export function MaterialForm({
  material,
  onClose,
}: {
  /** Null for a new one. */
  material: Material | null;
  onClose: () => void;
}) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const [initial] = useState({
    name: material?.name ?? '',
    unit: material?.unit ?? '',
    categoryId: material?.category_id ?? '',
    cost: material ? String(Math.round(material.cost)) : '',
    minimum: material ? formatQty(material.min_stock) : '',
  });
  const [form, setForm] = useState(initial);
  const change = (changes: Partial<typeof form>) => setForm((before) => ({ ...before, ...changes }));
  const [isListOpen, setListOpen] = useState(false);
  const { data: units = [] } = useQuery(allMaterialUnitsQuery);
  const { data: categories = [] } = useQuery(materialCategoriesQuery(initial.categoryId));
  useEffect(() => {
    seedMaterialUnitsAndCategories().catch(() => undefined);
  }, []);

  const saving = useSave(
    async () => {
      const name = form.name.trim();
      const unit = form.unit.trim();
      if (!name) throw new Error('Nama bahan baku wajib diisi.');
      if (!unit) throw new Error('Satuan wajib diisi.');
      const minimum = form.minimum.trim() ? parseDecimal(form.minimum) : 0;
      if (minimum === null) throw new Error('Stok minimum diisi angka, misalnya 1250 atau 2,5.');
      const values = {
        name,
        unit,
        category_id: form.categoryId || null,
        // Shown rounded: what nobody has touched keeps its fraction.
        cost: form.cost === initial.cost && material ? undefined : Number(form.cost),
        min_stock: form.minimum === initial.minimum && material ? undefined : minimum,
      };
      await (material ? updateMaterial(material.id, values, userId) : createMaterial(values, userId));
    },
    { onDone: onClose },
  );
  const { data: unitLock } = useQuery(materialUnitLockQuery(material?.id ?? ''));
  const activeUnits = units
    .filter(({ name, is_active: active }) => active === 1 && (!unitLock || isSameUnit(name, initial.unit)))
    .map(({ name }) => name);
  const isOldUnit = form.unit !== '' && !activeUnits.includes(form.unit);
  return (
    <FormSheet
      title={material ? 'Edit Bahan Baku' : 'Tambah Bahan Baku'}
      saveLabel={material ? 'Simpan' : 'Tambah'}
      saving={saving}
      onClose={onClose}
    >
      <TextField
        label="Nama"
        autoFocus={!material}
        autoComplete="off"
        placeholder="cth: Tepung Terigu"
        value={form.name}
        onChange={(name) => change({ name })}
      />
      <div className="grid items-end gap-4 tegak:grid-cols-2">
        <div className="flex items-end gap-2">
          <SelectField
            label="Satuan"
            className="flex-1"
            disabled={Boolean(unitLock) && activeUnits.length + Number(isOldUnit) < 2}
            value={form.unit}
            onChange={(unit) => change({ unit })}
            options={[
              ...(unitLock ? [] : [{ value: '', label: '— pilih satuan —' }]),
              ...(isOldUnit ? [{ value: form.unit, label: `${form.unit} (lama)` }] : []),
              ...activeUnits.map((name) => ({ value: name, label: name })),
            ]}
          />
          <Button size="sedang" kind="polos" onClick={() => setListOpen(true)}>
            Kelola daftar
          </Button>
        </div>
        {unitLock && (
          <p className="-mt-2 text-label text-tinta-2 tegak:order-1 tegak:col-span-full">{unitLock}</p>
        )}
        <SelectField
          label="Kategori"
          value={form.categoryId}
          onChange={(categoryId) => change({ categoryId })}
          options={[
            { value: '', label: '— tanpa kategori —' },
            ...categories
              .filter(({ id, is_active: active }) => active === 1 || id === form.categoryId)
              .map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
        <RupiahInput
          label="Harga Beli (Rp)"
          className="tegak:order-2"
          value={form.cost}
          onChange={(cost) => change({ cost })}
        />
        <NumberField
          label="Stok Minimum"
          className="tegak:order-2"
          placeholder="0"
          unit={form.unit}
          value={form.minimum}
          onChange={(minimum) => change({ minimum })}
        />
      </div>
      {isListOpen && <UnitsCategoriesDialog onClose={() => setListOpen(false)} />}
    </FormSheet>
  );
}
