import { sumLineNet } from '@/lib/money/order-totals';
import type { AppliedDiscount } from '@/lib/order/cart-line';
import type { Cart } from '@/stores/cart.store';
import { openBillOf } from '#test/simulation/checkout';
import { discountOf } from '#test/simulation/dishes';
import { openDrawer } from '#test/simulation/drawer';
import { ACTS } from '#test/simulation/pairs/acts';
import type { OwnDiscount } from '#test/simulation/pairs/book';
import type { Hand } from '#test/simulation/pairs/hand';
import { dishesFor } from '#test/simulation/pairs/menu';
import { startGame } from '#test/simulation/pairs/pair';
import type { Visit } from './visits';

const TENTH: AppliedDiscount = { ...discountOf(0), value_type: 'percent', value: 10 };

/** What the server's own till has taken off. */
const MEMBERS_DISCOUNT = 2000;

interface Special {
  /** Of the whole bill. */
  discount?: OwnDiscount;
  entries?: (hand: Hand, worth: number) => Promise<Partial<Cart>> | Partial<Cart>;
  before?: (hand: Hand, hands: readonly Hand[]) => Promise<unknown>;
  after?: (hand: Hand) => Promise<unknown>;
  /** What another tablet does besides, while the guest pays. */
  meanwhile?: (other: Hand) => Promise<string>;
}

/** What is special about the bill that is paid. */
export const BILLS = {
  'a plain bill': {},
  'one with a deposit': {
    entries: async ({ tablet, counter }) => ({
      reservationId: await tablet.app.reserveTable(counter, { customerName: 'Budi', depositAmount: 5000 }),
    }),
  },
  'one with a member’s discount': {
    discount: { amount: MEMBERS_DISCOUNT },
    after: async ({ tablet, business, bills }) => {
      await tablet.app.sinkronSegeraDanTunggu();
      const { records } = business.sync;
      const total = Number(records.find('orders', bills.budi)!.data.total) - MEMBERS_DISCOUNT;
      records.change('orders', bills.budi, { loyalty_discount_amount: MEMBERS_DISCOUNT, total });
    },
  },
  'one with a voucher of ten percent': {
    discount: { percent: 10, isVoucher: true },
    entries: (_, worth) => ({
      orderDiscount: { ...TENTH, amount: worth / 10, source: 'voucher', voucher_id: 'voucher' },
    }),
  },
  'one with ten percent by hand': {
    discount: { percent: 10 },
    entries: (_, worth) => ({ orderDiscount: { ...TENTH, amount: worth / 10 } }),
  },
  'one of an earlier shift': { after: changeShift },
  'one of players': { before: (hand, hands) => startGame(hand, hands), meanwhile: playOn },
  'one of friends who order by phone': {
    after: async (hand) => {
      await hand.tablet.app.sinkronSegeraDanTunggu();
      await ACTS['sees guests order beside it by phone'].finish(hand);
    },
  },
} satisfies Record<string, Special>;

export type BillKind = keyof typeof BILLS;
export const billNamed = (name: BillKind): Special => BILLS[name];

export async function openBill(
  kind: BillKind,
  visit: Visit,
  hand: Hand,
  hands: readonly Hand[],
): Promise<void> {
  const { before, entries, after, discount } = billNamed(kind);
  await before?.(hand, hands);
  if (discount) hand.book.ownDiscount = discount;
  hand.book.fee = visit.entries?.deliveryFee ?? 0;
  const menu = await dishesFor(hand.tablet.app, 'plain');
  const own = menu.slice(0, 2).map(visit.dish ?? ((line) => line));
  const worth = sumLineNet(own);
  await openBillOf('budi', hand, own, { ...visit.entries, ...(await entries?.(hand, worth)) });
  await openBillOf('ani', hand, menu.slice(2, 3));
  await after?.(hand);
}

async function playOn(other: Hand): Promise<string> {
  if (other.random(2) > 0) return 'lets them play';
  await ACTS['adds an hour to the game'].finish(other);
  return 'adds an hour to the game';
}

async function changeShift({ tablet, counter }: Hand): Promise<void> {
  const { app } = tablet;
  const { owner: userId, shiftId } = counter;
  const closingCashActual = await app.readExpectedCash(shiftId);
  const leaving = { forceCloseWithOpenOrders: true, alasanWaris: 'Ganti shift' };
  await app.closeShift({ shiftId, closingCashActual, userId, ...leaving });
  await openDrawer({ tablet, counter });
}
