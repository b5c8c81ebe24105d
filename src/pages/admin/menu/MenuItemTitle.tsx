import type { ReactNode } from 'react';
import { itemBrandShelfText } from '@/lib/menu/item-search';
import { formatRupiah } from '@/lib/money/money';
import type { MenuItemRow } from '@/services/menu/menu.service';
import { MenuThumbnail } from './MenuThumbnail';

/** How a product is known in lists: picture, name, and what it belongs to and costs. */
export function MenuItemTitle({ item, tag }: { item: MenuItemRow; tag?: ReactNode }) {
  const detail = [
    // First, since what doesn't fit is cut at the end.
    formatRupiah(item.base_price),
    item.category_name ?? 'Tanpa Kategori',
    itemBrandShelfText(item),
  ];
  const name = <span className="line-clamp-2 font-tegas tegak:line-clamp-1">{item.name}</span>;
  return (
    <>
      <MenuThumbnail item={item} />
      <span className="min-w-0 flex-1">
        {tag ? (
          <span className="flex items-center gap-2">
            {name}
            {tag}
          </span>
        ) : (
          name
        )}
        <span className="block truncate text-label text-tinta-2">{detail.filter(Boolean).join(' · ')}</span>
      </span>
    </>
  );
}
