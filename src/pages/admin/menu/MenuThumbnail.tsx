import { useQuery } from '@tanstack/react-query';
import { dishPicture } from '@/components/ui/dish-picture';
import { Drawing } from '@/components/ui/Drawing';
import { photoAddressQuery } from '@/services/menu/menu-photos';
import type { MenuItemRow } from '@/services/menu/menu.service';

/** The chosen photo, read when its row comes into sight; else the drawing that also stands at the counter. */
export function MenuThumbnail({ item }: { item: MenuItemRow }) {
  const path = item.primary_image_path ?? '';
  const { data: src } = useQuery({ ...photoAddressQuery(path), enabled: path !== '' });
  const { drawing, letters } = dishPicture(item.name, item.category_name ?? '');
  return (
    <span className="grid size-12 shrink-0 place-items-center overflow-hidden rounded-tombol bg-baki">
      {src ? (
        <img src={src} alt="" decoding="async" className="size-full object-cover" />
      ) : (
        <Drawing name={drawing} letters={letters} className="w-10" />
      )}
    </span>
  );
}
