import type { PromoItem } from '@/services/customers/promo.service';

/** As they are typed in the form. */
interface TypedGift {
  buyQty: string;
  getQty: string;
  getItemId: string;
  getPercent: string;
  itemId: string;
  categoryId: string;
}

/**
 * What guests get for what they buy. A gift that counts as bought itself is one of those: two for the price of one,
 * not three for that of two.
 */
export function giftTerms(
  typed: TypedGift,
  items: readonly Pick<PromoItem, 'id' | 'name' | 'category_id'>[],
) {
  const { buyQty, getQty, getItemId, getPercent, itemId, categoryId } = typed;
  const besides = `beli ${buyQty}, dapat ${getQty}`;
  const gift = items.find(({ id }) => id === getItemId);
  if (!gift || (itemId ? itemId !== gift.id : categoryId !== gift.category_id)) return besides;
  const isFree = !getPercent || Number(getPercent.replace(',', '.')) === 100;
  const among = `dari ${buyQty} yang dibeli, ${getQty} ${isFree ? 'gratis' : `diskon ${getPercent}%`}`;
  if (itemId) return among;
  return `${among} bila itu ${gift.name}${isFree ? `. Selain itu ${besides}` : ''}`;
}
