import { MoreMenu } from '@/components/ui/MoreMenu';
import { StateTag } from '@/components/ui/StateTag';
import { formatRupiah } from '@/lib/money/money';
import { formatQtyUnit } from '@/lib/money/quantity';
import type { Material } from '@/services/stock/materials';
import { MinimumStock } from './MinimumStock';

export const MATERIAL_ROW_HEIGHT = 80;

/** Where the central server has the price from by which it counts the material. */
const PRICE_ORIGINS: Partial<Record<string, string>> = {
  'rumus-produksi': ' (dari rumus produksi)',
  'produksi-terakhir': ' (dari batch produksi terakhir)',
  'standar-outlet': ' (harga standar)',
  'standar-global': ' (harga standar)',
};

export function MaterialRow({
  material,
  mayEdit,
  userId,
  onEdit,
  onToggle,
  onDelete,
}: {
  material: Material;
  mayEdit: boolean;
  userId: string;
  onEdit: () => void;
  onToggle: () => void;
  onDelete: () => void;
}) {
  const { name, unit, cost, min_stock, harga_efektif: effective, asal_harga: origin } = material;
  const isActive = material.is_active === 1;
  const hasOwnPrice = effective !== null && Math.round(effective) !== Math.round(cost);
  return (
    <div className={`flex h-full items-center gap-2 pr-2 pl-4 ${isActive ? '' : 'text-tinta-2'}`}>
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <span className="font-tegas wrap-anywhere tegak:truncate">{name}</span>
          {!isActive && <StateTag state="kosong">Nonaktif</StateTag>}
        </p>
        <p className="text-label text-tinta-2 tegak:truncate">
          Harga beli: {formatRupiah(cost)} / {unit}
        </p>
        {hasOwnPrice && (
          <p className="text-label text-tinta-2 tegak:truncate">
            Harga untuk HPP: {formatRupiah(effective)} / {unit}
            {PRICE_ORIGINS[origin ?? '']}
          </p>
        )}
      </div>
      {mayEdit ? (
        <MinimumStock material={material} userId={userId} />
      ) : (
        <p className="shrink-0 text-right text-label">
          <span className="block text-tinta-2">Min. stok:</span>
          {formatQtyUnit(min_stock, unit)}
        </p>
      )}
      {mayEdit && (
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
      )}
    </div>
  );
}
