import { useQuery } from '@tanstack/react-query';
import { ChevronDown } from 'lucide-react';
import { useScanner } from '@/components/scanner';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { Panel } from '@/components/ui/Panel';
import { SelectField } from '@/components/ui/SelectField';
import { TextArea, TextField } from '@/components/ui/TextField';
import { activeKitchensQuery } from '@/services/menu/kitchens';
import { MAX_BRAND, MAX_SHELF } from '@/services/menu/menu.service';
import { CategoryPicker } from './CategoryPicker';
import { showsBrandAndShelf, storedForm } from './product-form';
import type { ProductEditor } from './use-product-editor';

const MAX_CODE = 64;

export function ProductInfo({ editor }: { editor: ProductEditor }) {
  const { item, form, rules, user, edit } = editor;
  return (
    <Panel title="Info Produk" className="flex flex-col gap-3">
      {showsBrandAndShelf(form, storedForm(item)) && (
        <div className="grid grid-cols-2 gap-3">
          <TextField
            label="Merek"
            maxLength={MAX_BRAND}
            placeholder="Boleh dikosongkan"
            value={form.brand}
            onChange={(brand) => edit({ brand })}
          />
          <TextField
            label="Rak"
            maxLength={MAX_SHELF}
            placeholder="Misalnya A-3"
            value={form.shelf}
            onChange={(shelf) => edit({ shelf })}
          />
        </div>
      )}
      <TextField
        label="Nama Produk *"
        example="Nasi Goreng Spesial"
        autoFocus={!item}
        autoComplete="off"
        value={form.name}
        onChange={(name) => edit({ name })}
      />
      <TextArea
        label="Deskripsi"
        rows={3}
        placeholder="Deskripsi singkat (opsional)..."
        value={form.description}
        onChange={(description) => edit({ description })}
      />
      {rules.hasCodes && <ProductCode editor={editor} />}
      <CategoryPicker
        value={form.categoryId}
        userId={user?.id ?? null}
        onChange={(categoryId) => edit({ categoryId })}
      />
      <ChoiceRow
        kind="checkbox"
        checked={form.isAvailable}
        onSelect={() => edit({ isAvailable: !form.isAvailable })}
      >
        Tersedia (dapat dipesan)
      </ChoiceRow>
      <Charges editor={editor} />
      <KitchenChoice editor={editor} />
    </Panel>
  );
}

function ProductCode({ editor: { form, edit } }: { editor: ProductEditor }) {
  // Into another field, or behind the code that stands here, it would name no product.
  useScanner((sku) => edit({ sku }));
  return (
    <TextField
      label="Kode barang atau barcode"
      maxLength={MAX_CODE}
      autoCapitalize="none"
      autoCorrect="off"
      autoComplete="off"
      spellCheck={false}
      placeholder="Ketik atau pindai kodenya (opsional)"
      hint="Barang bisa dicari dan dimasukkan ke keranjang dengan memindai kode ini di kasir."
      value={form.sku}
      onChange={(sku) => edit({ sku })}
    />
  );
}

/** Folded: nearly everything that is sold is charged alike. */
function Charges({ editor: { form, edit } }: { editor: ProductEditor }) {
  const charges = [form.isTaxable && 'Kena pajak', form.isServiceCharged && 'Kena service charge'];
  return (
    <details className="group border-t border-garis">
      <summary className="flex min-h-14 list-none items-center gap-3 pt-1">
        <span className="min-w-0 flex-1">
          <span className="block font-tebal">Pajak &amp; Service</span>
          <span className="block text-label text-tinta-2">
            {charges.filter(Boolean).join(' · ') || 'Tidak kena keduanya'}
          </span>
        </span>
        <ChevronDown className="size-5 shrink-0 group-open:rotate-180" aria-hidden />
      </summary>
      <div className="flex flex-col gap-3 pt-2">
        <p className="text-label text-tinta-2">
          Tarifnya diatur sekali untuk outlet: di dashboard menu Pengaturan, atau di Pengaturan Outlet bila
          tablet tidak tersambung. Di sini hanya untuk mengecualikan produk yang memang tidak seharusnya kena,
          misalnya barang ritel/kemasan yang bukan jasa penyajian.
        </p>
        <ChoiceRow
          kind="checkbox"
          checked={form.isTaxable}
          onSelect={() => edit({ isTaxable: !form.isTaxable })}
        >
          Kena pajak
        </ChoiceRow>
        <ChoiceRow
          kind="checkbox"
          checked={form.isServiceCharged}
          onSelect={() => edit({ isServiceCharged: !form.isServiceCharged })}
        >
          Kena service charge
        </ChoiceRow>
      </div>
    </details>
  );
}

function KitchenChoice({ editor: { form, outlet, edit } }: { editor: ProductEditor }) {
  const { data: kitchens = [] } = useQuery(activeKitchensQuery(outlet?.id ?? ''));
  if (kitchens.length === 0) return null;
  const isListed = form.kitchenId === '' || kitchens.some(({ id }) => id === form.kitchenId);
  return (
    <SelectField
      label="Stasiun Dapur"
      hint="Menentukan layar dapur mana yang menerima pesanan ini. Dikosongkan = tampil di semua layar."
      options={[
        { value: '', label: '— Semua stasiun —' },
        ...kitchens.map(({ id, name }) => ({ value: id, label: name })),
        ...(isListed ? [] : [{ value: form.kitchenId, label: 'Stasiun sekarang (nonaktif)' }]),
      ]}
      value={form.kitchenId}
      onChange={(kitchenId) => edit({ kitchenId })}
    />
  );
}
