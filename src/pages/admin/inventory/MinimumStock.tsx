import { useRef, useState } from 'react';
import { NumberField } from '@/components/ui/NumberField';
import { showToast } from '@/components/ui/Toast';
import { useAct } from '@/components/use-act';
import { formatQty, formatQtyUnit, parseDecimal } from '@/lib/money/quantity';
import { setMaterialMinStock, type Material } from '@/services/stock/materials';

const SAVE_AFTER_MS = 500;

/** Changed where it stands. A pause in typing saves it, whether or not the field is left meanwhile. */
export function MinimumStock({ material, userId }: { material: Material; userId: string }) {
  const { id, name, unit } = material;
  const stored = formatQty(material.min_stock);
  const [isOpen, setOpen] = useState(false);
  /** Shown until it is stored. */
  const [typed, setTyped] = useState<string | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const { act } = useAct();

  const type = (text: string) => {
    setTyped(text);
    clearTimeout(timer.current);
    const value = parseDecimal(text);
    if (value === null) return;
    timer.current = setTimeout(() => {
      act(() =>
        setMaterialMinStock(id, value, userId).finally(() => setTyped((now) => (now === text ? null : now))),
      );
    }, SAVE_AFTER_MS);
  };
  const close = () => {
    setOpen(false);
    if (typed === null || parseDecimal(typed) !== null) return;
    setTyped(null);
    if (typed.trim()) showToast('Stok minimum diisi angka, misalnya 1250 atau 2,5.', { failed: true });
  };

  if (isOpen) {
    return (
      <NumberField
        className="w-32 shrink-0"
        label={`Stok minimum ${name}`}
        hideLabel
        autoFocus
        unit={unit}
        value={typed ?? stored}
        onChange={type}
        onBlur={close}
      />
    );
  }
  return (
    <button
      type="button"
      aria-label={`Ubah stok minimum ${name}`}
      onClick={() => setOpen(true)}
      className="min-h-12 shrink-0 rounded-tombol px-2 text-right text-label active:bg-baki"
    >
      <span className="block text-tinta-2">Min. stok:</span>
      <span className="font-tegas underline decoration-dotted underline-offset-4">
        {formatQtyUnit(parseDecimal(typed ?? '') ?? material.min_stock, unit)}
      </span>
    </button>
  );
}
