import { bacaSerentak, query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { defaultPriceLevel } from '@/lib/menu/price-levels';
import type { PaymentMethod } from '@/lib/money/payment-methods';
import type { Approval } from '@/lib/people/approval';
import { wibDate, wibDateCompact } from '@/lib/time';
import { savePrinterConfig } from '@/printing/printer-configs';
import { clockIn, clockOut } from '@/services/accounts/absensi.service';
import { saveBillFromCart } from '@/services/bills/save-bill';
import { readExpectedCash } from '@/services/cash/drawer-cash';
import { recordExpense } from '@/services/cash/expense.service';
import { listPayables, recordSupplierPayment } from '@/services/cash/payables';
import { listReceivables, recordReceivablePayment } from '@/services/cash/receivables';
import { createLoyaltyMember } from '@/services/customers/loyalty-members';
import { saveLoyaltyProgram } from '@/services/customers/loyalty.service';
import { lookupMemberBenefits } from '@/services/customers/member-benefits';
import { markLineServed } from '@/services/kitchen/kitchen-marks';
import { listPriceLevels } from '@/services/menu/price-level.service';
import { cartTotals } from '@/services/order/bill/cart-content';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { refundOrder } from '@/services/order/undo/refund-order';
import { processPayment } from '@/services/payment/process-payment';
import { closeShift } from '@/services/shift/close-shift';
import { openShift } from '@/services/shift/open-shift';
import { createMaterial } from '@/services/stock/materials';
import { createPurchaseOrder } from '@/services/stock/purchases';
import { addRecipeLine } from '@/services/stock/recipes';
import { createSupplier, listSuppliers } from '@/services/stock/suppliers';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useCartStore } from '@/stores/cart.store';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';

const MATERIALS = ['Beras', 'Gula', 'Susu', 'Kopi', 'Telur', 'Ayam', 'Tepung', 'Minyak', 'Cokelat', 'Roti'];
const MATERIALS_OF_A_DISH = 3;
const REGULARS = 100;
const PRINTER = 'dapur';
const MINUTE_MS = 60_000;

interface Dish {
  id: string;
  name: string;
  base_price: number;
}

const cart = useCartStore.getState;
const phoneOf = (regular: number) => `0813${10_000_000 + regular}`;

/** Recipes, a supplier, members, and a printer in the kitchen. */
export async function furnishCafe(): Promise<void> {
  const { outlet, user } = here();
  await runBatch([settingUpsertStatement('feature_recipe_enabled', '1')]);
  await run('UPDATE outlets SET payment_credit = 1');
  await useAppStore.getState().hydrateFromDb();
  const materials: string[] = [];
  for (const name of MATERIALS) {
    materials.push(await createMaterial({ name, unit: 'kg', cost: 20_000, min_stock: 5 }, user.id));
  }
  for (const [at, { id }] of (await readDishes()).entries()) {
    for (let part = 0; part < MATERIALS_OF_A_DISH; part += 1) {
      await addRecipeLine(id, materials[(at + part * 3) % materials.length]!, 0.05, 'kg', outlet.id);
    }
  }
  await createSupplier({ name: 'Toko Makmur' }, user.id);
  const program = { programName: 'Teman Kopi', pointsPerRupiah: 0.001, inactivityMonths: 12 };
  await saveLoyaltyProgram(outlet.id, program, user.id);
  for (let regular = 0; regular < REGULARS; regular += 1) {
    await createLoyaltyMember(outlet.id, { name: `Ibu Ratna ${regular}`, phone: phoneOf(regular) }, user.id);
  }
  for (const type of ['dapur', 'bar'] as const) await savePrinterConfig({ type, device_id: PRINTER });
}

/** A page that is loaded anew finds no printer until it is plugged in again. */
export function plugInPrinter(): void {
  plugInPrinters({ [PRINTER]: new FakePrinter() });
}

/** All that a café's tablet stores from the first clock-in on, at the times of that day. */
export async function playDay(
  opensAt: string,
  sales: number,
  { closes }: { closes: boolean },
): Promise<void> {
  const { outlet, user } = here();
  const approvedBy = user.id as Approval;
  plugInPrinter();
  const clock = holdClock(Date.parse(opensAt));
  try {
    await clockIn(outlet.id, user.id);
    const opening = { userId: user.id, outletId: outlet.id, name: 'Pagi', openingCash: 500_000 };
    const shiftId = await openShift(opening);
    await buy(shiftId, user.id);
    await createLoyaltyMember(outlet.id, { name: 'Sari', phone: `0812${wibDateCompact()}` }, user.id);
    const dishes = await readDishes();
    const sold: string[] = [];
    for (let sale = 0; sale < sales; sale += 1) {
      clock.pass(4);
      sold.push(await sell(sale, dishes, shiftId));
    }
    for (const orderId of sold.slice(0, 2)) {
      const undoing = { orderId, userId: user.id, approvedBy, activeShiftId: shiftId };
      await refundOrder({ ...undoing, reason: 'Salah pesan' });
    }
    await recordExpense({
      outletId: outlet.id,
      categoryId: null,
      shiftId,
      description: 'Es batu',
      amount: 25_000,
      expenseDate: wibDate(),
      paymentSource: 'cash',
      isRecurring: false,
      notes: null,
      userId: user.id,
    });
    for (const { id: receivableId, amount } of await listReceivables(outlet.id, 'open')) {
      const payment = { shiftId, amount, method: 'cash', notes: null, userId: user.id } as const;
      await recordReceivablePayment({ ...payment, receivableId });
    }
    if (!closes) return;
    const closingCashActual = await bacaSerentak((read) => readExpectedCash(shiftId, read));
    await closeShift({ shiftId, userId: user.id, closingCashActual, approvedBy });
    await clockOut(outlet.id, user.id);
  } finally {
    clock.release();
  }
}

async function sell(sale: number, dishes: readonly Dish[], shiftId: string): Promise<string> {
  const { outlet, user } = here();
  const isOnAccount = sale % 30 === 5;
  const isSavedFirst = sale % 3 === 0;
  const level = defaultPriceLevel(await listPriceLevels(outlet.id), outlet.id);
  cart().clearCart();
  cart().setOrderType('takeaway');
  cart().setPriceLevel(level?.id ?? null);
  if (isSavedFirst) cart().setCustomer({ customerName: `Tamu ${sale}` });
  for (let line = 0; line <= sale % 4; line += 1) {
    const { id, name, base_price } = dishes[(sale + line * 5) % dishes.length]!;
    const dish = { menu_item_id: id, variant_id: null, name, base_unit_price: base_price, modifiers: [] };
    cart().addItem({ ...dish, quantity: (sale + line) % 5 === 0 ? 2 : 1 });
  }
  if (sale % 10 === 1) {
    const sum = cartTotals(cart(), outlet).total;
    const member = await lookupMemberBenefits(outlet.id, phoneOf((sale * 7) % REGULARS), sum);
    cart().setLoyaltyInfo(member!);
  }
  if (isSavedFirst) {
    const { orderId } = await saveBillFromCart({ cart: cart(), outlet, user, shiftId });
    cart().hydrateFromOrder(await resumeOrderToCart(orderId));
  }
  const method: PaymentMethod = isOnAccount ? 'credit' : sale % 3 === 1 ? 'qris' : 'cash';
  const totals = cartTotals(cart(), outlet);
  const shown = { cart: cart(), outletId: outlet.id, userId: user.id, shiftId, totals, toPay: totals.total };
  const debtor = { customerId: null, name: isOnAccount ? `Pak Budi ${sale}` : '', phone: '', due: '' };
  const { orderId } = await processPayment(
    { ...shown, deposit: 0, tip: 0, tippedId: null, debtor },
    {
      method,
      received: totals.total,
      bonApprovedBy: user.id as Approval,
      proof: method === 'qris' ? new Blob(['foto']) : null,
    },
  );
  cart().clearCart();
  const isPrinting = () => Object.keys(useKitchenPrintStore.getState().mencetak).length > 0;
  while (isPrinting()) await new Promise((resolve) => setTimeout(resolve));
  const lines = await query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [orderId]);
  await markLineServed(...lines.map(({ id }) => id));
  return orderId;
}

/** What is bought in the morning is paid at once. */
async function buy(shiftId: string, userId: string): Promise<void> {
  const [supplier] = await listSuppliers();
  const materials = await query<{ id: string }>('SELECT id FROM inventory_materials');
  const items = materials.map(({ id }) => ({ materialId: id, quantity: 20, unitCost: 20_000 }));
  await createPurchaseOrder({ supplierId: supplier!.id, purchaseDate: wibDate(), items, createdBy: userId });
  for (const { purchase_order_id: purchaseOrderId, outstanding: amount } of await listPayables()) {
    await recordSupplierPayment({
      purchaseOrderId,
      shiftId,
      amount,
      method: 'transfer',
      notes: null,
      userId,
    });
  }
}

function readDishes(): Promise<Dish[]> {
  return query(
    'SELECT id, name, base_price FROM menu_items WHERE is_active = 1 AND is_bundle = 0 ORDER BY name',
  );
}

function here() {
  return { outlet: useAppStore.getState().outlet!, user: useAuthStore.getState().currentUser! };
}

/** The page's clock stands still at another time, and goes on when it is told. */
function holdClock(start: number): { pass: (minutes: number) => void; release: () => void } {
  const RealDate = globalThis.Date;
  let now = start;
  globalThis.Date = class extends RealDate {
    constructor(...values: []) {
      super(...(values.length > 0 ? values : ([now] as unknown as [])));
    }
    static override now = () => now;
  } as DateConstructor;
  return {
    pass: (minutes) => (now += minutes * MINUTE_MS),
    release: () => (globalThis.Date = RealDate),
  };
}
