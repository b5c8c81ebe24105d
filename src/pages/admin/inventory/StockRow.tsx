import { Plus } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { StateTag } from '@/components/ui/StateTag';
import { formatQtyUnit } from '@/lib/money/quantity';
import type { MaterialStockRow } from '@/services/stock/stock';

export const STOCK_ROW_HEIGHT = 88;

/** A material without a minimum is never low. */
export function isLow({ min_stock: minimum, quantity }: MaterialStockRow): boolean {
  return minimum > 0 && quantity <= minimum;
}

export function StockRow({ stock, onMove }: { stock: MaterialStockRow; onMove: () => void }) {
  const { name, unit, quantity, min_stock: minimum } = stock;
  const low = isLow(stock);
  const isEmpty = low && quantity <= 0;
  const share = Math.max(0, Math.min(100, Math.round((quantity / minimum) * 100)));
  return (
    <div className="flex h-full items-center gap-3 pr-3 pl-4">
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <span className="font-tegas wrap-anywhere tegak:truncate">{name}</span>
          {low && <StateTag state={isEmpty ? 'bahaya' : 'awas'}>{isEmpty ? 'HABIS' : 'Menipis'}</StateTag>}
        </p>
        <p className="flex flex-wrap items-baseline gap-x-3 text-label text-tinta-2 tegak:flex-nowrap">
          <span className={`text-isi font-tebal ${low ? 'text-bahaya' : 'text-tinta'}`}>
            {formatQtyUnit(quantity, unit)}
          </span>
          <span className="tegak:truncate">Min: {formatQtyUnit(minimum, unit)}</span>
        </p>
        {minimum > 0 && (
          <div className="mt-1 h-1.5 max-w-100 overflow-hidden rounded-bulat bg-baki">
            <div
              className={`h-full rounded-bulat ${isEmpty ? 'bg-bahaya' : low ? 'bg-awas' : 'bg-baik'}`}
              style={{ width: `${share}%` }}
            />
          </div>
        )}
      </div>
      <Button
        size="sedang"
        className="shrink-0 max-tegak:hidden"
        aria-label={`Input mutasi ${name}`}
        onClick={onMove}
      >
        + Input Mutasi
      </Button>
      <IconButton
        label={`Input mutasi ${name}`}
        icon={<Plus />}
        className="inset-ring inset-ring-garis-kuat tegak:hidden"
        onClick={onMove}
      />
    </div>
  );
}
