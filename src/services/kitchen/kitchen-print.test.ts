/*
 * Runs kitchen printing end to end: sales and bills are stored in a test database, printed to fake
 * Bluetooth printers, and judged by the text that arrives there. Reading a printer's paper also
 * takes it away, so a later check sees just what has come out since. That is how the tests prove
 * that something was not printed twice: they empty the printer, print again and expect nothing.
 * Some changes go through the real order services, others are written straight into the tables to
 * stand for another device, an odd clock or a later time.
 */
import { beforeEach, expect, test } from 'vitest';
import { getFirst, query, run } from '@/db/database';
import { onCommitted, type BillChange, type CommittedChange } from '@/lib/committed';
import type { CartLine } from '@/lib/order/cart-line';
import { savePrinterConfig, setCategoryLabel, setCategoryPrinter } from '@/printing/printer-configs';
import { gabungBillSebagian } from '@/services/bills/merge-bills';
import { moveOpenOrder } from '@/services/floor/tables.service';
import { refundOrderItems } from '@/services/order/undo/refund-items';
import { cancelOrder, voidOrder } from '@/services/order/undo/cancel-void';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { saveOrder } from '@/services/order/pay/save-paid';
import { updateOpenOrder } from '@/services/order/bill/update-bill';
import { approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { queueKitchenPrint } from './kitchen-print.service';
import { kitchenReprintMessage, reprintKitchenTickets, reprintOrderLabels } from './kitchen-reprint';
import { listUnprintedKitchenOrders } from './owed-prints';
import { printMovedDishesNotice, printTableMove } from './table-notices';

let counter: Counter;
let dapur: FakePrinter;
let bar: FakePrinter;

// Minuman alone is sent to the bar by hand. Pudding Karamel has no station set here and comes out
// at dapur, so a Kopi Susu tests the bar and a pudding the kitchen.
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  [dapur, bar] = [new FakePrinter(), new FakePrinter()];
  plugInPrinters({ dapur, bar });
  await savePrinterConfig({ type: 'dapur', device_id: 'dapur' });
  await savePrinterConfig({ type: 'bar', device_id: 'bar' });
  await setCategoryPrinter(await categoryOf('Minuman'), 'bar');
});

// Both stations print at the same time and each confirms its own paper. The bar's failure
// therefore leaves dapur's ticket counted as told, and the second print has one job left.
test('a station that failed gets its own paper later, and the other no second one', async () => {
  const { orderId } = await saveOrder(
    cashSale(counter, await menuLines({ 'Kopi Susu': 1, 'Pudding Karamel': 2 })),
  );
  // Nothing has been printed yet, so the sale is owed as soon as it is stored.
  expect(await owed()).toEqual([orderId]);
  // A printer that is off fails while connecting, before anything is written. The failure is then
  // no PaperInDoubt, and the message may say plainly that the order is not printed.
  bar.isOff = true;
  const failed = await queueKitchenPrint(orderId);
  expect(failed).toMatchObject({ status: 'gagal', gagal: ['bar'], tercetak: ['dapur'] });
  expect(kitchenReprintMessage(failed)).toMatch(
    /^Pesanan belum tercetak di printer bar\. Gagal menghubungkan/,
  );
  // This also empties dapur, so the empty list at the end proves that the retry sent it no second
  // ticket.
  expect(portionsOn(dapur)).toEqual(['2x PUDDING KARAMEL']);
  expect(await owed()).toEqual([orderId]);

  bar.isOff = false;
  expect(await queueKitchenPrint(orderId)).toEqual({ status: 'tercetak', tujuan: ['bar'] });
  expect(portionsOn(bar)).toEqual(['1x KOPI SUSU']);
  expect([await owed(), portionsOn(dapur)]).toEqual([[], []]);
});

// Here the paper does arrive, but the write fails for want of an answer. That makes it a
// PaperInDoubt, which sets mungkinTercetak on the result and in the list of owed orders.
test('what may be out already says so when it is printed again, and only that', async () => {
  const bill = await saveBill({ 'Pudding Karamel': 2 });
  dapur.losesAnswers = true;
  const unanswered = await queueKitchenPrint(bill);
  expect(kitchenReprintMessage(unanswered)).toMatch(/^Pesanan mungkin sudah tercetak di printer dapur\. /);
  expect(dapur.takeTexts()[0]).not.toContain('MUNGKIN');
  expect(await listUnprintedKitchenOrders(counter.outlet.id)).toMatchObject([{ mungkinTercetak: true }]);
  Object.assign(dapur, { isOff: false, losesAnswers: false });
  // The bill grows from 2 to 3 while the first ticket is in doubt. The next paper must keep the
  // two apart: 2x that may be out already, and 3 - 2 = 1x that the kitchen surely hasn't seen.
  await run('UPDATE order_items SET quantity = 3 WHERE order_id = ?', [bill]);
  expect(await queueKitchenPrint(bill)).toEqual({ status: 'tercetak', tujuan: ['dapur'] });
  expect(dapur.takeTexts()[0]).toMatch(
    /MUNGKIN SUDAH TERCETAK \*{3}\n2x PUDDING KARAMEL\n-+\n1x PUDDING KARAMEL\n/,
  );
  // The order of the two calls matters: owed() is read before the extra print, so it shows that
  // the print above settled the debt by itself.
  expect([await owed(), await queueKitchenPrint(bill)]).toEqual([[], { status: 'tidak-ada' }]);
});

// Whether or not the customer's name already carries the table, the ticket must show the table
// once and the name on the line below it.
test('food for a game says where its players are, not that it is taken away', async () => {
  const { payment: _, ...food } = cashSale(counter, await menuLines({ 'Pudding Karamel': 1 }));
  const arena = { sesiId: 'main', meja: 'Meja 3' };
  // As the counter names it, and as guests do who order by the table's code.
  for (const customerName of ['Budi', 'Meja 3 · Budi']) {
    const { orderId } = await saveOrderOpen({ ...food, customerName, deliveryPartnerId: null, arena });
    await queueKitchenPrint(orderId);
    expect(dapur.takeTexts()[0]).toMatch(/^ +Meja 3\n +Budi$/m);
    // The row is changed directly, so the old table is no longer in the order. The notice can name
    // Meja 3 because that is what the kitchen was last told.
    await run("UPDATE orders SET arena_meja = 'Meja 5' WHERE id = ?", [orderId]);
    await printTableMove(orderId);
    expect(dapur.takeTexts()[0]).toMatch(/PINDAH MEJA[^]*Meja 3 -> Meja 5/);
  }
});

// Voiding a paid sale differs from cancelling an open bill, which does print BATAL lines. If the
// two were treated alike, each returned payment would send the kitchen a cancellation for food
// long served.
test('what was eaten and paid is not called off when its money goes back', async () => {
  const { orderId } = await saveOrder(cashSale(counter, await menuLines({ 'Pudding Karamel': 1 })));
  await queueKitchenPrint(orderId);
  dapur.takeTexts();
  const { seller: userId } = counter;
  await voidOrder({ orderId, userId, reason: 'Salah', approvedBy: approvalBy(userId) });
  // As the next sync does, which brings the order back.
  expect([await queueKitchenPrint(orderId), dapur.takeTexts()]).toEqual([{ status: 'tidak-ada' }, []]);
});

// One of the three puddings moves, so the notice must say 1x and not the 3x of the line it was
// taken from.
test('a dish that goes to another table is named, with where it comes from', async () => {
  const [source, target] = [await saveBill({ 'Pudding Karamel': 3 }), await saveBill({ 'Kopi Susu': 1 })];
  const tables = await query<{ id: string; nomor: string }>(
    'SELECT id, table_number AS nomor FROM dining_tables LIMIT 2',
  );
  // Both bills get a table and are printed first, so the kitchen knows them before the dish moves.
  for (const [index, id] of [source, target].entries()) {
    await run('UPDATE orders SET table_id = ? WHERE id = ?', [tables[index]!.id, id]);
    await queueKitchenPrint(id);
  }
  dapur.takeTexts();
  // The notice gets its ids from the change that the merge announces on commit, so the test fails
  // too if that change lacks the dishes or the other order.
  const changes: CommittedChange[] = [];
  const stop = onCommitted((change) => changes.push(change));
  const [line] = await query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [source]);
  await gabungBillSebagian(target, source, [{ id: line!.id, jumlah: 1 }], counter.owner);
  stop();
  const merged = changes.find(({ kind }) => kind === 'merged') as BillChange;
  await printMovedDishesNotice(merged.orderId, merged.dishesFrom!, merged.otherOrderId!);
  expect(dapur.takeTexts()[0]).toMatch(
    new RegExp(
      `PINDAH PESANAN[^]* 1x Pudding Karamel\\n[^]*\\(Meja\\s+${tables[0]!.nomor}\\)\\n *ke Meja ${tables[1]!.nomor}\\n`,
    ),
  );
});

// The wish holds a line break followed by "9x NASI GRATIS", which would read like a dish if it
// began a line. The break has to become a space, and wrapped text must stay indented below the
// first words.
test('what a guest wishes is broken between its words, and never begins a line of its own', async () => {
  const [line] = await menuLines({ 'Pudding Karamel': 1 });
  const notes = 'Tanpa saus, sendok dua\n9x NASI GRATIS untuk semua';
  await queueKitchenPrint((await saveOrder(cashSale(counter, [{ ...line!, notes }]))).orderId);
  expect(dapur.takeTexts()[0]).toContain('\n  >> Tanpa saus, sendok dua 9x\n     NASI GRATIS untuk semua\n');
});

test('a bill tells the kitchen what changes, and two prints at once tell it once', async () => {
  const bill = await saveBill({ 'Pudding Karamel': 1 });
  // Neither call waits for the other here. afterPrintsOf puts the second behind the first, so it
  // looks at the order once the 1x is confirmed and finds nothing left to tell.
  await Promise.all([queueKitchenPrint(bill), queueKitchenPrint(bill)]);
  expect(portionsOn(dapur)).toEqual(['1x PUDDING KARAMEL']);
  const { items, potonganDimuat } = await resumeOrderToCart(bill);
  // The pudding goes from 1 to 3, so dapur must hear 3 - 1 = 2x under TAMBAHAN, while the coffee
  // is wholly new to the bar.
  const more = [{ ...items[0]!, quantity: 3 }, ...(await menuLines({ 'Kopi Susu': 1 }))];
  const { totals, seller: userId } = { ...cashSale(counter, more), ...counter };
  await updateOpenOrder(bill, more, totals, null, { userId, potonganDimuat, notes: '' });
  await queueKitchenPrint(bill);
  expect(dapur.takeTexts()[0]).toMatch(/TAMBAHAN[\s\S]*\n2x PUDDING KARAMEL\n/);
  expect(portionsOn(bar)).toEqual(['1x KOPI SUSU']);
  // The three puddings are called off as 1x and 2x, the same portions in which the kitchen got
  // them, not as a single 3x.
  await cancelOrder({ orderId: bill, userId, reason: 'Tamu pergi', approvedBy: null });
  await queueKitchenPrint(bill);
  expect([portionsOn(dapur), portionsOn(bar)]).toEqual([
    ['BATAL 1x PUDDING KARAMEL', 'BATAL 2x PUDDING KARAMEL'],
    ['BATAL 1x KOPI SUSU'],
  ]);
});

// A printer owes nothing for sales older than its created_at. Moving that date past the sale and
// back again makes the debt vanish and return without touching the order.
test('nothing is owed of what was undone, nor to a printer that came later', async () => {
  const orderId = (await saveOrder(cashSale(counter, await menuLines({ 'Kopi Susu': 1 })))).orderId;
  await run("UPDATE printer_configs SET created_at = '2999-01-01' WHERE type = 'bar'");
  expect(await owed()).toEqual([]);
  await run("UPDATE printer_configs SET created_at = '2000-01-01' WHERE type = 'bar'");
  expect(await owed()).toEqual([orderId]);
  const { seller: userId } = counter;
  await voidOrder({ orderId, userId, reason: 'Salah', approvedBy: approvalBy(userId) });
  expect(await owed()).toEqual([]);
});

test('a printer that was chosen while the clock was ahead owes what it did not print since', async () => {
  // This sale came before the printer was given its wrong date. It must stay out of the list even
  // after that date has been corrected.
  await saveOrder(cashSale(counter, await menuLines({ 'Kopi Susu': 1 })));
  await run("UPDATE printer_configs SET created_at = '2999-01-01' WHERE type = 'bar'");
  bar.isOff = true;
  const { orderId } = await saveOrder(cashSale(counter, await menuLines({ 'Kopi Susu': 1 })));
  // The print fails, yet printer times are corrected before the plan is loaded. Without that step
  // the year 2999 would make the new sale look older than the printer, and its missing paper would
  // go unnoticed.
  expect(await queueKitchenPrint(orderId)).toMatchObject({ status: 'gagal' });
  expect(await owed()).toEqual([orderId]);
});

// The drink was told to dapur, and that still counts after its category moves. Otherwise the bar
// would make a second coffee, or the kitchen would get a cancellation for one already paid.
test('the bar owes nothing of what was paid when the kitchen still made its drinks', async () => {
  const drinks = await categoryOf('Minuman');
  await setCategoryPrinter(drinks, 'dapur');
  const { orderId } = await saveOrder(cashSale(counter, await menuLines({ 'Kopi Susu': 1 })));
  await queueKitchenPrint(orderId);
  expect(portionsOn(dapur)).toEqual(['1x KOPI SUSU']);
  for (const station of ['bar', 'none'] as const) {
    await setCategoryPrinter(drinks, station);
    expect([await owed(), await queueKitchenPrint(orderId)]).toEqual([[], { status: 'tidak-ada' }]);
  }
});

test('a dish that was given back before its paper came out is not made any more', async () => {
  const { orderId } = await saveOrder(cashSale(counter, await menuLines({ 'Pudding Karamel': 3 })));
  // Each call refunds one portion and returns what dapur printed because of it. portionsOn also
  // catches BATAL lines, so an empty list means no cancellation either.
  const giveBack = async (refundId: string) => {
    const [line] = await query<{ id: string }>('SELECT id FROM order_items WHERE order_id = ?', [orderId]);
    const { seller: userId, shiftId: activeShiftId } = counter;
    const items = [{ order_item_id: line!.id, quantity: 1 }];
    const request = { orderId, userId, approvedBy: approvalBy(userId), reason: 'Habis', activeShiftId };
    await refundOrderItems({ ...request, refundId, items });
    await queueKitchenPrint(orderId);
    return portionsOn(dapur);
  };
  // Before the first paper the refund lowers what is told: 3 - 1 = 2x. The second refund comes
  // after it, and a paid dish the kitchen already has is not called off.
  expect(await giveBack('sebelum')).toEqual(['2x PUDDING KARAMEL']);
  expect(await giveBack('sesudah')).toEqual([]);
});

test('a copy says so, and the kitchen hears first what it has missed', async () => {
  const bill = await saveBill({ 'Pudding Karamel': 1 });
  await queueKitchenPrint(bill);
  dapur.takeTexts();
  await reprintKitchenTickets(bill, counter.seller);
  expect(dapur.takeTexts()).toEqual([expect.stringMatching(/SALINAN[\s\S]*\n1x PUDDING KARAMEL\n/)]);
  // Now the kitchen has missed 2 - 1 = 1x. The reprint must send that as an ordinary addition and
  // leave out the copy.
  await run('UPDATE order_items SET quantity = 2 WHERE order_id = ?', [bill]);
  await reprintKitchenTickets(bill, counter.seller);
  expect(dapur.takeTexts()).toEqual([expect.stringMatching(/TAMBAHAN[\s\S]*\n1x PUDDING KARAMEL\n/)]);
  const logged = "SELECT detail FROM audit_log WHERE action = 'kot_reprint'";
  // Two reprints were asked for but one row is expected, because the second went through
  // queueKitchenPrint, which doesn't log a kot_reprint.
  expect(await query(logged)).toEqual([{ detail: expect.stringContaining('"tujuan":"dapur"') }]);
});

test("the guests of another device's bill that was never opened here are followed to their next table", async () => {
  const bill = await saveBill({ 'Pudding Karamel': 2 });
  const tables = await query<{ id: string; nomor: string }>(
    'SELECT id, table_number AS nomor FROM dining_tables LIMIT 2',
  );
  const place = "order_type = 'dine_in', table_id = ?";
  await run(`UPDATE orders SET local_order_number = 'H1-1', ${place}`, [tables[0]!.id]);
  // Nothing was printed or resumed here beforehand, and after the move the order holds just the
  // new table. The old one must have been kept by then, or the notice could not name it.
  await moveOpenOrder(bill, tables[1]!.id, counter.seller);
  await printTableMove(bill);
  const move = `PINDAH MEJA[^]*Meja ${tables[0]!.nomor} -> Meja ${tables[1]!.nomor}\n`;
  expect(dapur.takeTexts()).toEqual([expect.stringMatching(move)]);
});

test("another device's bill prints only what is changed here", async () => {
  const bill = await saveBill({ 'Pudding Karamel': 2 });
  await run("UPDATE orders SET owner_device_id = 'hp', local_order_number = 'H1-20261223-0001'");
  // Opening the bill here takes its 2 puddings as told by the device that owns it. A later change
  // to 3 therefore prints 3 - 2 = 1x.
  await resumeOrderToCart(bill);
  expect(await queueKitchenPrint(bill)).toEqual({ status: 'tidak-ada' });
  await run('UPDATE order_items SET quantity = 3');
  await queueKitchenPrint(bill);
  expect(portionsOn(dapur)).toEqual(['1x PUDDING KARAMEL']);
});

// The counterpart of a bill from another device: this one was stored here, so opening it before
// the first print must not count its dishes as told.
test('a bill stored just before the app ended is owed, also when it is opened first', async () => {
  const bill = await saveBill({ 'Pudding Karamel': 2 });
  expect(await owed()).toEqual([bill]);
  await resumeOrderToCart(bill);
  await queueKitchenPrint(bill);
  expect(portionsOn(dapur)).toEqual(['2x PUDDING KARAMEL']);
});

test('every cup gets its sticker, but not those made before there were stickers', async () => {
  const label = new FakePrinter();
  plugInPrinters({ dapur, bar, label });
  const early = await saveBill({ 'Kopi Susu': 2 });
  // The bill is dated 600,000 ms back, which is ten minutes, so that it falls before the stickers'
  // baseline even with the grace period.
  await run('UPDATE orders SET created_at = ?', [new Date(Date.now() - 600_000).toISOString()]);
  await run('UPDATE outlets SET cetak_label = 1');
  await setCategoryLabel(await categoryOf('Minuman'), true);
  await savePrinterConfig({ type: 'label', device_id: 'label', label_bahasa: 'escpos' });
  await queueKitchenPrint(early);
  expect(label.received).toEqual([]);
  const bill = await saveBill({ 'Kopi Susu': 2, 'Pudding Karamel': 1 });
  await queueKitchenPrint(bill);
  // The pudding's category has no labels, so the count runs to 2 and not 3, with one sticker for
  // each cup.
  expect(label.takeTexts().map((text) => /\d\/\d/.exec(text)?.[0])).toEqual(['1/2', '2/2']);
  await run("UPDATE order_items SET notes = 'panas' WHERE order_id = ?", [bill]);
  await queueKitchenPrint(bill);
  expect(label.takeTexts()[0]).toMatch(/GANTI[\s\S]*>> panas/);
  // No sticker is owed any more, so this prints the whole set again: two cups, two stickers.
  expect(await reprintOrderLabels(bill, counter.seller)).toEqual({ status: 'tercetak', tujuan: ['label'] });
  expect(label.takeTexts()).toHaveLength(2);
});

test('only the stations that know an order hear where its guests went, and once', async () => {
  const bill = await saveBill({ 'Kopi Susu': 1 });
  await queueKitchenPrint(bill);
  bar.takeTexts();
  const [table] = await query<{ id: string; nomor: string }>(
    'SELECT id, table_number AS nomor FROM dining_tables LIMIT 1',
  );
  await run("UPDATE orders SET order_type = 'dine_in', table_id = ? WHERE id = ?", [table!.id, bill]);
  expect(await printTableMove(bill)).toEqual({ status: 'tercetak', tujuan: ['bar'] });
  expect(bar.takeTexts()).toEqual([expect.stringMatching(`PINDAH MEJA[^]*Meja - -> Meja ${table!.nomor}\n`)]);
  // The first notice has been recorded as told, so a repeat finds no difference. Dapur never had
  // paper for this order and stays silent throughout.
  expect([await printTableMove(bill), dapur.received]).toEqual([{ status: 'tidak-ada' }, []]);
  // Another tablet has taken the money before it heard of that.
  await run("UPDATE orders SET status = 'paid', table_id = NULL WHERE id = ?", [bill]);
  // Payment has cleared the table. A table that is gone must not be announced as a move.
  expect(await printTableMove(bill)).toEqual({ status: 'tidak-ada' });
});

/**
 * Stores an open bill without printing it, so the caller decides when the kitchen first hears of
 * it.
 */
async function saveBill(dishes: Record<string, number>): Promise<string> {
  const bill = cashSale(counter, await menuLines(dishes), { customerName: 'Budi' });
  return (await saveOrderOpen({ ...bill, deliveryPartnerId: null })).orderId;
}

/**
 * Picks dishes by name from a cart of twelve lines and sets their quantities. The result keeps the
 * cart's order, and a name that isn't in the cart is dropped silently, so a misspelt dish shows up
 * as missing paper.
 */
async function menuLines(dishes: Record<string, number>): Promise<CartLine[]> {
  const menu = await cartOf(...Array<number>(12).fill(1));
  return menu.flatMap((line) => (dishes[line.name] ? [{ ...line, quantity: dishes[line.name]! }] : []));
}

/**
 * Throws when no category has this name, which ends the test at its setup.
 */
async function categoryOf(name: string): Promise<string> {
  return (await getFirst<{ id: string }>('SELECT id FROM menu_categories WHERE name = ?', [name]))!.id;
}

/** Large lines are the dishes. */
function portionsOn(printer: FakePrinter): string[] {
  // Notes and wrapped text are indented and so don't match. Since the texts are taken, a second
  // call returns just what was printed in between.
  return printer
    .takeTexts()
    .flatMap((text) => text.split('\n').filter((line) => /^(BATAL |UBAH )?\d+x /.test(line)));
}

async function owed(): Promise<string[]> {
  return (await listUnprintedKitchenOrders(counter.outlet.id)).map(({ orderId }) => orderId);
}
