import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { DateField } from '@/components/ui/DateField';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SaveBar } from '@/components/ui/SaveBar';
import { Screen } from '@/components/ui/Screen';
import { SelectField } from '@/components/ui/SelectField';
import { TextArea, TextField } from '@/components/ui/TextField';
import { showToast } from '@/components/ui/Toast';
import { useSave } from '@/components/use-save';
import { useStepBack } from '@/components/use-step-back';
import { expenseDateInputBounds } from '@/lib/cash/expense-date';
import { formatRupiah } from '@/lib/money/money';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { pathOf } from '@/lib/shell/screens';
import { formatDay, todayWib } from '@/lib/time';
import { allMaterialsQuery } from '@/services/stock/materials';
import { lastCountsQuery } from '@/services/stock/opname';
import { createPurchaseOrder } from '@/services/stock/purchases';
import { allSuppliersQuery } from '@/services/stock/suppliers';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useFormDraft } from '@/stores/drafts.store';
import { MaterialLines } from './MaterialLines';
import {
  countedSince,
  newPurchaseLine,
  purchaseInputOf,
  purchaseLineTotal,
  purchaseTotal,
  type PurchaseForm,
} from './purchase-form';
import { QuickSupplierDialog } from './QuickSupplierDialog';

/** It is owed until somebody records its payment, also where the goods were paid at the door. */
function savedText(total: number, mayPay: boolean): string {
  const saved = `Pembelian tersimpan, stoknya bertambah. ${formatRupiah(total)} tercatat sebagai hutang supplier.`;
  return mayPay ? `${saved} Sudah dibayar? Catat di Piutang & Hutang.` : saved;
}

/** What a supplier has delivered, as it stands on the invoice. */
export function PurchaseFormPage() {
  const stepBack = useStepBack();
  const leave = () => stepBack(pathOf('stock'));
  const user = useAuthStore((state) => state.currentUser);
  const allSuppliers = useQuery(allSuppliersQuery);
  const allMaterials = useQuery(allMaterialsQuery);
  const suppliers = (allSuppliers.data ?? []).filter(({ is_active: active }) => active === 1);
  const materials = (allMaterials.data ?? []).filter(({ is_active: active }) => active === 1);
  const [lines] = useState(() => [newPurchaseLine()]);
  // What was delivered to one outlet mustn't come into the stock of another.
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { form, isBegun, change, forget } = useFormDraft<PurchaseForm>(`pembelian:${outletId}`, {
    supplierId: '',
    purchaseDate: todayWib(),
    invoiceNumber: '',
    notes: '',
    lines,
  });
  const { data: counts } = useQuery(lastCountsQuery(outletId));
  const counted = counts ? countedSince(form, counts, todayWib()) : [];
  const [isAddingSupplier, setAddingSupplier] = useState(false);

  const saving = useSave(
    async () => createPurchaseOrder(purchaseInputOf(form, user?.id ?? '', user?.role === 'owner')),
    {
      fallback: 'Gagal menyimpan pembelian.',
      onDone: () => {
        forget();
        showToast(savedText(purchaseTotal(form.lines), isOwnerOrManager(user?.role)));
        leave();
      },
    },
  );
  return (
    <Screen
      back={leave}
      aside={
        isBegun && (
          <Button size="sedang" kind="polos" disabled={saving.busy} onClick={forget}>
            Kosongkan
          </Button>
        )
      }
      footer={
        <div className="flex flex-1 flex-col gap-x-4 gap-y-2 tegak:flex-row tegak:items-center">
          <p className="flex shrink-0 items-baseline justify-between gap-3">
            Total Pembelian <Amount value={purchaseTotal(form.lines)} size="judul" />
          </p>
          <SaveBar
            label="Simpan Pembelian"
            busy={saving.busy}
            error={saving.error}
            save={() => saving.save()}
          />
        </div>
      }
    >
      <QueryView query={[allSuppliers, allMaterials]} loading={null} />
      <Panel title="Info Pembelian">
        <div className="grid grid-cols-1 items-start gap-4 tegak:grid-cols-2">
          <div className="flex items-end gap-2">
            <SelectField
              label="Supplier"
              className="min-w-0 flex-1"
              value={form.supplierId}
              onChange={(supplierId) => change({ supplierId })}
              options={[
                { value: '', label: '-- Pilih Supplier --' },
                ...suppliers.map(({ id, name }) => ({ value: id, label: name })),
              ]}
            />
            <Button size="sedang" onClick={() => setAddingSupplier(true)}>
              + Baru
            </Button>
          </div>
          <DateField
            label="Tanggal Pembelian"
            value={form.purchaseDate}
            onChange={(purchaseDate) => change({ purchaseDate })}
            {...expenseDateInputBounds(todayWib(), user?.role === 'owner')}
          />
          <TextField
            label="No. Nota / Faktur"
            placeholder="Opsional"
            autoComplete="off"
            value={form.invoiceNumber}
            onChange={(invoiceNumber) => change({ invoiceNumber })}
          />
          <TextArea label="Catatan" rows={2} value={form.notes} onChange={(notes) => change({ notes })} />
        </div>
      </Panel>
      <Panel title="Item Pembelian">
        <MaterialLines
          lines={form.lines}
          materials={materials}
          newLine={newPurchaseLine}
          onChange={(lines) => change({ lines })}
          onChoose={(materialId) => {
            const cost = Math.round(materials.find(({ id }) => id === materialId)?.cost ?? 0);
            return { unitCost: cost > 0 ? String(cost) : '' };
          }}
          more={(line, changeLine, unit) => (
            <RupiahInput
              label={unit ? `Harga per ${unit}` : 'Harga/Satuan'}
              value={line.unitCost}
              onChange={(unitCost) => changeLine({ unitCost })}
            />
          )}
          below={(line) => purchaseLineTotal(line) > 0 && `= ${formatRupiah(purchaseLineTotal(line))}`}
        />
        {counted.length > 0 && (
          <div className="mt-4">
            <Notice tone="awas">
              {materials
                .filter(({ id }) => counted.includes(id))
                .map(({ name }) => name)
                .join(', ')}{' '}
              sudah dihitung sejak {formatDay(form.purchaseDate)}. Yang waktu itu sudah ada di rak jadi
              tercatat dua kali: hitung lagi sesudah pembelian ini disimpan.
            </Notice>
          </div>
        )}
      </Panel>
      {isAddingSupplier && (
        <QuickSupplierDialog
          onClose={() => setAddingSupplier(false)}
          onCreated={(supplierId) => {
            change({ supplierId });
            setAddingSupplier(false);
          }}
        />
      )}
    </Screen>
  );
}
