import { newId } from '@/lib/uuid';
import {
  assertRoomForPhoto,
  dropPhotoFiles,
  keepPhotoFiles,
  photoStatement,
  type ProductPicture,
} from '@/services/menu/menu-photos';
import { createMenuItem, updateMenuItem, type MenuItemInput } from '@/services/menu/menu.service';
import { modifierLinkStatements } from '@/services/menu/modifiers';
import {
  prepareEndOfTracking,
  prepareGoodsTracking,
  type GoodsTrackingInput,
} from '@/services/stock/barang.service';

/** A product as its owner sees it: the menu item with its options, photos and the stock of goods. */

interface Actor {
  userId: string;
  outletId: string;
}

export interface NewProduct {
  item: MenuItemInput;
  modifierIds: readonly string[];
  photos: readonly { picture: ProductPicture; isPrimary: boolean }[];
  /** For goods whose stock is counted. */
  goods: GoodsTrackingInput | null;
}

export interface ProductChanges {
  /** Only what was changed. */
  item: Partial<MenuItemInput>;
  modifierIds: readonly string[];
  /** The groups that were linked when the changes began. */
  knownModifierIds: readonly string[];
  /** Counting begins, or in another unit; or it ends. */
  goods: GoodsTrackingInput | 'stop' | null;
}

/** Adds the product with all that belongs to it, or nothing. */
export async function addProduct(
  { item, modifierIds, photos, goods }: NewProduct,
  { userId, outletId }: Actor,
): Promise<void> {
  assertRoomForPhoto(photos.length - 1);
  const id = newId();
  const product = { id, name: item.name, hpp: item.hpp ?? 0, isBundle: false };
  const tracking = goods && (await prepareGoodsTracking(product, goods, userId, outletId));
  const paths = await keepPhotoFiles(
    id,
    photos.map(({ picture }) => picture),
  );
  const belongings = [
    ...(tracking?.statements ?? []),
    ...paths.map((path, position) => photoStatement(id, path, position, photos[position]!.isPrimary)),
    ...modifierLinkStatements(id, modifierIds),
  ];
  try {
    await createMenuItem(item, userId, { id, belongings });
  } catch (error) {
    await dropPhotoFiles(paths);
    throw error;
  }
  tracking?.noted();
}

/** Stores the changes of a product, all of them or none. */
export async function changeProduct(
  product: { id: string; name: string; hpp: number; isBundle: boolean },
  { item, modifierIds, knownModifierIds, goods }: ProductChanges,
  { userId, outletId }: Actor,
): Promise<void> {
  const tracking =
    goods === 'stop'
      ? await prepareEndOfTracking(product.id, userId, outletId)
      : goods && (await prepareGoodsTracking(product, goods, userId, outletId));
  await updateMenuItem(product.id, item, userId, [
    ...(tracking?.statements ?? []),
    ...modifierLinkStatements(product.id, modifierIds, knownModifierIds),
  ]);
  tracking?.noted();
}
