import { useState } from 'react';
import { useNavigate } from 'react-router';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { Notice } from '@/components/ui/Notice';
import { NumberField } from '@/components/ui/NumberField';
import { Panel } from '@/components/ui/Panel';
import { ResultLine } from '@/components/ui/ResultLine';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { TextField } from '@/components/ui/TextField';
import { wayOn } from '@/components/ui/WayOn';
import { useSave } from '@/components/use-save';
import { itemKindOptions, type ItemKind } from '@/lib/menu/item-kind';
import { formatQtyUnit } from '@/lib/money/quantity';
import { pathOf } from '@/lib/shell/screens';
import { clearBundle, markAsBundle } from '@/services/menu/bundles';
import { MAX_GOODS_UNIT, PESAN_RESEP_BANYAK_BAHAN } from '@/services/stock/barang.service';
import { useAuthStore } from '@/stores/auth.store';
import { useFeatureFlags } from '@/stores/feature-flags';
import { goodsUnitOf, storedForm } from './product-form';
import type { ProductEditor } from './use-product-editor';

/** What the product is made of, which decides where its stock comes from. */
export function ProductKindPanel({ editor }: { editor: ProductEditor }) {
  const { item, form, status, edit, forgetKind, user } = editor;
  const [leavingFor, setLeavingFor] = useState<ItemKind | null>(null);
  const isBundle = form.kind === 'paket';
  // Everything else about a kind is saved with the product; bundles begin and end at once.
  const switching = useSave(
    async (kind: ItemKind) => {
      if (!item || !user) return;
      if (kind !== 'paket') await clearBundle(item.id, user.id);
      else if (status?.jumlahBahan === 1 && storedForm(item).kind === 'barang') {
        throw new Error(
          'Stok barang ini masih dihitung. Ubah dulu menjadi Jasa lalu simpan, sesudah itu baru jadikan Paket.',
        );
      } else await markAsBundle(item.id, user.id);
      forgetKind();
      if (kind !== 'paket') edit({ kind });
    },
    { fallback: 'Gagal mengubah jenis produk.' },
  );
  const choose = (kind: ItemKind) => {
    switching.forget();
    if (kind === form.kind) return;
    if (kind === 'paket') switching.save(kind);
    else if (isBundle) setLeavingFor(kind);
    else edit({ kind });
  };
  const options = itemKindOptions(item !== null);
  return (
    <Panel title="Jenis Produk" className="flex flex-col gap-3">
      <SegmentedChoice
        label="Jenis Produk"
        options={options.map(({ nilai, label }) => ({ id: nilai, label }))}
        value={form.kind}
        disabled={switching.busy}
        onChange={choose}
      />
      <p className="text-label text-tinta-2">
        {options.find(({ nilai }) => nilai === form.kind)?.keterangan}
      </p>
      {(form.kind === 'racikan' || form.kind === 'jasa') && <RecipeHint isNew={!item} />}
      <ResultLine error={switching.error} />
      {form.kind === 'barang' && <GoodsStock editor={editor} />}
      <EndOfTracking editor={editor} />
      {leavingFor && (
        <ConfirmDialog
          danger
          title="Bukan paket lagi?"
          message="Produk ini tidak lagi menjadi paket dan isi paketnya akan dihapus. Lanjutkan?"
          onConfirm={() => {
            setLeavingFor(null);
            switching.save(leavingFor);
          }}
          onCancel={() => setLeavingFor(null)}
        />
      )}
    </Panel>
  );
}

/** Says where the recipe is, when it isn't at the end of this form. */
function RecipeHint({ isNew }: { isNew: boolean }) {
  const navigate = useNavigate();
  const { recipe } = useFeatureFlags();
  const isOwner = useAuthStore((state) => state.currentUser?.role === 'owner');
  if (recipe) {
    return isNew && <p className="text-label text-tinta-2">Resepnya diisi sesudah produk ini disimpan.</p>;
  }
  if (!isOwner) return null;
  return (
    <div className="flex items-center justify-between gap-3 text-label text-tinta-2">
      Resep belum dinyalakan di Jenis Usaha &amp; Fitur.
      <Button
        size="sedang"
        className="shrink-0 text-tinta"
        onClick={() => void navigate(pathOf('businessFeatures'))}
      >
        Nyalakan
      </Button>
    </div>
  );
}

/** Goods are counted in the unit that they are sold in. */
function GoodsStock({ editor: { form, status, rules, edit } }: { editor: ProductEditor }) {
  const isTracked = status?.jumlahBahan === 1;
  const unit = goodsUnitOf(form, status);
  const advice = isTracked
    ? 'Stok bertambah lewat Pembelian dan dikoreksi lewat halaman Inventori.'
    : 'Stok awal boleh dikosongkan. Sesudah itu stok bertambah lewat Pembelian dan berkurang tiap barang terjual.';
  const stock = status && formatQtyUnit(status.stok, unit);
  if (!rules.countsStock) {
    return (
      <p className="text-label text-tinta-2">
        {isTracked ? `Stok sekarang ${stock}.` : 'Stok barang ini belum dihitung.'} Stok diatur owner atau
        manajer.
      </p>
    );
  }
  return (
    <section className="flex flex-col gap-3 border-t border-garis pt-3">
      <h3 className="font-tebal">Stok barang</h3>
      {status && status.jumlahBahan > 1 && <Notice tone="awas">{PESAN_RESEP_BANYAK_BAHAN}</Notice>}
      <div className="grid grid-cols-2 gap-3">
        <TextField
          label="Satuan"
          maxLength={MAX_GOODS_UNIT}
          placeholder="pcs"
          autoCapitalize="none"
          lockedBy={
            status?.dipakaiLain ? 'Bahan ini juga dipakai menu lain, jadi satuannya tetap.' : undefined
          }
          value={unit}
          onChange={(typed) => edit({ unit: typed })}
        />
        {isTracked ? (
          <div>
            <p className="mb-1 text-label text-tinta-2">Stok sekarang</p>
            <p className="flex min-h-12 items-center font-tebal">{stock}</p>
          </div>
        ) : (
          <NumberField
            label="Stok awal"
            placeholder="0"
            value={form.initialStock}
            onChange={(initialStock) => edit({ initialStock })}
          />
        )}
      </div>
      <div className="flex flex-wrap items-center justify-end gap-3 text-label text-tinta-2">
        <p className="flex-1 basis-48">{advice}</p>
        {wayOn(advice)}
      </div>
    </section>
  );
}

function EndOfTracking({ editor: { item, form, status, rules } }: { editor: ProductEditor }) {
  const ends = form.kind === 'jasa' && storedForm(item).kind === 'barang' && status?.jumlahBahan === 1;
  if (!ends) return null;
  return (
    <Notice tone="awas">
      {rules.countsStock
        ? 'Stok barang ini berhenti dihitung begitu disimpan sebagai jasa. Riwayat stoknya tetap ada di Inventori.'
        : 'Stok barang ini masih dihitung. Menghentikannya butuh owner atau manajer.'}
    </Notice>
  );
}
