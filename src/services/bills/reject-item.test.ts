import { beforeEach, describe, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { promotion } from '#test/promotions';
import { cartOf, cashSale, openCounter, userOf, type Counter } from '#test/sale';
import { getFirst, query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { newId } from '@/lib/uuid';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { saveOrder } from '@/services/order/pay/save-paid';
import { useCartStore } from '@/stores/cart.store';
import { loadOffers } from '@/stores/offers.store';
import { tolakBarang } from './reject-item';
import { rejectOwedItem, whatDebtLoses } from './reject-owed-item';
import { saveBillFromCart } from './save-bill';

const PRICES = { soto: 24_000, teh: 8000 };
type Dish = keyof typeof PRICES;
const cart = useCartStore.getState;

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  useCartStore.setState(useCartStore.getInitialState(), true);
  counter = await openCounter();
});

describe('a gift that comes with a dish', () => {
  async function openBill(...dishes: Dish[]): Promise<string> {
    const gift = promotion({ type: 'buy_x_get_y', item_id: 'soto', get_item_id: 'teh' });
    await runBatch([
      { statement: 'UPDATE promotions SET is_active = 0', values: [] },
      ...Object.entries(PRICES).map(([id, base_price]) =>
        insertRow('menu_items', { id, name: id, base_price, is_active: 1 }),
      ),
      insertRow('promotions', gift),
    ]);
    await loadOffers();
    dishes.forEach(add);
    cart().setCustomer({ customerName: 'Ratna' });
    const user = { id: counter.owner, role: 'owner' as const };
    const { outlet, shiftId } = counter;
    return (await saveBillFromCart({ cart: cart(), outlet, user, shiftId })).orderId;
  }
  const add = (id: Dish) =>
    cart().addItem({
      menu_item_id: id,
      name: id,
      variant_id: null,
      modifiers: [],
      base_unit_price: PRICES[id],
    });
  const lines = (orderId: string) =>
    query<Tables['order_items']>('SELECT * FROM order_items WHERE order_id = ? AND cancelled = 0', [orderId]);
  const refuse = async (orderId: string, dish: Dish, quantity?: number) => {
    const line = (await lines(orderId)).find((one) => one.menu_item_id === dish)!;
    await tolakBarang(line.id, 'Menu habis', { userId: counter.owner }, quantity);
  };
  const subtotalOf = async (orderId: string) => {
    const { items } = await resumeOrderToCart(orderId);
    const left = items.map(({ menu_item_id, quantity }) => `${quantity} ${menu_item_id}`);
    return [
      left.join(', '),
      items.reduce(
        (sum, { unit_price, quantity, discount }) => sum + unit_price * quantity - (discount?.amount ?? 0),
        0,
      ),
    ];
  };

  test.each<[string, Dish[], Dish, number | undefined, [string, number]]>([
    [
      'goes before one that the guest ordered',
      ['soto', 'soto', 'teh', 'soto'],
      'soto',
      2,
      ['1 soto, 1 teh', PRICES.soto],
    ],
    ['can be refused itself', ['soto'], 'teh', undefined, ['1 soto', PRICES.soto]],
    [
      'doesn’t come in the place of the same dish, refused',
      ['soto', 'teh'],
      'teh',
      undefined,
      ['1 soto', PRICES.soto],
    ],
  ])('%s', async (_, dishes, refused, quantity, left) => {
    const orderId = await openBill(...dishes);
    await refuse(orderId, refused, quantity);
    expect(await subtotalOf(orderId)).toEqual(left);
    expect(
      await query(
        'SELECT cancel_reason FROM order_items WHERE order_id = ? AND menu_item_id = ? AND cancelled = 1',
        [orderId, refused],
      ),
    ).toEqual([{ cancel_reason: 'Ditolak: Menu habis' }]);
  });
});

describe('a dish of a sale on account', () => {
  const sell = async (): Promise<{ orderId: string; line: { order_item_id: string; quantity: number } }> => {
    await run(
      'UPDATE outlets SET payment_credit = 1, rounding_to = 0, tax_rate = 0, service_charge_rate = 0',
    );
    counter.outlet = { ...counter.outlet, rounding_to: 0, tax_rate: 0, service_charge_rate: 0 };
    const { orderId } = await saveOrder(
      cashSale(counter, await cartOf(2, 1), {
        payment: { method: 'credit', cashTendered: null, changeAmount: null, proofImage: null },
        receivable: { customerId: null, customerName: 'Bu Sri', customerPhone: '', dueDate: null, notes: '' },
      }),
    );
    const dish = await getFirst<{ id: string }>(
      'SELECT id FROM order_items WHERE order_id = ? ORDER BY quantity DESC',
      [orderId],
    );
    return { orderId, line: { order_item_id: dish!.id, quantity: 1 } };
  };
  const owed = async () => (await getFirst<{ amount: number }>('SELECT amount FROM receivables'))!.amount;

  test('leaves the debt, once', async () => {
    const { orderId, line } = await sell();
    const price = (await getFirst<{ unit_price: number }>('SELECT unit_price FROM order_items WHERE id = ?', [
      line.order_item_id,
    ]))!.unit_price;
    const before = await owed();
    expect(await whatDebtLoses(orderId, line)).toContain('Tagihan bonnya turun');
    const request = {
      refundId: newId(),
      orderId,
      line,
      reason: 'Menu habis',
      // The kitchen's tablet has no drawer.
      activeShiftId: null,
    };
    const cashier = await userOf('cashier');
    await expect(rejectOwedItem({ ...request, userId: cashier, approvedBy: null })).rejects.toThrow(
      'Refund perlu persetujuan',
    );
    for (const _ of ['first', 'again']) {
      await rejectOwedItem({ ...request, userId: counter.owner, approvedBy: null });
      expect(await owed()).toBe(before - price);
    }
    expect(await query('SELECT method, reason, shift_id FROM refunds')).toEqual([
      { method: 'credit', reason: 'Ditolak: Menu habis', shift_id: null },
    ]);
  });

  test('is the server’s matter once money was taken for it', async () => {
    const { orderId, line } = await sell();
    await run('UPDATE receivables SET paid_amount = 1000');
    expect(await whatDebtLoses(orderId, line)).toBeNull();
    const { orderId: paid } = await saveOrder(cashSale(counter, await cartOf(1)));
    expect(await whatDebtLoses(paid, line)).toBeNull();
  });
});
