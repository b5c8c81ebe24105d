/*
 * Makes a random sale at a tablet's till, or takes an earlier one back. A sale draws dishes, buyer
 * and payment from the cashier's world, lets the app reckon the totals, saves the order, and only
 * then enters it in the cashier's own record, which needs the order's id. A return picks a paid
 * order from the tablet's database and voids it, refunds it whole, or refunds a single dish. Both
 * answer with a line of text that tells what happened.
 */
import type { SaveOrderInput } from '@/services/order/pay/save-paid';
import { hasBirthday } from './birthdays';
import type { Cashier } from './cashier';
import { anyDishes, priced } from './dishes';

const FEE = 5000;
const BIRTHDAY_PRESENT = 1000;

export async function sell(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const dishes = await anyDishes(cashier);
  const members = await app.query<{ id: string }>(
    'SELECT id FROM loyalty_members ORDER BY joined_at DESC, id',
  );
  // The voucher is taken out of the buyer because it has to pass through priced with the dishes.
  // Left in, it would be spread over the order at the end exactly as drawn, whatever priced had
  // made of it.
  const { orderDiscount: voucher = null, ...buyer } = buyerOf(cashier, members);
  const { items, orderDiscount } = await priced(cashier, { items: dishes, orderDiscount: voucher });
  const customer = cashier.one(await app.query<{ id: string }>('SELECT id FROM customers ORDER BY id'));
  const memberId = buyer.loyaltyMemberId;
  // Birthdays are only looked up for a buyer who is a member; a guest has no id to look up.
  const isBirthdayClaim = Boolean(memberId) && hasBirthday(cashier, memberId!);
  const loyaltyDiscountAmount = isBirthdayClaim ? BIRTHDAY_PRESENT : null;
  const sale = app.cashSale(cashier.counter, items, { orderDiscount, loyaltyDiscountAmount });
  const { subtotal, discountAmount } = sale.totals;
  const isDelivered = cashier.world.random(6) === 0;
  const [partner] = await app.query<{ id: string }>('SELECT id FROM delivery_partners');
  // The fee comes on top after the totals are reckoned, so subtotal and discountAmount know
  // nothing of it. A sale of 42000 that is delivered is paid and saved as 47000, and its points
  // still count from the goods less their discount.
  const total = sale.totals.total + (isDelivered ? FEE : 0);
  // The buyer is spread last: one who pays later brings a payment and a tip of 0, which replace
  // what paymentOf drew.
  const paid = { ...paymentOf(cashier, total), ...buyer };
  const { orderId } = await app.saveOrder({
    ...sale,
    ...paid,
    totals: { ...sale.totals, total },
    ...(isDelivered ? { orderType: 'delivery', delivery: { partnerId: partner!.id, fee: FEE } } : {}),
    customerId: customer?.id ?? null,
    waiterId: cashier.counter.owner,
    ...(memberId ? { loyalty: { pointsBase: subtotal - discountAmount, isBirthdayClaim } } : {}),
  });
  // If saving throws, neither this nor tookMoney is reached, so the cashier's record holds only
  // sales that were saved.
  if (isBirthdayClaim) {
    cashier.birthdays.push({ memberId: memberId!, orderId, emptied: cashier.tablet.timesEmptied() });
  }
  cashier.tookMoney(orderId, total, paid);
  return `sold ${orderId}`;
}

export interface PaidWith {
  payment: SaveOrderInput['payment'];
  tipAmount: number;
}

/** In cash, without it, or some of it in each way; now and then with something for the staff. */
export function paymentOf({ world, tablet }: Cashier, total: number): PaidWith {
  const { random } = world;
  // One time in four there is a tip of 1000 to 5000. Both draws are made before the way is chosen,
  // and a split payment drops the tip again.
  const [way, tipAmount] = [random(5), random(4) === 0 ? 1000 * (1 + random(5)) : 0];
  if (way === 0) {
    const method = (['qris', 'edc', 'transfer'] as const)[random(3)]!;
    return { tipAmount, payment: { method, cashTendered: null, changeAmount: null, proofImage: 'foto' } };
  }
  // Three ways in five are cash, and a total below 5000 is never split: up to three other parts
  // take 1000 each, which leaves at least 2000 for the cash part.
  if (way > 1 || total < 5000) {
    const changeAmount = 500 * random(3);
    // The guest hands over the total, the tip and the change together: for 42000 with a tip of
    // 3000 and 500 back, that is 45500.
    const cashTendered = total + tipAmount + changeAmount;
    return { tipAmount, payment: { method: 'cash', cashTendered, changeAmount, proofImage: null } };
  }
  const others = (['qris', 'edc', 'transfer'] as const).slice(0, 1 + random(3));
  // Cash carries what the others leave. With qris and edc, 42000 becomes 1000, 1000 and 40000, and
  // cash comes last as number 3.
  const cash = total - 1000 * others.length;
  const bagian = [...others, 'cash' as const].map((metode, index) => ({
    id: tablet.app.newId(),
    urutan: index + 1,
    metode,
    jumlah: metode === 'cash' ? cash : 1000,
    diterima: metode === 'cash' ? cash : 0,
    kembalian: 0,
    bukti: metode === 'cash' ? null : 'foto',
    payment_method_id: null,
    bagian_ke: null,
    bagian_dari: null,
  }));
  return {
    tipAmount: 0,
    payment: { method: 'split', cashTendered: cash, changeAmount: 0, proofImage: null, bagian },
  };
}

/** A guest, a member, one with a voucher, or one who pays later. */
function buyerOf({ world }: Cashier, members: readonly { id: string }[]): Partial<SaveOrderInput & PaidWith> {
  switch (world.random(6)) {
    case 0:
      // Needs at least one member; with an empty list this throws.
      return { loyaltyMemberId: members[world.random(members.length)]!.id };
    case 1: {
      const voucher = {
        source: 'voucher',
        voucher_id: 'voucher',
        promotion_id: null,
        approved_by: null,
      } as const;
      const value = { value_type: 'nominal', value: 1000, amount: 1000, label: 'Voucher' } as const;
      return { orderDiscount: { ...voucher, ...value } };
    }
    case 2:
      return {
        payment: { method: 'credit', cashTendered: null, changeAmount: null, proofImage: null },
        tipAmount: 0,
        receivable: {
          customerId: null,
          customerName: 'Pak Joko',
          customerPhone: '',
          dueDate: null,
          notes: '',
        },
      };
    default:
      return {};
  }
}

/** Dishes that come back: all of them, some, or a sale that never should have been. */
export async function giveBack(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const sales = await app.query<{ id: string }>(
    "SELECT id FROM orders WHERE status = 'paid' AND refunded_at IS NULL ORDER BY id",
  );
  const sale = cashier.one(sales);
  if (!sale) return 'nothing comes back';
  const undoing = cashier.undoing(sale.id);
  // An even choice between the whole order voided, the whole order refunded, and one portion of
  // one dish.
  switch (cashier.world.random(3)) {
    case 0:
      await app.voidOrder(undoing);
      return `voided ${sale.id}`;
    case 1:
      await app.refundOrder(undoing);
      return `refunded ${sale.id}`;
    default: {
      const lines = await app.query<{ id: string }>(
        'SELECT id FROM order_items WHERE order_id = ? AND cancelled = 0 ORDER BY id',
        [sale.id],
      );
      // Relies on a paid order having a line that isn't cancelled. One portion comes back, however
      // many the line has.
      const items = [{ order_item_id: cashier.one(lines)!.id, quantity: 1 }];
      await app.refundOrderItems({ ...undoing, refundId: app.newId(), items });
      return `refunded a dish of ${sale.id}`;
    }
  }
}
