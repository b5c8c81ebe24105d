import { useDeferredValue, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { FormSheet } from '@/components/ui/FormSheet';
import { LongList } from '@/components/ui/LongList';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { NumberField } from '@/components/ui/NumberField';
import { Notice } from '@/components/ui/Notice';
import { SearchField, TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import {
  buildOpnameRows,
  filterOpnameRows,
  formatQtyId,
  opnameInputError,
  opnamePostItems,
  StokBergerak,
  summarizeOpname,
  type StockOpnameRow,
} from '@/lib/stock/opname-count';
import { formatDay, todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { postStockOpname, readStockToCount } from '@/services/stock/opname';
import type { MaterialStockRow } from '@/services/stock/stock';
import { useDraft } from '@/stores/drafts.store';

const ROW_HEIGHT = 80;
const MAX_NOTE = 200;

interface Count {
  typed: Record<string, string>;
  /** What the stock said to whoever counted: what is sold afterwards is in no count. */
  seen: Record<string, number | undefined>;
  notes: string;
  /** What has moved since it was counted: nobody knows whether that still lay on the shelf. */
  moved?: readonly string[];
}
const NOTHING: Count = { typed: {}, seen: {}, notes: '' };

/** What stands on the shelf, typed beside what the stock says, and posted at once. */
export function StockOpnameDialog({
  stocks: opened,
  userId,
  outletId,
  onClose,
  onDone,
}: {
  stocks: MaterialStockRow[];
  userId: string;
  outletId: string;
  onClose: () => void;
  onDone: (message: string) => void;
}) {
  const [sesiId] = useState(newId);
  const [current, setCurrent] = useState(opened);
  // Counting takes an hour, in which somebody may need another screen.
  const [{ typed, seen, notes, moved = [] } = NOTHING, setCount, day] = useDraft<Count>(
    `opname:${outletId}`,
    {
      isLasting: true,
    },
  );
  const stocks = current.map((stock) => ({ ...stock, quantity: seen[stock.id] ?? stock.quantity }));
  const [search, setSearch] = useState('');
  const searched = useDeferredValue(search);
  const [step, setStep] = useState<'isi' | 'yakin' | 'buang'>('isi');
  const [problem, setProblem] = useState<string | null>(null);

  const rows = buildOpnameRows(stocks, typed);
  const uncertain = rows.filter(({ material_id: id, fisik }) => fisik !== null && moved.includes(id));
  const summary = summarizeOpname(rows);
  const posting = useSave(
    async () => {
      setStep('isi');
      try {
        return await postStockOpname({ sesiId, userId, outletId, notes, items: opnamePostItems(rows) });
      } catch (error) {
        if (error instanceof StokBergerak) {
          const now = await readStockToCount(userId, outletId);
          const counted = now.filter(({ id }) => typed[id]?.trim());
          const again = new Set([...moved, ...error.bahan.map(({ materialId }) => materialId)]);
          setCurrent([...now.filter(({ id }) => again.has(id)), ...now.filter(({ id }) => !again.has(id))]);
          setSearch('');
          setCount((before = NOTHING) => ({
            ...before,
            seen: Object.fromEntries(counted.map(({ id, quantity }) => [id, quantity])),
            moved: [...again],
          }));
        }
        throw error;
      }
    },
    {
      onDone: ({ berbeda, cocok }) => {
        setCount(() => undefined);
        onDone(`Opname tercatat: ${berbeda} bahan disesuaikan, ${cocok} cocok.`);
      },
    },
  );

  if (step === 'yakin') {
    return (
      <FormSheet
        isChoice
        title="Stok Opname"
        closeLabel="Kembali"
        saveLabel="Ya, Posting"
        saving={posting}
        onClose={() => setStep('isi')}
      >
        <p>
          Posting opname {summary.dihitung} bahan? Stok {summary.berbeda} bahan akan bergeser sebesar
          selisihnya dan tercatat atas nama Anda. Langkah ini tidak bisa diurungkan.
        </p>
        {uncertain.length > 0 && (
          <div className="mt-3">
            <Notice tone="awas">
              Belum dihitung lagi sejak stoknya berubah: {uncertain.map(({ nama }) => nama).join(', ')}. Yang
              terjual sesudah dihitung akan tercatat masih ada.
            </Notice>
          </div>
        )}
        <ul className="mt-3">
          {rows
            .filter(({ selisih }) => selisih)
            .map((row) => (
              <li
                key={row.material_id}
                className="flex min-h-12 items-center justify-between gap-4 border-b border-garis"
              >
                <span className="min-w-0 wrap-anywhere">{row.nama}</span>
                <Difference row={row} />
              </li>
            ))}
        </ul>
      </FormSheet>
    );
  }

  const found = filterOpnameRows(rows, searched);
  const isTouched = Object.values(typed).some((count) => count.trim());
  const next = () => {
    const refusal = opnameInputError(rows);
    setProblem(refusal);
    posting.forget();
    if (!refusal) setStep('yakin');
  };
  return (
    <FormSheet
      isChoice
      title="Stok Opname"
      closeLabel="Tutup"
      saveLabel="Lanjut"
      disabled={!isTouched}
      saving={{ save: next, busy: posting.busy, error: problem ?? posting.error }}
      note={`${summary.dihitung} bahan dihitung, ${summary.berbeda} berbeda: ${summary.lebih} lebih dan ${summary.kurang} kurang.`}
      onClose={() => (isTouched ? setStep('buang') : onClose())}
    >
      <div className="flex flex-col gap-3">
        <p className="text-label text-tinta-2">
          Isi hasil hitung bahan di rak. Bahan yang dikosongkan tidak dihitung. Hitung saat tidak ada
          penjualan yang sedang berjalan: bila stok tercatat berubah sebelum diposting, angkanya diperbarui
          dan perlu diperiksa lagi.
        </p>
        {day && day < todayWib() && (
          <Notice tone="awas">
            Melanjutkan hitungan {formatDay(day)}. Periksa lagi di rak sebelum diposting.
          </Notice>
        )}
        <SearchField label="Cari bahan" placeholder="Cari bahan" value={search} onChange={setSearch} />
        {found.length === 0 && (
          <p className="py-6 text-center text-tinta-2">
            {rows.length === 0 ? 'Belum ada bahan aktif.' : 'Tidak ada bahan yang cocok.'}
          </p>
        )}
        <LongList
          label="Hasil hitung"
          rows={found}
          rowKey={(row) => row.material_id}
          rowHeight={ROW_HEIGHT}
          row={(row) => (
            <CountRow
              row={row}
              isUncertain={uncertain.includes(row)}
              typed={typed[row.material_id] ?? ''}
              disabled={posting.busy}
              onType={(count) => {
                setProblem(null);
                posting.forget();
                setCount((before = NOTHING) => ({
                  ...before,
                  typed: { ...before.typed, [row.material_id]: count },
                  seen: { ...before.seen, [row.material_id]: count.trim() ? row.tercatat : undefined },
                  moved: before.moved?.filter((id) => id !== row.material_id),
                }));
              }}
            />
          )}
        />
        <TextField
          label="Catatan (opsional)"
          autoComplete="off"
          maxLength={MAX_NOTE}
          value={notes}
          onChange={(text) => setCount((before = NOTHING) => ({ ...before, notes: text }))}
        />
      </div>
      {step === 'buang' && (
        <ModalDialog
          aboveSheets
          title="Buang hasil hitung?"
          message="Hasil hitung yang sudah diisi belum diposting."
          closeLabel="Lanjut menghitung"
          onClose={() => setStep('isi')}
          footer={
            <Button
              kind="hapus"
              onClick={() => {
                setCount(() => undefined);
                onClose();
              }}
            >
              Ya, buang
            </Button>
          }
        />
      )}
    </FormSheet>
  );
}

function CountRow({
  row,
  isUncertain,
  typed,
  disabled,
  onType,
}: {
  row: StockOpnameRow;
  /** It has moved since it was counted. */
  isUncertain: boolean;
  typed: string;
  disabled: boolean;
  onType: (count: string) => void;
}) {
  const { nama, satuan, tercatat, fisik, selisih } = row;
  return (
    <div className="flex items-center gap-3">
      <div className="min-w-0 flex-1">
        <p className="line-clamp-2 leading-5 font-tegas">{nama}</p>
        <p className="text-label text-tinta-2">
          Tercatat {formatQtyId(tercatat)} {satuan}
          {selisih === 0 && ', cocok'}
          {selisih !== null && selisih !== 0 && (
            <>
              , selisih <Difference row={row} />
            </>
          )}
          {isUncertain && <span className="font-tebal text-awas">, hitung lagi</span>}
        </p>
      </div>
      <div className={`rounded-tombol ${fisik === 'invalid' ? 'inset-ring-2 inset-ring-bahaya' : ''}`}>
        <NumberField
          className="w-28 shrink-0"
          label={`Hasil hitung ${nama}`}
          hideLabel
          disabled={disabled}
          value={typed}
          onChange={onType}
        />
      </div>
    </div>
  );
}

function Difference({ row: { selisih, satuan } }: { row: StockOpnameRow }) {
  const difference = selisih ?? 0;
  return (
    <span className={`shrink-0 font-tebal ${difference > 0 ? 'text-baik' : 'text-bahaya'}`}>
      {difference > 0 && '+'}
      {formatQtyId(difference)} {satuan}
    </span>
  );
}
