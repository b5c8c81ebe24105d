import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clearCachedOutletId } from '@/db/current-outlet';
import { getFirst, query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { formatQty } from '@/lib/money/quantity';
import { buildOpnameRows, opnamePostItems } from '@/lib/stock/opname-count';
import { todayWib } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { voidOrder } from '@/services/order/undo/cancel-void';
import { refundOrderItems } from '@/services/order/undo/refund-items';
import { saveOrder } from '@/services/order/pay/save-paid';
import { createOutlet } from '@/services/settings/outlets.service';
import { approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { seededRandom } from '#test/random';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { cancelProductionBatch } from './cancel-production';
import { cancelPurchaseOrder } from './cancel-purchase';
import { createMaterial } from './materials';
import { postStockOpname, readStockToCount } from './opname';
import { createProductionBatch } from './production.service';
import { createPurchaseOrder, type PurchaseOrderInput } from './purchases';
import { addRecipeLine } from './recipes';
import { recordStockMutation } from './stock';
import { createStockTransfer, summarizeStockTransfers } from './transfer.service';

const STEPS = 160;
const HOURS_BETWEEN = 3;
/** What one portion takes, typed in a unit a thousandth as large as that of the stock. */
const PORTION_GRAMS = [250, 12.5, 0.3];

beforeEach(() => vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => vi.useRealTimers());

test.each([1, 2, 3])('random weeks %d: stock, prices and debts equal a sum of their own', async (seed) => {
  const weeks = await startWeeks(seededRandom(seed * 6151));
  for (let step = 0; step < STEPS; step += 1) {
    vi.setSystemTime(Date.now() + HOURS_BETWEEN * 3_600_000);
    await weeks.act();
    await weeks.compare();
  }
  expect(weeks.moved).toBeGreaterThan(STEPS / 20);
});

interface Stock {
  quantity: number;
  /** The outlet's own price. */
  cost: number | null;
}

interface Purchase {
  outletId: string;
  items: PurchaseOrderInput['items'];
}

interface Batch {
  outletId: string;
  used: readonly { materialId: string; quantity: number }[];
  made: number;
  cost: number;
}

/** Two outlets and a few materials, of which this keeps its own books. */
class Weeks {
  moved = 0;
  #debt = 0;
  #movedValue = 0;
  #nextPrice = 1000;
  readonly #stocks = new Map<string, Stock>();
  readonly #prices = new Map<string, number>();
  readonly #purchases = new Map<string, Purchase>();
  readonly #batches = new Map<string, Batch>();
  readonly #sales = new Map<string, { itemId: string; lineId: string; portions: number }>();

  constructor(
    readonly counter: Counter,
    readonly random: (below: number) => number,
    readonly outlets: readonly string[],
    /** Each dish takes the material at its own place. */
    readonly materials: readonly string[],
    /** Made of them in the kitchen, and never bought. */
    readonly dough: string,
  ) {}

  async act(): Promise<void> {
    const kind = this.random(13);
    if (kind <= 2) return this.#buy();
    if (kind === 3) return this.#cancelPurchase();
    if (kind <= 5) return this.#transfer();
    if (kind === 6) return this.#count();
    if (kind === 7) return this.#spoil();
    if (kind === 8) return this.#giveBack();
    if (kind <= 10) return this.#produce();
    if (kind === 11) return this.#cancelBatch();
    return this.#sell();
  }

  async compare(): Promise<void> {
    const rows = await query<{ outlet_id: string; material_id: string } & Stock & { logged: number }>(
      `SELECT outlet_id, material_id, quantity, cost, COALESCE((SELECT SUM(quantity) FROM stock_mutations
         WHERE outlet_id = stok.outlet_id AND material_id = stok.material_id), 0) AS logged
       FROM outlet_stocks AS stok`,
    );
    for (const { outlet_id, material_id, quantity, cost, logged } of rows) {
      const stock = this.#stock(outlet_id, material_id);
      expect(quantity).toBeCloseTo(stock.quantity, 6);
      expect(logged).toBeCloseTo(stock.quantity, 6);
      expect(cost).toBe(stock.cost);
    }
    for (const { id, cost } of await query<{ id: string; cost: number }>(
      'SELECT id, cost FROM inventory_materials',
    )) {
      expect(cost).toBe(this.#prices.get(id) ?? 0);
    }
    expect(await getFirst('SELECT COALESCE(SUM(total_amount), 0) AS debt FROM purchase_orders')).toEqual({
      debt: this.#debt,
    });
    const { total_value, byOutlet } = await summarizeStockTransfers('2000-01-01', '2100-01-01');
    expect(total_value).toBe(this.#movedValue);
    expect(byOutlet.reduce((sum, { net }) => sum + net, 0)).toBe(0);
  }

  async #buy(): Promise<void> {
    const outletId = this.#pick(this.outlets);
    const items = this.#some(this.materials).map((materialId) => ({
      materialId,
      quantity: this.#quantity(),
      unitCost: (this.#nextPrice += 7),
    }));
    await workIn(outletId);
    const id = await createPurchaseOrder({
      supplierId: 'toko',
      purchaseDate: todayWib(),
      items,
      createdBy: this.counter.owner,
    });
    this.#purchases.set(id, { outletId, items });
    this.#debt += amountOf(items);
    for (const { materialId, quantity, unitCost } of items) {
      const stock = this.#stock(outletId, materialId);
      stock.quantity += quantity;
      stock.cost = unitCost;
      this.#prices.set(materialId, unitCost);
    }
  }

  async #cancelPurchase(): Promise<void> {
    if (this.#purchases.size === 0) return;
    const poId = this.#pick([...this.#purchases.keys()]);
    const { outletId, items } = this.#purchases.get(poId)!;
    const isThere = this.#has(outletId, items);
    // Whichever outlet people work in by now.
    await workIn(this.#pick(this.outlets));
    const cancelling = cancelPurchaseOrder({
      poId,
      userId: this.counter.owner,
      alasan: 'salah ketik',
      sinkronBerjalan: false,
    });
    if (!isThere) return expect(cancelling).rejects.toThrow('tidak cukup untuk dibatalkan');
    await cancelling;
    this.#purchases.delete(poId);
    this.#debt -= amountOf(items);
    for (const { materialId, quantity, unitCost } of items) {
      const stock = this.#stock(outletId, materialId);
      stock.quantity -= quantity;
      if (stock.cost === unitCost) stock.cost = this.#lastPrice(materialId, outletId) ?? null;
      if (this.#prices.get(materialId) === unitCost) {
        this.#prices.set(materialId, this.#lastPrice(materialId) ?? unitCost);
      }
    }
  }

  async #produce(): Promise<void> {
    const outletId = this.#pick(this.outlets);
    const grams = this.#some(this.materials).map((materialId) => ({
      materialId,
      quantity: this.#quantity(),
    }));
    const made = this.#quantity();
    const id = await createProductionBatch({
      outletId,
      outputMaterialId: this.dough,
      outputQty: made,
      productionDate: todayWib(),
      items: grams.map((item) => ({ ...item, satuan: 'gram' })),
      notes: null,
      userId: this.counter.owner,
    });
    const used = grams.map((item) => ({ ...item, quantity: item.quantity / 1000 }));
    let value = 0;
    for (const { materialId, quantity } of used) {
      const stock = this.#stock(outletId, materialId);
      value += (stock.cost ?? this.#prices.get(materialId) ?? 0) * quantity;
      stock.quantity -= quantity;
    }
    const cost = Math.round(value / made);
    const dough = this.#stock(outletId, this.dough);
    dough.quantity += made;
    dough.cost = cost;
    this.#batches.set(id, { outletId, used, made, cost });
  }

  async #cancelBatch(): Promise<void> {
    if (this.#batches.size === 0) return this.#produce();
    const productionId = this.#pick([...this.#batches.keys()]);
    const { outletId, used, made, cost } = this.#batches.get(productionId)!;
    const dough = this.#stock(outletId, this.dough);
    const paksa = this.random(2) === 0;
    const userId = this.counter.owner;
    const cancelling = cancelProductionBatch({ productionId, userId, alasan: 'salah timbang', paksa });
    if (!paksa && dough.quantity - made < -1e-9) {
      return expect(cancelling).rejects.toThrow('Hasil batch ini sudah terpakai');
    }
    await cancelling;
    this.#batches.delete(productionId);
    dough.quantity -= made;
    for (const { materialId, quantity } of used) this.#stock(outletId, materialId).quantity += quantity;
    if (dough.cost !== cost) return;
    const before = [...this.#batches.values()].findLast((batch) => batch.outletId === outletId);
    dough.cost = before?.cost ?? null;
  }

  async #transfer(): Promise<void> {
    const [fromOutletId, toOutletId] = this.random(2) ? this.outlets : this.outlets.toReversed();
    const items = this.#some([...this.materials, this.dough]).map((materialId) => ({
      materialId,
      quantity: this.#transferable(this.#stock(fromOutletId!, materialId).quantity),
    }));
    const isThere = this.#has(fromOutletId!, items);
    const moving = createStockTransfer({
      fromOutletId: fromOutletId!,
      toOutletId: toOutletId!,
      transferDate: todayWib(),
      // The same goods on two lines are one.
      items: items.flatMap((item) => [
        { ...item, quantity: item.quantity / 2 },
        { ...item, quantity: item.quantity / 2 },
      ]),
      userId: this.counter.owner,
    });
    if (!isThere) return expect(moving).rejects.toThrow('tidak cukup untuk transfer');
    await moving;
    this.moved += 1;
    let value = 0;
    for (const { materialId, quantity } of items) {
      const [from, to] = [this.#stock(fromOutletId!, materialId), this.#stock(toOutletId!, materialId)];
      const price = from.cost ?? this.#prices.get(materialId) ?? 0;
      value += price * quantity;
      from.quantity -= quantity;
      to.quantity += quantity;
      to.cost ??= price || null;
    }
    this.#movedValue += Math.round(value);
  }

  async #count(): Promise<void> {
    const outletId = this.#pick(this.outlets);
    const userId = this.counter.owner;
    const counted = new Map(this.#some(this.materials).map((id) => [id, this.#quantity()]));
    const rows = buildOpnameRows(
      await readStockToCount(userId, outletId),
      Object.fromEntries([...counted].map(([id, quantity]) => [id, formatQty(quantity)])),
    );
    await postStockOpname({ sesiId: newId(), userId, outletId, items: opnamePostItems(rows) });
    for (const [materialId, quantity] of counted) {
      const row = await getFirst<{ quantity: number }>(
        'SELECT quantity FROM outlet_stocks WHERE outlet_id = ? AND material_id = ?',
        [outletId, materialId],
      );
      // What nobody sees stays behind the third decimal.
      expect(Math.abs((row?.quantity ?? 0) - quantity)).toBeLessThan(0.0006);
      this.#stock(outletId, materialId).quantity = row?.quantity ?? 0;
    }
  }

  async #spoil(): Promise<void> {
    const [outletId, materialId] = [this.#pick(this.outlets), this.#pick([...this.materials, this.dough])];
    const quantity = -this.#quantity() / 10;
    const userId = this.counter.owner;
    await recordStockMutation({ outletId, materialId, type: 'spoilage', quantity, userId });
    this.#stock(outletId, materialId).quantity += quantity;
  }

  async #sell(): Promise<void> {
    const place = this.random(this.materials.length);
    const portions = 1 + this.random(9);
    const line = (await cartOf(1, 1, 1))[place]!;
    const { orderId } = await saveOrder(cashSale(this.counter, [{ ...line, quantity: portions }]));
    const sold = await getFirst<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [orderId]);
    this.#sales.set(orderId, { itemId: line.menu_item_id, lineId: sold!.id, portions });
    this.#use(place, portions);
  }

  /** A few portions come back, or the whole sale is undone. */
  async #giveBack(): Promise<void> {
    if (this.#sales.size === 0) return this.#sell();
    const orderId = this.#pick([...this.#sales.keys()]);
    const { itemId, lineId, portions } = this.#sales.get(orderId)!;
    const place = (await cartOf(1, 1, 1)).findIndex((line) => line.menu_item_id === itemId);
    const { owner: userId, shiftId: activeShiftId } = this.counter;
    const undoing = { orderId, userId, approvedBy: approvalBy(userId), reason: 'Salah pesan', activeShiftId };
    this.#sales.delete(orderId);
    if (this.random(2)) {
      await voidOrder(undoing);
      return this.#use(place, -portions);
    }
    const returned = 1 + this.random(portions);
    const items = [{ order_item_id: lineId, quantity: returned }];
    await refundOrderItems({ ...undoing, refundId: newId(), items });
    this.#use(place, -returned);
  }

  #use(place: number, portions: number): void {
    this.#stock(this.counter.outlet.id, this.materials[place]!).quantity -=
      (portions * PORTION_GRAMS[place]!) / 1000;
  }

  #lastPrice(materialId: string, outletId?: string): number | undefined {
    return [...this.#purchases.values()]
      .filter((purchase) => !outletId || purchase.outletId === outletId)
      .flatMap(({ items }) => items)
      .findLast((item) => item.materialId === materialId)?.unitCost;
  }

  #stock(outletId: string, materialId: string): Stock {
    const key = `${outletId} ${materialId}`;
    const stock = this.#stocks.get(key) ?? { quantity: 0, cost: null };
    this.#stocks.set(key, stock);
    return stock;
  }

  /** As far as three decimals show it. */
  #has(outletId: string, items: readonly { materialId: string; quantity: number }[]): boolean {
    return items.every(
      ({ materialId, quantity }) => quantity - this.#stock(outletId, materialId).quantity < 0.00050005,
    );
  }

  /** From a pinch to a truckload. */
  #quantity(): number {
    return (1 + this.random(999)) * 10 ** (this.random(5) - 3);
  }

  /** Often all that is shown, which is what people move to empty a shelf. */
  #transferable(stock: number): number {
    const shown = Math.round(stock * 1000) / 1000;
    if (shown <= 0 || this.random(4) === 0) return this.#quantity();
    return this.random(2) ? shown : Math.max(0.001, Math.round(stock * 300) / 1000);
  }

  #pick<Value>(values: readonly Value[]): Value {
    return values[this.random(values.length)]!;
  }

  #some<Value>(values: readonly Value[]): Value[] {
    const chosen = values.filter(() => this.random(2));
    return chosen.length > 0 ? chosen : [this.#pick(values)];
  }
}

async function startWeeks(random: (below: number) => number): Promise<Weeks> {
  await openTestDatabase({ sample: true });
  const counter = await openCounter();
  await runBatch([
    settingUpsertStatement('feature_recipe_enabled', '1'),
    insertRow('suppliers', { id: 'toko', name: 'Toko', is_active: 1 }),
  ]);
  const branch = await createOutlet({ name: 'Cabang', userId: counter.owner });
  const dishes = await cartOf(1, 1, 1);
  const materials: string[] = [];
  for (const [place, grams] of PORTION_GRAMS.entries()) {
    const id = await createMaterial({ name: `Bahan ${place}`, unit: 'kg' }, counter.owner);
    await run(
      "INSERT INTO satuan_konversi (id, material_id, nama, faktor, is_active) VALUES (?, ?, 'gram', 0.001, 1)",
      [newId(), id],
    );
    await addRecipeLine(dishes[place]!.menu_item_id, id, grams, 'gram', counter.outlet.id);
    materials.push(id);
  }
  const dough = await createMaterial({ name: 'Adonan', unit: 'kg' }, counter.owner);
  return new Weeks(counter, random, [counter.outlet.id, branch], materials, dough);
}

async function workIn(outletId: string): Promise<void> {
  await runBatch([settingUpsertStatement('outlet_id', outletId)]);
  clearCachedOutletId();
}

function amountOf(items: PurchaseOrderInput['items']): number {
  return Math.round(items.reduce((sum, { quantity, unitCost }) => sum + quantity * unitCost, 0));
}
