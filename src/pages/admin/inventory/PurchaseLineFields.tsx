import { Trash2 } from 'lucide-react';
import { IconButton } from '@/components/ui/IconButton';
import { NumberField } from '@/components/ui/NumberField';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SelectField } from '@/components/ui/SelectField';
import { formatRupiah } from '@/lib/money/money';
import type { Material } from '@/services/stock/materials';
import { purchaseLineTotal, type PurchaseLine } from './purchase-form';

export function PurchaseLineFields({
  line,
  place,
  materials,
  onChange,
  onRemove,
}: {
  line: PurchaseLine;
  place: number;
  materials: readonly Material[];
  onChange: (changes: Partial<PurchaseLine>) => void;
  /** None for the last one that is left. */
  onRemove?: () => void;
}) {
  const unit = materials.find(({ id }) => id === line.materialId)?.unit;
  const total = purchaseLineTotal(line);
  const choose = (materialId: string) => {
    const cost = Math.round(materials.find(({ id }) => id === materialId)?.cost ?? 0);
    onChange({ materialId, unitCost: cost > 0 ? String(cost) : '' });
  };
  return (
    <li className="border-b border-garis py-4 first:pt-0">
      <div className="grid grid-cols-2 items-end gap-3 tegak:grid-cols-[minmax(0,2fr)_minmax(0,1fr)_minmax(0,1fr)_auto]">
        <SelectField
          className="max-tegak:col-span-2"
          label={`Bahan Baku ${place}`}
          value={line.materialId}
          onChange={choose}
          options={[
            { value: '', label: '-- Pilih Bahan Baku --' },
            ...materials.map((one) => ({ value: one.id, label: `${one.name} (${one.unit})` })),
          ]}
        />
        <NumberField
          label="Qty"
          placeholder="0"
          unit={unit}
          value={line.qty}
          onChange={(qty) => onChange({ qty })}
        />
        <RupiahInput
          label={unit ? `Harga per ${unit}` : 'Harga/Satuan'}
          value={line.unitCost}
          onChange={(unitCost) => onChange({ unitCost })}
        />
        <IconButton
          label={`Hapus baris ${place}`}
          icon={<Trash2 />}
          className="max-tegak:hidden"
          disabled={!onRemove}
          onClick={onRemove}
        />
      </div>
      <div className="mt-1 flex min-h-6 items-center justify-between tegak:justify-end tegak:pr-15">
        <span className="font-tegas">{total > 0 && `= ${formatRupiah(total)}`}</span>
        {onRemove && (
          <button
            type="button"
            className="min-h-12 rounded-tombol px-2 text-label font-tegas text-bahaya active:bg-baki tegak:hidden"
            onClick={onRemove}
          >
            Hapus baris
          </button>
        )}
      </div>
    </li>
  );
}
