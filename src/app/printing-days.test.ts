import { expect, test } from 'vitest';
import { query, run } from '@/db/database';
import type { CartLine } from '@/lib/order/cart-line';
import { savePrinterConfig, setCategoryPrinter } from '@/printing/printer-configs';
import { gabungBillSemua } from '@/services/bills/merge-bills';
import { pisahNotaTerbuka } from '@/services/bills/split-bill';
import { bacaBarisPisah } from '@/services/bills/split-lines';
import { sesuaikanMejaNota } from '@/services/floor/tables.service';
import { cancelOrder, voidOrder } from '@/services/order/undo/cancel-void';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
import { saveOrder } from '@/services/order/pay/save-paid';
import { updateOpenOrder } from '@/services/order/bill/update-bill';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import { useReceiptPrintStore } from '@/stores/receipt-print.store';
import { approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { textsOf, type Paper } from '#test/printer/paper';
import { seededRandom } from '#test/random';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { followCommits } from './after-commit';

const STEPS = 80;
const pembatalan = { alasan: 'Tamu berubah pikiran', approvedBy: null };
type Portions = Record<string, number>;

test.each([1, 12, 24, 38])('random day %d: all paper together is what was ordered', async (seed) => {
  const day = await startDay(seededRandom(seed * 104_729));
  for (let step = 0; step < STEPS; step += 1) {
    day.disturbPrinters();
    await day.act();
  }
  await day.printWhatIsOwed();
  expect(day.portionsOnPaper()).toEqual(await day.portionsOrdered());
  expect(day.toldTwiceUnsaid()).toEqual({});
  expect(useKitchenPrintStore.getState().gagal.filter(({ kabar }) => !kabar)).toEqual([]);
  expect(day.receipts()).toEqual(await day.salesHere());
  day.end();
});

/** A counter where anything may happen next, with printers that fail in the middle of a word. */
class Day {
  readonly #printers = { kasir: new FakePrinter(), dapur: new FakePrinter(), bar: new FakePrinter() };
  readonly #bills: string[] = [];
  readonly #sales: string[] = [];
  /** What waiters' phones have printed themselves. */
  readonly #printedElsewhere: Portions = {};
  /** Paid just before the app ended: nobody has asked for these receipts. */
  readonly #unheard = new Set<string>();
  #forget = followCommits();

  constructor(
    readonly counter: Counter,
    readonly random: (below: number) => number,
    readonly menu: readonly CartLine[],
  ) {
    plugInPrinters(this.#printers);
    useKitchenPrintStore.setState({ gagal: [], mencetak: {} });
  }

  disturbPrinters(): void {
    for (const printer of [this.#printers.dapur, this.#printers.bar]) {
      if (this.random(3) === 0) printer.isOff = !printer.isOff;
      printer.breaksAfter = this.random(5) === 0 ? this.random(600) : Infinity;
      printer.losesAnswers = this.random(6) === 0;
      printer.writeMs = this.random(3) === 0 ? 5 : 0;
    }
  }

  /**
   * The next change may come while this one is still being printed. Now and then the app ends right after the change
   * was stored, before anybody could follow it.
   */
  async act(): Promise<void> {
    const isLast = this.random(8) === 0;
    if (isLast) {
      await this.#settled();
      this.#forget();
    }
    const sold = this.#sales.length;
    await this.#step();
    if (!isLast) return this.random(2) ? this.#settled() : undefined;
    for (const id of this.#sales.slice(sold)) this.#unheard.add(id);
    await this.#restart();
  }

  async printWhatIsOwed(): Promise<void> {
    await this.#settled();
    for (const printer of Object.values(this.#printers)) {
      Object.assign(printer, { isOff: false, breaksAfter: Infinity, losesAnswers: false });
    }
    await this.#restart();
    const { gagal, kirim } = useKitchenPrintStore.getState();
    await Promise.all(gagal.map(({ orderId }) => kirim(orderId)));
    await this.#restart();
  }

  /**
   * By dish: what is to be made, less what was called off. Paper that broke off tells nothing, and what came out
   * without an answer is told again.
   */
  portionsOnPaper(): Portions {
    const sum = { ...this.#printedElsewhere };
    for (const { dish, count } of this.#told(false)) sum[dish] = (sum[dish] ?? 0) + count;
    return withoutNothing(sum);
  }

  /** What cooks have on paper already and get again, unless it says so. */
  toldTwiceUnsaid(): Portions {
    const sum: Portions = {};
    const add = (dish: string, count: number) => {
      const what = `${count < 0 ? 'BATAL ' : ''}${dish}`;
      sum[what] = (sum[what] ?? 0) + Math.abs(count);
    };
    for (const { dish, count, isDoubted } of this.#told(true)) if (!isDoubted) add(dish, count);
    for (const { dish, count, isDoubted } of [...this.#told(true), ...this.#told(false)]) {
      const what = `${count < 0 ? 'BATAL ' : ''}${dish}`;
      if (isDoubted) sum[what] = Math.max(0, (sum[what] ?? 0) - Math.abs(count));
    }
    return withoutNothing(sum);
  }

  /** What stands on whole tickets: those that the tablet knows to be out, or the others. */
  #told(isUnanswered: boolean): { dish: string; count: number; isDoubted: boolean }[] {
    const { dapur, bar } = this.#printers;
    return [dapur, bar].flatMap(({ paper }) => {
      const documents = paper.documents.filter((one) => Boolean(one.isUnanswered) === isUnanswered);
      return sheetsOf({ ...paper, documents }).flatMap((text) => {
        const [, doubted = ''] = /MUNGKIN SUDAH TERCETAK( \*{3}[^]*?\n-|[^]*)/.exec(text) ?? [];
        const place = text.indexOf(doubted);
        return [...text.matchAll(/^(BATAL |UBAH |)(\d+)x (.+)$/gm)].map((line) => ({
          dish: line[3]!,
          count: { 'BATAL ': -1, 'UBAH ': 0, '': 1 }[line[1]!]! * Number(line[2]),
          isDoubted: line.index >= place && line.index < place + doubted.length,
        }));
      });
    });
  }

  /** A sale that was undone may be eaten: its paper stands. */
  async portionsOrdered(): Promise<Portions> {
    const rows = await query<{ name: string; portions: number }>(
      `SELECT UPPER(oi.name) AS name, SUM(oi.quantity) AS portions FROM order_items AS oi
       JOIN orders ON orders.id = oi.order_id WHERE orders.status <> 'cancelled' AND oi.cancelled = 0 GROUP BY 1`,
    );
    return withoutNothing(Object.fromEntries(rows.map(({ name, portions }) => [name, portions])));
  }

  receipts(): string[] {
    return sheetsOf(this.#printers.kasir.paper)
      .map((text) => /No: (\S+)/.exec(text)![1]!)
      .toSorted();
  }

  async salesHere(): Promise<string[]> {
    const orders = await query<{ id: string; nomor: string }>(
      "SELECT id, local_order_number AS nomor FROM orders WHERE status IN ('paid', 'voided')",
    );
    return orders.flatMap(({ id, nomor }) => (this.#unheard.has(id) ? [] : [nomor])).toSorted();
  }

  end(): void {
    this.#forget();
  }

  async #step(): Promise<void> {
    const bill = this.#bills[this.random(this.#bills.length || 1)];
    const kind = this.random(13);
    if (!bill || kind < 2) await this.#keep();
    else if (kind === 2) await this.#sell();
    else if (kind === 3) await this.#takeOver();
    else if (kind < 8) await this.#change(bill);
    else if (kind === 8) await this.#pay(bill);
    else if (kind === 9) await this.#divide(bill);
    else if (kind === 10) await this.#move(bill);
    else if (kind === 11) await this.#merge(bill);
    else await this.#undo(bill);
  }

  async #keep(): Promise<string> {
    const bill = cashSale(this.counter, this.#order(), { customerName: 'Ratna' });
    const { orderId } = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
    this.#bills.push(orderId);
    return orderId;
  }

  async #sell(): Promise<void> {
    this.#sales.push((await saveOrder(cashSale(this.counter, this.#order()))).orderId);
  }

  /** A waiter's phone has taken the order, and printed it. */
  async #takeOver(): Promise<void> {
    this.#forget();
    const orderId = await this.#keep();
    this.#forget = followCommits();
    await run(
      "UPDATE orders SET owner_device_id = 'hp', local_order_number = 'H' || local_order_number WHERE id = ?",
      [orderId],
    );
    for (const { name, quantity } of await bacaBarisPisah(orderId)) {
      const dish = name.toUpperCase();
      this.#printedElsewhere[dish] = (this.#printedElsewhere[dish] ?? 0) + quantity;
    }
  }

  async #change(orderId: string): Promise<void> {
    const { items, potonganDimuat } = await resumeOrderToCart(orderId);
    const kept = items.flatMap((line, index) => {
      const wish = this.random(4);
      if (wish === 0 && index > 0) return [];
      if (wish === 1) return [{ ...line, quantity: 1 + this.random(4) }];
      return [wish === 2 ? { ...line, notes: ['pedas', 'dingin', ''][this.random(3)]! } : line];
    });
    const cart = [...kept, ...(this.random(2) ? this.#order() : [])];
    const { totals } = cashSale(this.counter, cart);
    const { seller: userId } = this.counter;
    await updateOpenOrder(orderId, cart, totals, null, { userId, potonganDimuat, pembatalan });
  }

  async #pay(orderId: string): Promise<void> {
    const { items, potonganDimuat } = await resumeOrderToCart(orderId);
    await promoteOpenOrderToPaid({ ...cashSale(this.counter, items), orderId, potonganDimuat });
    this.#leave(orderId);
    this.#sales.push(orderId);
  }

  async #divide(orderId: string): Promise<void> {
    const lines = await bacaBarisPisah(orderId);
    if (lines.length < 2) return;
    const [line] = lines;
    const choice = { id: line!.id, jumlah: 1 + this.random(line!.quantity) };
    const { baruId } = await pisahNotaTerbuka(orderId, [choice], this.counter.seller);
    this.#bills.push(baruId);
  }

  async #merge(orderId: string): Promise<void> {
    const other = this.#bills.find((id) => id !== orderId);
    if (!other) return;
    await gabungBillSemua(other, [orderId], this.counter.seller);
    this.#leave(orderId);
  }

  async #move(orderId: string): Promise<void> {
    const [table] = await query<{ id: string }>(
      "SELECT id FROM dining_tables WHERE status = 'available' LIMIT 1 OFFSET ?",
      [this.random(3)],
    );
    if (table) await sesuaikanMejaNota(orderId, 'dine_in', table.id, this.counter.seller);
  }

  async #undo(bill: string): Promise<void> {
    await this.#settled();
    const sale = this.random(2) ? this.#sales.find((id) => !this.#unheard.has(id)) : undefined;
    const { seller: userId } = this.counter;
    const request = { userId, reason: 'Salah pesan', approvedBy: approvalBy(userId) };
    const isOwed = useKitchenPrintStore.getState().gagal.some(({ orderId }) => orderId === sale);
    if (sale && !isOwed) return this.#void(sale, request);
    await cancelOrder({ ...request, orderId: bill });
    this.#leave(bill);
  }

  /** What was never printed is owed no more. */
  async #void(sale: string, request: Omit<Parameters<typeof voidOrder>[0], 'orderId'>): Promise<void> {
    this.#sales.splice(this.#sales.indexOf(sale), 1);
    await voidOrder({ ...request, orderId: sale });
  }

  #order(): CartLine[] {
    const wanted = this.menu.filter(() => this.random(4) === 0);
    return (wanted.length > 0 ? wanted : this.menu.slice(0, 1)).map((line) => ({
      ...line,
      line_id: crypto.randomUUID(),
      quantity: 1 + this.random(3),
    }));
  }

  #leave(orderId: string): void {
    this.#bills.splice(this.#bills.indexOf(orderId), 1);
  }

  /** Nothing is left of what the app remembered; the banner looks for what is owed. */
  async #restart(): Promise<void> {
    this.#forget();
    this.#forget = followCommits();
    useKitchenPrintStore.setState({ gagal: [], mencetak: {} });
    await useKitchenPrintStore.getState().muatTertunda(this.counter.outlet.id);
  }

  async #settled(): Promise<void> {
    const isBusy = () =>
      Object.keys(useKitchenPrintStore.getState().mencetak).length > 0 ||
      Object.values(useReceiptPrintStore.getState().per).some(({ status }) => status === 'mencetak');
    do await new Promise((resolve) => setTimeout(resolve, 1));
    while (isBusy());
  }
}

/** What came out whole. */
function sheetsOf(paper: Paper): string[] {
  return textsOf({ ...paper, documents: paper.documents.filter(({ isCut }) => isCut) });
}

function withoutNothing(portions: Portions): Portions {
  return Object.fromEntries(Object.entries(portions).filter(([, count]) => count !== 0));
}

async function startDay(random: (below: number) => number): Promise<Day> {
  await openTestDatabase({ sample: true });
  const counter = await openCounter();
  for (const type of ['kasir', 'dapur', 'bar'] as const) {
    await savePrinterConfig({ type, device_id: type, chunk_send: 0 });
  }
  const [drinks] = await query<{ id: string }>("SELECT id FROM menu_categories WHERE name = 'Minuman'");
  await setCategoryPrinter(drinks!.id, 'bar');
  return new Day(counter, random, await cartOf(1, 1, 1, 1, 1, 1));
}
