import { formatRupiah } from '@/lib/money/money';
import type { ShownBill } from '@/services/payment/process-payment';
import { RENT_ITEM_ID } from '#test/central-server/arena/rent-bills';
import type { Answers } from './answers';

/** A bill costs whole rupiah, and so does what a member gets off. */
const ROUNDED = 2;

/** Whether guests pay something else for these dishes than people have agreed on, and what. */
export function wrongPrice(
  { hand: { book, business }, visit: { gifts }, isMemberHere }: Answers,
  orderId: string,
  { totals, cart }: Pick<ShownBill, 'totals' | 'cart'>,
): string | null {
  const worth = cart.items.reduce((sum, { menu_item_id: dish, quantity, unit_price }) => {
    const portions = dish === RENT_ITEM_ID ? quantity * unit_price : quantity;
    return sum + (book.dishes.get(dish)?.price ?? unit_price) * portions;
  }, 0);
  const claims = business.sync.records.rows('loyalty_birthday_claims');
  const isGivenElsewhere = claims.some(({ order_id }) => order_id !== orderId);
  const parts =
    !gifts || !isMemberHere ? [0] : [gifts.birthday, ...(isGivenElsewhere ? [gifts.everyday] : [])];
  const given = [0, ...book.discounts.map(({ amount }) => amount)];
  // Whoever is found here gets their own discount, and not the one that was stored for a member.
  const isReplaced = isMemberHere && book.ownDiscount !== null && 'amount' in book.ownDiscount;
  const [least, most] = isReplaced ? [0, 0] : book.ownDiscountOn(worth);
  // The fee stays with what is left when a part is paid first.
  const fees = book.divisions > 0 ? [0, book.fee] : [book.fee];
  const isRight = parts.some((part) =>
    given.some((amount) =>
      fees.some((more) => {
        const priceWithout = (off: number) => ((worth - amount - off) * (100 - part)) / 100 + more;
        return totals.total <= priceWithout(least) + ROUNDED && totals.total >= priceWithout(most) - ROUNDED;
      }),
    ),
  );
  if (isRight) return null;
  return `${formatRupiah(totals.total)} were paid for what is worth ${formatRupiah(worth)}`;
}
