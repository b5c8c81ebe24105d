/*
 * Edits which products a bundle holds and shows what that does to its margin. The hook
 * useBundleContents supplies the components, the typed quantities, the busy flag and the error;
 * adding, changing and removing all go through it, so the parts below stay in step. The add line
 * keeps its unfinished choice itself and offers it to the owner of pendingLine. The sums are
 * worked out from the components at each render and store nothing.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { IconButton } from '@/components/ui/IconButton';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { Notice } from '@/components/ui/Notice';
import { NumberField } from '@/components/ui/NumberField';
import { Panel } from '@/components/ui/Panel';
import { ResultLine } from '@/components/ui/ResultLine';
import { SelectField } from '@/components/ui/SelectField';
import { TrashSign } from '@/components/ui/TrashSign';
import { formatRupiah } from '@/lib/money/money';
import { readAmount } from '@/lib/money/quantity';
import type { BundleComponent } from '@/services/menu/bundles';
import { menuItemsQuery } from '@/services/menu/menu.queries';
import { usePendingLine, type PendingLine } from './use-pending-line';
import { useBundleContents, type BundleContents } from './use-bundle-contents';

/** The products that a bundle is made of. Every change counts at once. */
export function BundleContentsEditor({
  bundleId,
  price,
  userId,
  pendingLine,
}: {
  bundleId: string;
  /** As it is typed above. */
  price: number;
  userId: string;
  pendingLine: PendingLine;
}) {
  const contents = useBundleContents(bundleId, userId);
  const [isAskingToEnd, setAskingToEnd] = useState(false);
  // Missing until loaded, which isn't the same as an empty list: missing shows the loading text
  // and hides the add line, empty shows the add line but no sums.
  const { components } = contents;
  // A component is removed straight away while there is more than one. At the last one the press
  // opens the dialog instead, and confirming it calls contents.end in place of a removal.
  return (
    <Panel title="Isi Paket" className="flex flex-col gap-3">
      <p className="text-label text-tinta-2">
        Menu satuan yang termasuk dalam paket ini. Stok dan HPP dihitung dari sini.
      </p>
      {!components && <p className="text-tinta-2">Memuat…</p>}
      {components?.length === 0 && (
        <p className="text-tinta-2">Belum ada isi. Paket tanpa isi tidak bisa dijual.</p>
      )}
      <ul>
        {components?.map((component) => (
          <ComponentRow
            key={component.child_item_id}
            component={component}
            contents={contents}
            onRemove={() =>
              components.length > 1 ? contents.remove(component.child_item_id) : setAskingToEnd(true)
            }
          />
        ))}
      </ul>
      {components?.some((one) => one.child_is_active !== 1) && (
        <Notice tone="awas">
          Ada komponen yang sudah dinonaktifkan. Paket ini tetap bisa terjual dan tetap memotong stok komponen
          tersebut.
        </Notice>
      )}
      {components && (
        <NewComponent
          bundleId={bundleId}
          components={components}
          contents={contents}
          pendingLine={pendingLine}
        />
      )}
      <ResultLine error={contents.error} />
      {components && components.length > 0 && <BundleSums components={components} price={price} />}
      {isAskingToEnd && (
        <ConfirmDialog
          danger
          title="Kembalikan jadi produk satuan?"
          message="Ini komponen terakhir. Kembalikan menu ini jadi produk satuan biasa?"
          confirmLabel="Ya, kembalikan"
          onConfirm={() => {
            setAskingToEnd(false);
            contents.end();
          }}
          onCancel={() => setAskingToEnd(false)}
        />
      )}
    </Panel>
  );
}

function ComponentRow({
  component,
  contents,
  onRemove,
}: {
  component: BundleComponent;
  contents: BundleContents;
  onRemove: () => void;
}) {
  const { child_item_id: id, child_name: name, child_price, child_hpp, child_is_active } = component;
  // The field shows the text held by contents and not component.quantity directly. Leaving the
  // field is reported as well, through contents.leave.
  return (
    <li className="flex min-h-16 items-center gap-3 border-b border-garis py-2">
      <div className="min-w-0 flex-1">
        <p className="font-tegas wrap-anywhere">
          {name} {child_is_active !== 1 && <span className="font-biasa text-tinta-2">(nonaktif)</span>}
        </p>
        <p className="text-label text-tinta-2">
          {formatRupiah(child_price)} · HPP {formatRupiah(child_hpp)}
        </p>
      </div>
      {/* It stays open while a save runs: the second digit of 12 must not be lost. */}
      <NumberField
        className="w-24 shrink-0"
        label={`Jumlah ${name}`}
        hideLabel
        value={contents.typedQuantity(component)}
        onChange={(typed) => contents.changeQuantity(id, typed)}
        onBlur={() => contents.leave(id)}
      />
      <IconButton label={`Hapus ${name}`} icon={<TrashSign />} disabled={contents.busy} onClick={onRemove} />
    </li>
  );
}

function NewComponent({
  bundleId,
  components,
  contents,
  pendingLine,
}: {
  bundleId: string;
  components: readonly BundleComponent[];
  contents: BundleContents;
  pendingLine: PendingLine;
}) {
  const { data: items = [] } = useQuery(menuItemsQuery);
  // Empty means nothing is chosen: the button is off and no pending line is offered.
  const [itemId, setItemId] = useState('');
  const [quantity, setQuantity] = useState('1');
  // The line is built in a function, so readAmount runs when contents.add calls it and not before.
  // The second function puts the fields back for the next product.
  const add = () =>
    contents.add(
      () => ({ child_item_id: itemId, quantity: readAmount(quantity) }),
      () => {
        setItemId('');
        setQuantity('1');
      },
    );
  // Hands over the same add that the button uses. A quantity without a product doesn't count as
  // pending.
  usePendingLine(pendingLine, itemId ? add : null);
  // The bundle's own id is in the set so that it can't be chosen as part of itself; products
  // already in it are left out so that none is offered twice.
  const taken = new Set([bundleId, ...components.map((one) => one.child_item_id)]);
  // Other bundles are left out too, so bundles can't be nested from here.
  const choices = items.filter((item) => item.is_bundle !== 1 && !taken.has(item.id));
  return (
    <form
      noValidate
      className="grid grid-cols-[minmax(0,1fr)_96px] items-end gap-3 tegak:grid-cols-[minmax(0,1fr)_96px_auto]"
      onSubmit={(event) => {
        event.preventDefault();
        void add();
      }}
    >
      <SelectField
        label="Tambah menu"
        options={[
          { value: '', label: '— pilih menu satuan —' },
          ...choices.map(({ id, name, base_price }) => ({
            value: id,
            label: `${name} · ${formatRupiah(base_price)}`,
          })),
        ]}
        value={itemId}
        disabled={contents.busy}
        onChange={setItemId}
      />
      <NumberField label="Jumlah" value={quantity} onChange={setQuantity} />
      <Button
        size="sedang"
        type="submit"
        className="max-tegak:col-span-2"
        disabled={!itemId}
        busy={contents.busy && 'Menyimpan...'}
      >
        Tambah
      </Button>
    </form>
  );
}

/**
 * Counts with the quantities in components, not with text still being typed. Take 2 of 15000 (HPP
 * 6000) and 1 of 10000 (HPP 4000): separately is 40000 and cost 16000. At a price of 35000 the
 * saving is 5000 and the margin 19000 / 35000, shown as 54,3%.
 */
function BundleSums({ components, price }: { components: readonly BundleComponent[]; price: number }) {
  const sumOf = (valueOf: (one: BundleComponent) => number) =>
    components.reduce((sum, one) => sum + one.quantity * valueOf(one), 0);
  const separately = sumOf((one) => one.child_price);
  const cost = sumOf((one) => one.child_hpp);
  // Negative when the bundle costs more than its parts; it is then shown as “Lebih mahal” with the
  // amount free of its minus.
  const saving = separately - price;
  // A price of 0 can't be divided by, so the margin counts as 0 there.
  const margin = price > 0 ? ((price - cost) / price) * 100 : 0;
  // Below 0 is a loss, from 0 to just under 15 a warning, 15 and above good. With a cost of 16000,
  // a price of 18000 gives 11,1% and the warning colour. A price of 0 lands there too, without the
  // loss text.
  const marginTone = margin < 0 ? 'text-bahaya' : margin < 15 ? 'text-awas' : 'text-baik';
  return (
    <div className="rounded-tombol bg-baki p-3">
      <dl className="flex flex-col gap-1">
        <LabelValueRow label="Kalau dibeli terpisah" value={<Amount value={separately} />} />
        <LabelValueRow label="Harga paket" value={<Amount value={price} />} />
        <LabelValueRow
          label="Hemat untuk pelanggan"
          value={
            <strong className={saving < 0 ? 'text-awas' : 'text-baik'}>
              {saving < 0 && 'Lebih mahal '}
              {formatRupiah(Math.abs(saving))}
            </strong>
          }
        />
        <LabelValueRow label="HPP paket (dari isinya)" value={<Amount value={cost} />} />
        <LabelValueRow
          label="Margin"
          value={<strong className={marginTone}>{margin.toFixed(1).replace('.', ',')}%</strong>}
        />
      </dl>
      {margin < 0 && (
        <p className="mt-1 text-label font-tegas text-bahaya">
          Harga paket di bawah modalnya. Setiap paket yang terjual menambah rugi.
        </p>
      )}
    </div>
  );
}
