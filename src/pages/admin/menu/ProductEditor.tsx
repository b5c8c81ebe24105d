import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { Notice } from '@/components/ui/Notice';
import { SaveBar } from '@/components/ui/SaveBar';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { showToast } from '@/components/ui/Toast';
import { useAct } from '@/components/use-act';
import { waitingText } from '@/services/central/owner-decides';
import { useFeatureFlags } from '@/stores/feature-flags';
import { useCanDeleteMenu } from '@/stores/hak-akses';
import { BundleContentsEditor } from './BundleContentsEditor';
import { deleteProduct } from './delete-product';
import { PricePanel } from './PricePanel';
import { ProductInfo } from './ProductInfo';
import { ProductKindPanel } from './ProductKindPanel';
import { ProductModifiers } from './ProductModifiers';
import { ProductPhotos } from './ProductPhotos';
import { RecipeEditor } from './RecipeEditor';
import { useProductEditor, type ProductEditor as Editor } from './use-product-editor';

/** A product of the menu, from its name to its recipe; a new one without an id. */
export function ProductEditor({
  productId,
  categoryId,
  onAdded,
  onClose,
}: {
  productId: string | null;
  /** Where a new one belongs, as long as nobody says otherwise. */
  categoryId: string;
  onAdded: (categoryId: string) => void;
  onClose: () => void;
}) {
  const title = productId ? 'Edit Produk' : 'Tambah Produk Baru';
  const { editor, read } = useProductEditor(productId, categoryId, (saved, waits) => {
    if (!productId) onAdded(saved.categoryId);
    const name = saved.name.trim();
    showToast(waits ? waitingText(name) : `${name} tersimpan.`);
    onClose();
  });
  if (editor) return <OpenEditor title={title} editor={editor} onClose={onClose} />;
  return (
    <Screen title={title} back={onClose}>
      <QueryView
        query={read}
        rows={8}
        empty={
          <EmptyState
            message="Produk ini sudah tidak ada."
            action={<Button onClick={onClose}>Kembali</Button>}
          />
        }
      />
    </Screen>
  );
}

function OpenEditor({ title, editor, onClose }: { title: string; editor: Editor; onClose: () => void }) {
  const { item, form, outlet, user, saving, pendingLine, isChanged, forget } = editor;
  const [isAsking, setAsking] = useState(false);
  // Somebody left in the middle, and is back.
  const [isContinued] = useState(isChanged);
  const { recipe, modifier } = useFeatureFlags();
  const discard = () => {
    forget();
    onClose();
  };
  const leave = () => (isChanged || pendingLine.current ? setAsking(true) : discard());
  return (
    <Screen
      title={title}
      back={leave}
      ownerDecides={item !== null}
      aside={item && user && <DeactivateButton item={item} userId={user.id} onDone={discard} />}
      footer={
        <>
          <Button className="pendek:min-h-12" disabled={saving.busy} onClick={leave}>
            Batal
          </Button>
          <SaveBar label="Simpan Produk" save={saving.save} busy={saving.busy} error={saving.error} />
        </>
      }
    >
      {isContinued && isChanged && (
        <Notice action={<Button onClick={forget}>Buang</Button>}>
          Melanjutkan isian tadi, yang belum disimpan.
        </Notice>
      )}
      <div className="grid items-start gap-4 tegak:grid-cols-2">
        <div className="flex min-w-0 flex-col gap-4">
          <ProductKindPanel editor={editor} />
          <ProductInfo editor={editor} />
        </div>
        <div className="flex min-w-0 flex-col gap-4">
          <PricePanel editor={editor} />
          <ProductPhotos editor={editor} />
          {modifier && form.kind !== 'paket' && <ProductModifiers editor={editor} />}
        </div>
      </div>
      {item && user && form.kind === 'paket' && (
        <BundleContentsEditor
          bundleId={item.id}
          price={Number(form.price) || 0}
          userId={user.id}
          pendingLine={pendingLine}
        />
      )}
      {item && outlet && recipe && (form.kind === 'racikan' || form.kind === 'jasa') && (
        <RecipeEditor itemId={item.id} outletId={outlet.id} pendingLine={pendingLine} />
      )}
      {isAsking && (
        <ConfirmDialog
          danger
          title="Buang perubahan?"
          message={`Yang Anda isi untuk ${form.name.trim() ? `“${form.name.trim()}”` : 'produk ini'} belum disimpan.`}
          confirmLabel="Ya, buang"
          cancelLabel="Lanjut mengisi"
          onConfirm={discard}
          onCancel={() => setAsking(false)}
        />
      )}
    </Screen>
  );
}

function DeactivateButton({
  item,
  userId,
  onDone,
}: {
  item: { id: string; name: string };
  userId: string;
  onDone: () => void;
}) {
  const mayDelete = useCanDeleteMenu();
  const [isAsking, setAsking] = useState(false);
  const { act, busy } = useAct();
  if (!mayDelete) return null;
  return (
    <>
      <Button kind="polos" size="sedang" busy={busy && 'Menonaktifkan…'} onClick={() => setAsking(true)}>
        Nonaktifkan
      </Button>
      {isAsking && (
        <ConfirmDialog
          danger
          title="Nonaktifkan produk ini?"
          message="Produk ini tidak dijual lagi. Riwayat penjualannya tetap ada."
          confirmLabel="Nonaktifkan"
          onConfirm={() => {
            setAsking(false);
            act(() => deleteProduct(item, userId).then(onDone));
          }}
          onCancel={() => setAsking(false)}
        />
      )}
    </>
  );
}
