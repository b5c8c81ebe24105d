import type { SaveOrderInput } from '@/services/order/save-paid';
import type { Cashier } from './cashier';
import { anyDishes } from './dishes';

export async function sell(cashier: Cashier): Promise<string> {
  const { app } = cashier.tablet;
  const items = await anyDishes(cashier);
  const { orderDiscount = null, ...buyer } = buyerOf(cashier);
  const customer = cashier.one(await app.query<{ id: string }>('SELECT id FROM customers ORDER BY id'));
  const sale = app.cashSale(cashier.counter, items, { orderDiscount });
  const { subtotal, discountAmount, total } = sale.totals;
  const { orderId } = await app.saveOrder({
    ...sale,
    payment: paymentOf(cashier, total),
    customerId: customer?.id ?? null,
    waiterId: cashier.counter.owner,
    ...buyer,
    ...(buyer.loyaltyMemberId
      ? { loyalty: { pointsBase: subtotal - discountAmount, isBirthdayClaim: cashier.world.random(4) === 0 } }
      : {}),
  });
  cashier.tookMoney(orderId, total);
  return `sold ${orderId}`;
}

/** In cash, by QRIS, or some of it in each way. */
export function paymentOf({ world, tablet }: Cashier, total: number): SaveOrderInput['payment'] {
  const qris = { method: 'qris', cashTendered: null, changeAmount: null, proofImage: 'foto' } as const;
  const way = world.random(5);
  if (way === 0) return qris;
  if (way > 1 || total < 2000) {
    return { method: 'cash', cashTendered: total, changeAmount: 0, proofImage: null };
  }
  const whole = { payment_method_id: null, kembalian: 0, bagian_ke: null, bagian_dari: null };
  const [first, rest] = [1000, total - 1000];
  return {
    method: 'split',
    cashTendered: rest,
    changeAmount: 0,
    proofImage: null,
    bagian: [
      {
        ...whole,
        id: tablet.app.newId(),
        urutan: 1,
        metode: 'qris',
        jumlah: first,
        diterima: 0,
        bukti: 'foto',
      },
      {
        ...whole,
        id: tablet.app.newId(),
        urutan: 2,
        metode: 'cash',
        jumlah: rest,
        diterima: rest,
        bukti: null,
      },
    ],
  };
}

/** A guest, a member, one with a voucher, or one who pays later. */
function buyerOf({ world }: Cashier): Partial<SaveOrderInput> {
  switch (world.random(6)) {
    case 0:
      return { loyaltyMemberId: `anggota-${world.random(3)}` };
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
      const items = [{ order_item_id: cashier.one(lines)!.id, quantity: 1 }];
      await app.refundOrderItems({ ...undoing, refundId: app.newId(), items });
      return `refunded a dish of ${sale.id}`;
    }
  }
}
