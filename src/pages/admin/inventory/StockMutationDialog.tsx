import { useState } from 'react';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { FormSheet } from '@/components/ui/FormSheet';
import { NumberField } from '@/components/ui/NumberField';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { SelectField } from '@/components/ui/SelectField';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { formatQtyUnit, parseDecimal, unclearAmount } from '@/lib/money/quantity';
import { recordStockMutation, type MaterialStockRow } from '@/services/stock/stock';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';

/** Without a direction of its own, the user says whether stock comes or goes. */
const STOCK_MUTATION_REASONS = {
  adjustment: { label: 'Penyesuaian', alwaysOut: false, needsNote: true },
  spoilage: { label: 'Kerusakan / Expired', alwaysOut: true, needsNote: true },
  opname: { label: 'Opname Fisik', alwaysOut: false, needsNote: false },
  order_deduct: { label: 'Penjualan Manual', alwaysOut: true, needsNote: false },
};
type Reason = keyof typeof STOCK_MUTATION_REASONS;

const REASON_OPTIONS = [
  { value: 'purchase' as const, label: 'Pembelian (dari Supplier)' },
  ...(Object.keys(STOCK_MUTATION_REASONS) as Reason[]).map((value) => ({
    value,
    label: STOCK_MUTATION_REASONS[value].label,
  })),
];

const DIRECTIONS = [
  { id: 'in', label: '+ Tambah' },
  { id: 'out', label: '− Kurangi' },
] as const;

/** A movement of one material that no sale, purchase or count has caused. */
export function StockMutationDialog({
  material,
  onPurchases,
  onClose,
}: {
  material: MaterialStockRow;
  onPurchases: () => void;
  onClose: () => void;
}) {
  const { id, name, unit, quantity: stock } = material;
  const userId = useAuthStore((state) => state.currentUser?.id);
  const outletId = useAppStore((state) => state.outlet?.id);
  const [reason, setReason] = useState<Reason | 'purchase'>('adjustment');
  const [direction, setDirection] = useState<'in' | 'out'>('in');
  const [amount, setAmount] = useState('');
  const [notes, setNotes] = useState('');
  /** What would leave the stock below zero, until that is confirmed. */
  const [doubtful, setDoubtful] = useState<number | null>(null);
  const rule = reason === 'purchase' ? null : STOCK_MUTATION_REASONS[reason];

  const saving = useSave(
    async (isConfirmed: boolean) => {
      if (!rule) return false;
      const unclear = unclearAmount(amount);
      if (unclear) throw new Error(unclear);
      const typed = parseDecimal(amount);
      if (!typed) throw new Error('Masukkan qty yang valid (> 0).');
      if (rule.needsNote && !notes.trim()) throw new Error('Keterangan wajib diisi untuk alasan ini.');
      if (!userId) throw new Error('User tidak ditemukan.');
      const quantity = rule.alwaysOut || direction === 'out' ? -typed : typed;
      if (stock + quantity < 0 && !isConfirmed) {
        setDoubtful(stock + quantity);
        return false;
      }
      await recordStockMutation({
        materialId: id,
        type: reason,
        quantity,
        notes: notes.trim() || null,
        userId,
        outletId,
      });
      return true;
    },
    { fallback: 'Gagal menyimpan mutasi stok.', onDone: (isStored) => isStored && onClose() },
  );
  return (
    <>
      <FormSheet
        size="small"
        title="Input Mutasi Stok"
        saveLabel={rule ? 'Simpan Mutasi' : 'Ke Tab Pembelian →'}
        saving={{
          save: rule ? () => saving.save(false) : onPurchases,
          busy: saving.busy,
          error: rule && saving.error,
        }}
        onClose={onClose}
      >
        <div className="rounded-tombol bg-baki px-4 py-3">
          <p className="font-tebal wrap-anywhere">{name}</p>
          <p className="text-label text-tinta-2">Stok saat ini: {formatQtyUnit(stock, unit)}</p>
        </div>
        <SelectField label="Alasan Mutasi" value={reason} onChange={setReason} options={REASON_OPTIONS} />
        {!rule && (
          <p className="text-label">
            Gunakan menu Pembelian untuk mencatat stok dari supplier agar harga beli dan riwayat PO tersimpan
            dengan benar.
          </p>
        )}
        {rule && (
          <>
            {rule.alwaysOut ? (
              <p className="text-label font-tegas text-awas">Alasan ini selalu mengurangi stok.</p>
            ) : (
              <SegmentedChoice label="Arah" options={DIRECTIONS} value={direction} onChange={setDirection} />
            )}
            <NumberField
              label={`Jumlah (${unit})`}
              placeholder={`Masukkan qty dalam ${unit}`}
              value={amount}
              onChange={setAmount}
            />
            <TextField
              label={rule.needsNote ? 'Keterangan *' : 'Keterangan (opsional)'}
              autoComplete="off"
              value={notes}
              onChange={setNotes}
            />
          </>
        )}
      </FormSheet>
      {doubtful !== null && (
        <ConfirmDialog
          title="Stok akan minus"
          message={`Stok ${name} akan menjadi ${formatQtyUnit(doubtful, unit)} (minus). Catatan stok saat ini ${formatQtyUnit(stock, unit)}. Tetap catat?`}
          confirmLabel="Ya, catat"
          onConfirm={() => {
            setDoubtful(null);
            saving.save(true);
          }}
          onCancel={() => setDoubtful(null)}
        />
      )}
    </>
  );
}
