/*
 * Lists the ingredients stored for one menu item and offers a form below them to add another. A
 * deletion goes through useAct and an addition through useSave, and both call the recipe service
 * directly, without waiting for the product's own save button. The line being typed lives in
 * NewLine's state. It is also published through the pendingLine ref, so that whoever holds the ref
 * can run the same add function that the form's button runs.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { NumberField } from '@/components/ui/NumberField';
import { Panel } from '@/components/ui/Panel';
import { ResultLine } from '@/components/ui/ResultLine';
import { SelectField } from '@/components/ui/SelectField';
import { TextField } from '@/components/ui/TextField';
import { TrashSign } from '@/components/ui/TrashSign';
import { useAct } from '@/components/use-act';
import { useSave } from '@/components/use-save';
import { readAmount, typedAmountText } from '@/lib/money/quantity';
import { pathOf } from '@/lib/shell/screens';
import { allMaterialsQuery } from '@/services/stock/materials';
import { usePendingLine, type PendingLine } from './use-pending-line';
import { addRecipeLine, recipeQuery, revokeRecipeLine } from '@/services/stock/recipes';

/** What one portion takes from the stock. Every change counts at once. */
export function RecipeEditor({
  itemId,
  outletId,
  pendingLine,
}: {
  itemId: string;
  outletId: string;
  pendingLine: PendingLine;
}) {
  // Undefined until the first load ends, which is told apart from an empty list. The form below is
  // shown in either case.
  const { data: lines } = useQuery(recipeQuery(itemId));
  // One busy flag serves the whole list, so a running deletion disables the delete button of each
  // row.
  const { act, busy } = useAct();
  return (
    <Panel title="Resep / Bahan Baku">
      {!lines && <p className="text-tinta-2">Memuat resep...</p>}
      {lines?.length === 0 && <p className="text-tinta-2">Belum ada bahan baku. Tambahkan di bawah.</p>}
      <ul>
        {lines?.map((line) => (
          <li key={line.id} className="flex min-h-14 items-center gap-3 border-b border-garis">
            <span className="min-w-0 flex-1 wrap-anywhere">{line.material_name}</span>
            <span className="font-tebal">{typedAmountText(line)}</span>
            <IconButton
              label={`Hapus ${line.material_name}`}
              icon={<TrashSign />}
              disabled={busy}
              onClick={() => act(() => revokeRecipeLine(line.id))}
            />
          </li>
        ))}
      </ul>
      <NewLine itemId={itemId} outletId={outletId} pendingLine={pendingLine} />
    </Panel>
  );
}

/**
 * With no materials known to the stock, this shows a button to the stock screen instead of the
 * form.
 */
function NewLine({ itemId, outletId, pendingLine }: Parameters<typeof RecipeEditor>[0]) {
  const navigate = useNavigate();
  const { data: materials } = useQuery(allMaterialsQuery);
  const [materialId, setMaterialId] = useState('');
  const [amount, setAmount] = useState('');
  const [unit, setUnit] = useState('');
  // Shared by the submit button and the pending line. The fields are cleared only after the
  // service has succeeded, so a refused line stays as typed and can be corrected.
  const add = async () => {
    if (!materialId) throw new Error('Pilih bahan baku.');
    await addRecipeLine(itemId, materialId, readAmount(amount), unit, outletId);
    setMaterialId('');
    setAmount('');
    setUnit('');
  };
  // The unit alone doesn't count as a typed line. An amount without a material does, so running
  // the pending line then throws 'Pilih bahan baku.' instead of silently dropping the amount.
  usePendingLine(pendingLine, materialId || amount ? add : null);
  const adding = useSave(add);
  // Only a loaded, empty list leads here. While the materials load, the form appears with just its
  // placeholder option.
  if (materials?.length === 0) {
    return (
      <div className="mt-4 flex items-center justify-between gap-3">
        Bahan bakunya dicatat dulu di Inventori.
        <Button size="sedang" className="shrink-0" onClick={() => void navigate(pathOf('stock'))}>
          Buka Inventori
        </Button>
      </div>
    );
  }
  return (
    <form
      noValidate
      className="mt-4 flex flex-col gap-3"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page, losing what
        // was typed.
        event.preventDefault();
        adding.save();
      }}
    >
      <h3 className="font-tebal">Tambah Bahan</h3>
      {/* Above the button, which often stands at the lower edge of the screen. */}
      <ResultLine error={adding.error} />
      <div className="grid grid-cols-2 items-end gap-3 tegak:grid-cols-[minmax(0,2fr)_minmax(0,1fr)_minmax(0,1fr)_auto]">
        <SelectField
          className="max-tegak:col-span-2"
          label="Bahan baku"
          options={[
            { value: '', label: '— Pilih Bahan Baku —' },
            ...(materials ?? []).map((one) => ({ value: one.id, label: `${one.name} (${one.unit})` })),
          ]}
          value={materialId}
          onChange={(id) => {
            setMaterialId(id);
            // The unit follows the material: picking one that is listed in kg puts 'kg' in the
            // field, over whatever was typed there. It can still be changed afterwards, and going
            // back to the placeholder empties it.
            setUnit(materials?.find((one) => one.id === id)?.unit ?? '');
          }}
        />
        <NumberField label="Jumlah" placeholder="0" value={amount} onChange={setAmount} />
        <TextField
          label="Satuan"
          example="kg, pcs, ml"
          autoCapitalize="none"
          value={unit}
          onChange={setUnit}
        />
        <Button
          size="sedang"
          type="submit"
          className="max-tegak:col-span-2"
          busy={adding.busy && 'Menyimpan...'}
        >
          + Tambah Bahan
        </Button>
      </div>
    </form>
  );
}
