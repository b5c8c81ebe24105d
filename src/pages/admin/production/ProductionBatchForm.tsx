/*
 * Collects the ingredients and the output of one production batch and stores it through
 * `createProductionBatch`. Three queries are gathered into `facts`, from which the unit choices,
 * the cost preview and the warnings are worked out again on each render. What is typed lives in a
 * draft per outlet, and `productionInputOf` turns it into stored values when the form is saved.
 * The warnings inform but do not block: the save button depends on `isProductionComplete` alone.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { DateField } from '@/components/ui/DateField';
import { FormSheet } from '@/components/ui/FormSheet';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { Notice } from '@/components/ui/Notice';
import { NumberField } from '@/components/ui/NumberField';
import { SelectField } from '@/components/ui/SelectField';
import { TextField } from '@/components/ui/TextField';
import { showToast } from '@/components/ui/Toast';
import { useSave } from '@/components/use-save';
import { todayWib } from '@/lib/time';
import { materialOptions } from '@/pages/admin/inventory/material-lines';
import { MaterialLines } from '@/pages/admin/inventory/MaterialLines';
import { materialCostsQuery } from '@/services/stock/material-cost';
import { allMaterialsQuery } from '@/services/stock/materials';
import { createProductionBatch } from '@/services/stock/production.service';
import { unitConversionsQuery } from '@/services/stock/unit-conversions';
import { useFormDraft } from '@/stores/drafts.store';
import {
  isProductionComplete,
  newProductionLine,
  previewCost,
  productionInputOf,
  unitNamesOf,
  type MaterialFacts,
  type ProductionForm,
} from './production-form';

/** What a kitchen has made, and of what. */
export function ProductionBatchForm({
  outletId,
  userId,
  connected,
  onClose,
}: {
  outletId: string;
  userId: string;
  connected: boolean;
  onClose: () => void;
}) {
  const materials = useQuery(allMaterialsQuery);
  const units = useQuery(unitConversionsQuery);
  const costs = useQuery(materialCostsQuery(outletId));
  // Empty lists and maps stand in until the queries answer, so the form can render at once.
  // Inactive materials are dropped here, which keeps them out of both pickers, the unit names and
  // the preview alike.
  const facts: MaterialFacts = {
    materials: (materials.data ?? []).filter((one) => one.is_active === 1),
    units: units.data ?? new Map(),
    costs: costs.data ?? new Map(),
  };
  // The initialiser runs once per mount, so the starting form holds the same first line on each
  // render instead of a newly made one.
  const [lines] = useState(() => [newProductionLine()]);
  // The outlet is part of the key, so a batch begun for one outlet does not turn up in the form of
  // another.
  const { form, isBegun, change, forget } = useFormDraft<ProductionForm>(`produksi:${outletId}`, {
    productionDate: todayWib(),
    lines,
    outputMaterialId: '',
    outputQty: '',
    notes: '',
  });
  // `productionInputOf` is called inside the async function, so a sentence it throws about missing
  // or unreadable input becomes a rejection that `useSave` can show, rather than an error in the
  // click handler.
  const saving = useSave(async () => createProductionBatch(productionInputOf(form, outletId, userId)), {
    fallback: 'Gagal menyimpan',
    onDone: () => {
      // The draft has to go once the batch is stored. Left in place, the same batch would be
      // waiting when the form is next opened and could be saved twice.
      forget();
      showToast('Batch produksi tersimpan');
      onClose();
    },
  });

  // Without a connection no material is marked, since there is no approval to wait for. The same
  // test feeds the note in the pickers and the warning further down, so the two agree.
  const isUnknown = (material: { dikenal_pusat: number }) => connected && material.dikenal_pusat === 0;
  const offered = facts.materials.map((material) => ({
    ...material,
    note: isUnknown(material) ? 'menunggu pusat' : undefined,
  }));
  // For display only; `productionInputOf` passes no cost on. A quantity of 2 in a unit with factor
  // 1000, at a cost of 12 per own unit, adds 2 × 1000 × 12 = 24000. With 8 made, `perUnit` is
  // 24000 / 8 = 3000. An output of 0 gives null, shown as a dash, which avoids a division by zero.
  const cost = previewCost(form, facts);
  // Undefined until an output material is chosen, so the quantity field has no unit before that.
  const output = facts.materials.find(({ id }) => id === form.outputMaterialId);
  return (
    <FormSheet
      keepsTyped
      title="Batch Produksi"
      saveLabel="Simpan Batch"
      disabled={!isProductionComplete(form)}
      saving={saving}
      onClose={onClose}
    >
      <QueryView query={[materials, units, costs]} loading={null} />
      <section>
        <h3 className="mb-2 font-tebal">Bahan dipakai</h3>
        <MaterialLines
          ownUnits
          lines={form.lines}
          materials={offered}
          newLine={newProductionLine}
          onChange={(lines) => change({ lines })}
          onChoose={(materialId) => ({ unit: unitNamesOf(materialId, facts)[0] ?? '' })}
          more={(line, changeLine) => {
            // Empty while no material is chosen or the materials are still loading. The select is
            // then disabled and offers one blank option labelled `satuan`, which matches the empty
            // unit of a new line. Choosing a material fills in its own unit, the first of these
            // names.
            const names = unitNamesOf(line.materialId, facts);
            return (
              <SelectField
                label="Satuan"
                value={line.unit}
                disabled={names.length === 0}
                onChange={(unit) => changeLine({ unit })}
                options={(names.length > 0 ? names : ['']).map((name) => ({
                  value: name,
                  label: name || 'satuan',
                }))}
              />
            );
          }}
        />
      </section>
      <section className="flex flex-col gap-3">
        <h3 className="font-tebal">Hasil produksi</h3>
        <div className="grid items-end gap-3 tegak:grid-cols-[minmax(0,2fr)_minmax(0,1fr)]">
          <SelectField
            label="Bahan hasil"
            value={form.outputMaterialId}
            onChange={(outputMaterialId) => change({ outputMaterialId })}
            options={materialOptions(offered, '— pilih bahan hasil —')}
          />
          <NumberField
            label="Jumlah hasil"
            placeholder="0"
            unit={output?.unit}
            value={form.outputQty}
            onChange={(outputQty) => change({ outputQty })}
          />
        </div>
        <p className="text-label text-tinta-2">
          Bahan hasil harus sudah terdaftar di daftar bahan baku. Kalau belum ada, sebaiknya buat lewat
          dasbor: bahan yang dibuat di tablet baru dikenal pusat setelah owner menyetujuinya.
        </p>
      </section>
      <Warnings form={form} facts={facts} isUnknown={isUnknown} />
      <dl className="rounded-kartu bg-baki px-4 py-2">
        <LabelValueRow label="Total biaya bahan" value={<Amount value={Math.round(cost.total)} />} />
        <LabelValueRow
          label="HPP per unit hasil"
          value={cost.perUnit === null ? '—' : <Amount value={Math.round(cost.perUnit)} />}
        />
      </dl>
      <div className="grid gap-3 tegak:grid-cols-2">
        <DateField
          required
          label="Tanggal produksi"
          max={todayWib()}
          value={form.productionDate}
          onChange={(productionDate) => change({ productionDate })}
        />
        <TextField
          label="Catatan (opsional)"
          autoComplete="off"
          value={form.notes}
          onChange={(notes) => change({ notes })}
        />
      </div>
      {isBegun && (
        <Button size="sedang" kind="polos" disabled={saving.busy} onClick={forget}>
          Kosongkan
        </Button>
      )}
    </FormSheet>
  );
}

/**
 * Names the materials that deserve a second look before saving. Each list is joined into one
 * string, and an empty string hides its notice.
 */
function Warnings({
  form: { lines, outputMaterialId },
  facts: { materials, costs },
  isUnknown,
}: {
  form: ProductionForm;
  facts: MaterialFacts;
  isUnknown: (material: MaterialFacts['materials'][number]) => boolean;
}) {
  // A line counts once a quantity is typed, so a material that was merely picked raises no warning
  // yet. The set also keeps a material used on two lines from mattering twice.
  const used = new Set(lines.filter(({ qty }) => qty.trim()).map(({ materialId }) => materialId));
  const namesOf = (matches: (material: MaterialFacts['materials'][number]) => boolean) =>
    materials
      .filter(matches)
      .map(({ name }) => name)
      .join(', ');
  // The output material is checked as soon as it is chosen, with or without a quantity, because
  // the batch refers to it just as it does to the ingredients.
  const unknown = namesOf((one) => (used.has(one.id) || one.id === outputMaterialId) && isUnknown(one));
  // A missing cost and a stored 0 are treated alike, since the preview reckons both as Rp 0. The
  // output material is left out: its cost follows from the batch and is not an input to it.
  const unpriced = namesOf(({ id }) => used.has(id) && !((costs.get(id) ?? 0) > 0));
  return (
    <>
      {unknown && (
        <Notice tone="awas">
          {unknown} belum ada di pusat. Batch tetap tersimpan dan stok di perangkat ini langsung bergerak,
          tetapi batch baru terkirim ke pusat setelah owner menyetujui bahannya di dasbor.
        </Notice>
      )}
      {unpriced && (
        <Notice tone="awas">
          Belum ada harga untuk {unpriced}, jadi dihitung Rp 0 di biaya batch. Kalau memang gratis, misalnya
          air, abaikan saja. Kalau lupa diisi, isi dulu harganya di Inventori supaya biaya batch benar.
        </Notice>
      )}
    </>
  );
}
