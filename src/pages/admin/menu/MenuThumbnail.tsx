/*
 * Shows a product's thumbnail, with its photo if a path is recorded. The work is split over two
 * components because a hook can't be called conditionally: a product without a path never starts a
 * photo query.
 */
import { useQuery } from '@tanstack/react-query';
import { DishThumbnail } from '@/components/ui/DishThumbnail';
import { photoAddressQuery } from '@/services/menu/menu-photos';
import type { MenuItemRow } from '@/services/menu/menu.service';

export function MenuThumbnail({ item }: { item: MenuItemRow }) {
  const { name, category_name: category, primary_image_path: path } = item;
  if (path) return <PhotoThumbnail name={name} category={category} path={path} />;
  return <DishThumbnail name={name} category={category} />;
}

/** The chosen photo, read when its row comes into sight. */
function PhotoThumbnail({ path, ...dish }: { name: string; category: string | null; path: string }) {
  // Undefined until the address is there; the thumbnail is then drawn from name and category
  // alone.
  const { data: photo } = useQuery(photoAddressQuery(path));
  return <DishThumbnail {...dish} photo={photo} />;
}
