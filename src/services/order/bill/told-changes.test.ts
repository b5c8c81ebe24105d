import { beforeEach, expect, test, vi } from 'vitest';
import { query } from '@/db/database';
import { onCommitted, type CommittedChange } from '@/lib/committed';
import { bacaBarisPisah } from '@/services/bills/split-lines';
import { pisahNotaTerbuka } from '@/services/bills/split-bill';
import { sesuaikanMejaNota } from '@/services/floor/tables.service';
import { approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { cancelOrder, voidOrder } from '@/services/order/undo/cancel-void';
import { resumeOrderToCart } from './resume-order';
import { saveOrderOpen } from './keep-bill';
import { refundOrderItems } from '@/services/order/undo/refund-items';
import { refundOrder } from '@/services/order/undo/refund-order';
import { saveOrder } from '@/services/order/pay/save-paid';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { updateOpenOrder } from './update-bill';

let counter: Counter;
let told: CommittedChange[];
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  told = [];
  return onCommitted((change) => told.push(change));
});

test('what happens to a bill is told once, with the money that it moved', async () => {
  const { seller: userId, outlet, shiftId } = counter;
  const where = { userId, outletId: outlet.id, shiftId };
  const { payment, ...bill } = cashSale(counter, await cartOf(1, 1));
  const { orderId } = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
  const { items, potonganDimuat } = await resumeOrderToCart(orderId);
  await updateOpenOrder(orderId, items, bill.totals, null, { userId, potonganDimuat, notes: 'cepat' });
  await sesuaikanMejaNota(orderId, 'canvasser', null, userId);
  await sesuaikanMejaNota(orderId, 'canvasser', null, userId);
  const [line] = await bacaBarisPisah(orderId);
  const { baruId } = await pisahNotaTerbuka(orderId, [{ id: line!.id, jumlah: 1 }], userId);
  await cancelOrder({ orderId: baruId, userId, reason: 'Tamu batal', approvedBy: null });
  const left = await resumeOrderToCart(orderId);
  const rest = cashSale(counter, left.items);
  const paying = { ...rest, orderId, potonganDimuat };
  await expect(promoteOpenOrderToPaid({ ...paying, payment })).rejects.toThrow();
  await promoteOpenOrderToPaid(paying);
  const undone = { orderId, userId, reason: 'Salah', approvedBy: approvalBy(userId) };
  await voidOrder(undone);
  const money = [{ method: 'cash', amount: rest.totals.total }];
  expect(told).toEqual([
    { kind: 'saved', orderId, userId },
    { kind: 'saved', orderId, userId },
    { kind: 'moved', orderId, userId },
    { kind: 'divided', orderId, userId, otherOrderId: baruId },
    { kind: 'cancelled', orderId: baruId, userId },
    { kind: 'paid', orderId, ...where, money },
    { kind: 'voided', orderId, ...where, money },
  ]);
  const logged = await query("SELECT DISTINCT category FROM audit_log WHERE target_type = 'order'");
  expect(logged).toEqual([{ category: 'order' }]);
});

test('money that goes back is told with the way it takes', async () => {
  const { seller: userId, shiftId: activeShiftId } = counter;
  const give = { userId, reason: 'Dingin', approvedBy: approvalBy(userId), activeShiftId };
  const sell = async () => (await saveOrder(cashSale(counter, await cartOf(2)))).orderId;
  const [whole, part] = [await sell(), await sell()];
  const [{ id } = { id: '' }] = await bacaBarisPisah(part);
  await refundOrder({ ...give, orderId: whole });
  const items = [{ order_item_id: id, quantity: 1 }];
  const { amount } = await refundOrderItems({ ...give, orderId: part, refundId: 'r', items });
  await refundOrderItems({ ...give, orderId: part, refundId: 'r', items });
  expect(told.slice(2)).toMatchObject([
    { kind: 'refunded', orderId: whole, money: [{ method: 'cash' }] },
    { kind: 'returned', orderId: part, money: [{ method: 'cash', amount }] },
  ]);
});

test('whoever follows a sale can neither undo it nor keep others from hearing of it', async () => {
  const complaint = vi.spyOn(console, 'error').mockReturnValue();
  const forget = onCommitted(() => {
    throw new Error('Printer mati');
  });
  const late: CommittedChange[] = [];
  const forgetLate = onCommitted((change) => late.push(change));
  await saveOrder(cashSale(counter, await cartOf(1)));
  forget();
  forgetLate();
  complaint.mockRestore();
  expect(late).toHaveLength(1);
});
