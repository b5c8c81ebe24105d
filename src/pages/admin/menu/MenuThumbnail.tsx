import { useQuery } from '@tanstack/react-query';
import { DishThumbnail } from '@/components/ui/DishThumbnail';
import { photoAddressQuery } from '@/services/menu/menu-photos';
import type { MenuItemRow } from '@/services/menu/menu.service';

/** The chosen photo, read when its row comes into sight. */
export function MenuThumbnail({ item }: { item: MenuItemRow }) {
  const path = item.primary_image_path ?? '';
  const { data: photo } = useQuery({ ...photoAddressQuery(path), enabled: path !== '' });
  return <DishThumbnail name={item.name} category={item.category_name} photo={photo} />;
}
