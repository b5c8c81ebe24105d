/*
 * Edits cost, wanted profit and selling price of the product that `editor` holds; the panel has no
 * state of its own, and each field writes back through `edit`. Cost and percentage lead to a
 * proposed price, which is only displayed: the selling price stays a separate field that is typed
 * by hand. For a product already saved, the prices of its variants are listed under that field.
 */
import { useQuery } from '@tanstack/react-query';
import { Amount } from '@/components/ui/Amount';
import { NumberField } from '@/components/ui/NumberField';
import { Panel } from '@/components/ui/Panel';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { equivalentProfitPercent, MARGIN_MAX_PERCENT, priceFromHpp } from '@/lib/menu/selling-price';
import { formatRupiah } from '@/lib/money/money';
import { allVariantsQuery } from '@/services/menu/menu.queries';
import { profitPercentOf } from './product-form';
import type { ProductEditor } from './use-product-editor';

/**
 * The basis says what the percentage is taken of: the cost for markup, the selling price for
 * margin.
 */
const BASES = [
  { id: 'markup', label: 'Modal (markup)' },
  { id: 'margin', label: 'Harga jual (margin)' },
] as const;

/** What the product costs and sells for; cost and wanted profit together propose the price. */
export function PricePanel({ editor }: { editor: ProductEditor }) {
  const { form, edit } = editor;
  return (
    <Panel title="Harga & Margin" className="flex flex-col gap-3">
      <div className="grid grid-cols-2 gap-3">
        <CostField editor={editor} />
        <NumberField
          label="Margin %"
          placeholder="0"
          unit="%"
          value={form.profitPercent}
          onChange={(profitPercent) => edit({ profitPercent })}
        />
      </div>
      <div>
        <p className="mb-1 text-label text-tinta-2">Untung dihitung dari</p>
        <SegmentedChoice
          label="Untung dihitung dari"
          options={BASES}
          value={form.profitBasis}
          onChange={(profitBasis) => edit({ profitBasis })}
        />
      </div>
      <ProposedPrice editor={editor} />
      <RupiahInput
        label="Harga Jual *"
        hint={
          <>
            Isi manual atau gunakan kalkulator HPP+Margin di atas.
            {editor.item && <VariantPrices itemId={editor.item.id} />}
          </>
        }
        value={form.price}
        onChange={(price) => edit({ price })}
      />
    </Panel>
  );
}

/**
 * The cost can be typed unless something else determines it: the contents of a bundle, or a
 * recipe. Being a bundle is checked first, so `hpp_mode` doesn't matter for one. A product not
 * saved yet has no `item` and so never counts as costed by recipe.
 */
function CostField({ editor: { item, form, edit } }: { editor: ProductEditor }) {
  const isBundle = form.kind === 'paket';
  const isFromRecipe = !isBundle && item?.hpp_mode === 'resep';
  const name = form.kind === 'barang' ? 'Harga beli' : 'HPP (Harga Pokok)';
  const origin = isBundle
    ? ' — dihitung otomatis'
    : isFromRecipe
      ? form.kind === 'barang'
        ? ', dihitung pusat'
        : ' — dari resep'
      : '';
  // Gives the reason for the lock, and its presence also stretches the field over both columns.
  // Undefined leaves the field open to typing.
  const lockedBy = isBundle
    ? 'Dijumlahkan dari isi paket di bawah.'
    : isFromRecipe
      ? 'Dihitung pusat dari resep. Ubah lewat dasbor, di menu Menu → Resep & HPP.'
      : undefined;
  return (
    <RupiahInput
      label={`${name}${origin}`}
      className={lockedBy && 'col-span-full'}
      lockedBy={lockedBy}
      value={form.hpp}
      onChange={(hpp) => edit({ hpp })}
    />
  );
}

/**
 * Shows one of three things: nothing while cost or percentage is missing, a warning if no price
 * can reach the margin, or else the calculated price with its profit.
 */
function ProposedPrice({ editor: { form } }: { editor: ProductEditor }) {
  // An empty or unreadable cost becomes 0, which the check below treats as not filled in.
  const hpp = Number(form.hpp) || 0;
  const percent = profitPercentOf(form);
  if (!(hpp > 0 && percent > 0)) return null;
  // With a cost of 10.000 and 25%, markup means 12.500, while margin means 10.000 / 0,75, about
  // 13.333 before any rounding.
  const price = priceFromHpp(hpp, percent, form.profitBasis);
  if (price === null) {
    // Puts the percentage as the multiple of cost that was probably meant: 150 gives 2.5×, and 200
    // gives 3×, without decimals since it is a whole hundred.
    const times = 1 + percent / 100;
    return (
      <p className="rounded-tombol bg-awas-muda p-3 text-label text-awas">
        Margin {percent}% tidak mungkin dicapai. Margin dihitung dari harga jual, jadi nilainya harus di bawah{' '}
        {MARGIN_MAX_PERCENT}%. Kalau maksud Anda “jual {times.toFixed(percent % 100 === 0 ? 0 : 1)}× modal”,
        pindah ke mode <strong>Modal (markup)</strong>.
      </p>
    );
  }
  // The same profit expressed on the other basis. A markup of 25% on 10.000 earns 2.500 of a price
  // of 12.500, which is a margin of 20%. If it is null, that part of the line is left out.
  const equivalent = equivalentProfitPercent(percent, form.profitBasis);
  return (
    <div className="rounded-tombol bg-baki p-3">
      <p className="flex flex-wrap items-baseline justify-between gap-x-3">
        Harga jual (kalkulasi): <Amount value={price} size="judul" />
      </p>
      <p className="text-label text-tinta-2">
        Untung {formatRupiah(price - hpp)} per porsi
        {equivalent !== null &&
          ` · setara ${form.profitBasis === 'markup' ? 'margin' : 'markup'} ${equivalent.toFixed(1).replace('.', ',')}%`}
      </p>
    </div>
  );
}

/** What guests pay for a variant instead of the product's price, which may have been raised for them, too. */
function VariantPrices({ itemId }: { itemId: string }) {
  const { data = [] } = useQuery(allVariantsQuery(itemId));
  // Filters and formats in one pass: an inactive variant returns an empty array, which `flatMap`
  // drops, and an active one returns its text.
  const prices = data.flatMap(({ name, price, is_active }) =>
    is_active === 1 ? `${name} ${formatRupiah(price)}` : [],
  );
  // Also the case while the variants are still loading, since `data` is an empty list until then.
  if (prices.length === 0) return null;
  return (
    <span className="mt-1 block">Harga varian tetap: {prices.join(', ')}. Ganti di tab&nbsp;Varian.</span>
  );
}
