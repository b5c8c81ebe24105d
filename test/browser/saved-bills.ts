import { query } from '@/db/database';
import { defaultPriceLevel } from '@/lib/menu/price-levels';
import { saveBillFromCart } from '@/services/bills/save-bill';
import { listPriceLevels } from '@/services/menu/price-level.service';
import { cartTotals } from '@/services/order/bill/cart-content';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { processPayment } from '@/services/payment/process-payment';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';

const cart = useCartStore.getState;

/** Pays a bill of three dishes as often as asked; tells how long each payment took. */
export async function paySavedBills(times: number): Promise<number[]> {
  const taken: number[] = [];
  for (let turn = 0; turn < times; turn += 1) {
    cart().hydrateFromOrder(await resumeOrderToCart(await saveBill()));
    const start = performance.now();
    await payCart();
    taken.push(performance.now() - start);
    cart().clearCart();
  }
  return taken;
}

/** Bills that their guests will pay later. */
export async function keepBills(count: number): Promise<void> {
  for (let bill = 0; bill < count; bill += 1) await saveBill();
  cart().clearCart();
}

async function saveBill(): Promise<string> {
  const { outlet, user, shiftId } = here();
  const level = defaultPriceLevel(await listPriceLevels(outlet.id), outlet.id);
  const dishes = await query<{ id: string; name: string; base_price: number }>(
    'SELECT id, name, base_price FROM menu_items WHERE is_active = 1 AND is_bundle = 0 ORDER BY id LIMIT 3',
  );
  cart().clearCart();
  cart().setOrderType('takeaway');
  cart().setPriceLevel(level?.id ?? null);
  cart().setCustomer({ customerName: 'Ratna' });
  for (const { id, name, base_price } of dishes) {
    cart().addItem({ menu_item_id: id, variant_id: null, name, base_unit_price: base_price, modifiers: [] });
  }
  return (await saveBillFromCart({ cart: cart(), outlet, user, shiftId })).orderId;
}

async function payCart(): Promise<void> {
  const { outlet, user, shiftId } = here();
  const totals = cartTotals(cart(), outlet);
  await processPayment(
    {
      cart: cart(),
      outletId: outlet.id,
      userId: user.id,
      shiftId,
      totals,
      deposit: 0,
      tip: 0,
      tippedId: null,
      debtor: { customerId: null, name: '', phone: '', due: '' },
      toPay: totals.total,
    },
    { method: 'cash', received: totals.total },
  );
}

function here() {
  return {
    outlet: useAppStore.getState().outlet!,
    user: useAuthStore.getState().currentUser!,
    shiftId: useActiveShiftStore.getState().activeShift?.id ?? null,
  };
}
