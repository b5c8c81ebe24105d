import { useQuery } from '@tanstack/react-query';
import { useEffect, useMemo } from 'react';
import { Panel } from '@/components/ui/Panel';
import { PhotoPicker } from '@/components/ui/PhotoPicker';
import { useAct } from '@/components/use-act';
import {
  deleteMenuImage,
  itemPhotosQuery,
  MAX_IMAGES_PER_ITEM,
  pickProductImage,
  saveMenuImage,
  setMenuImagePrimary,
} from '@/services/menu/menu-photos';
import { newId } from '@/lib/uuid';
import type { StagedPhoto } from './product-form';
import type { ProductEditor } from './use-product-editor';

/** Photos of a stored product change at once; those of a new one are stored with it. */
export function ProductPhotos({ editor }: { editor: ProductEditor }) {
  return (
    <Panel>{editor.item ? <StoredPhotos itemId={editor.item.id} /> : <StagedPhotos editor={editor} />}</Panel>
  );
}

function StoredPhotos({ itemId }: { itemId: string }) {
  const { data: photos = [], isSuccess } = useQuery(itemPhotosQuery(itemId));
  const { act, busy } = useAct({ fallback: 'Gagal upload gambar.' });
  const photoOf = (id: string) => photos.find(({ photo }) => photo.id === id)!.photo;
  return (
    <PhotoPicker
      label="Gambar Produk"
      max={MAX_IMAGES_PER_ITEM}
      busy={busy}
      disabled={!isSuccess}
      photos={photos.map(({ photo, src }) => ({ id: photo.id, src, isMain: photo.is_primary === 1 }))}
      onAdd={() =>
        act(async () => {
          const picture = await pickProductImage();
          if (picture) await saveMenuImage(itemId, picture, photos.length === 0);
        })
      }
      onMakeMain={(id) => act(() => setMenuImagePrimary(photoOf(id)))}
      onRemove={(id) => act(() => deleteMenuImage(photoOf(id)))}
    />
  );
}

function StagedPhotos({ editor: { form, edit } }: { editor: ProductEditor }) {
  const { photos } = form;
  const { act, busy } = useAct();
  const addresses = useAddresses(photos);
  return (
    <PhotoPicker
      label="Gambar Produk"
      max={MAX_IMAGES_PER_ITEM}
      busy={busy}
      photos={photos.map(({ id, isPrimary }, at) => ({ id, src: addresses[at]!, isMain: isPrimary }))}
      onAdd={() =>
        act(async () => {
          const picture = await pickProductImage();
          if (picture)
            edit({ photos: [...photos, { id: newId(), picture, isPrimary: photos.length === 0 }] });
        })
      }
      onMakeMain={(id) => edit({ photos: photos.map((photo) => ({ ...photo, isPrimary: photo.id === id })) })}
      onRemove={(id) => edit({ photos: photos.filter((photo) => photo.id !== id) })}
    />
  );
}

function useAddresses(photos: readonly StagedPhoto[]): string[] {
  const addresses = useMemo(() => photos.map(({ picture }) => URL.createObjectURL(picture.small)), [photos]);
  useEffect(() => () => addresses.forEach((address) => URL.revokeObjectURL(address)), [addresses]);
  return addresses;
}
