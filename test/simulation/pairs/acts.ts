import { RENT_ITEM_ID } from '#test/central-server/arena/rent-bills';
import { addLine } from '#test/central-server/sync/new-bill';
import { textOf } from '@/lib/parse-object';
import { openBill } from '#test/simulation/outside';
import { openCheckout, payAtCheckout, saveCart } from '#test/simulation/checkout';
import { discountOf } from '#test/simulation/dishes';
import type { App } from '#test/simulation/program';
import type { Hand } from './hand';

/** What somebody does: first they open the bill, and a moment or many seconds later they change it. */
export interface Act {
  open?: (hand: Hand) => Promise<unknown>;
  /** Takes money. */
  isPayment?: true;
  /** A bill may be over with it: what others order for it meanwhile has to be entered again. */
  isEnding?: true;
  finish: (hand: Hand) => Promise<unknown>;
}

const TRIES = 20;
const REASON = { alasan: 'Tamu berubah pikiran' };

export const ACTS = {
  'opens the bill': { isEnding: true, finish: openAsCheckoutDoes },
  'adds a dish': { open: openInCart, finish: addDish },
  'takes an amount off': { open: openInCart, finish: (hand) => takeOff(hand, false) },
  'takes a voucher': { open: openInCart, finish: (hand) => takeOff(hand, true) },
  'takes off a portion': { open: openInCart, finish: lowerPortion },
  pays: { open: openAsCheckoutDoes, isPayment: true, finish: payWhole },
  'takes the money for the other bill': { isPayment: true, finish: payOther },
  'lets a guest pay one portion': { isPayment: true, finish: payPart },
  'divides the bill': { finish: divide },
  'joins it to another': { isEnding: true, finish: join },
  'joins a portion to another': { isEnding: true, finish: joinPart },
  'leads the guests to another table': { finish: move },
  'refuses a dish': { isEnding: true, finish: (hand) => refuse(hand, undefined) },
  'refuses one portion': { isEnding: true, finish: (hand) => refuse(hand, 1) },
  'calls the order off': { isEnding: true, finish: callOff },
  'marks a portion as made': { finish: cook },
  'adds an hour to the game': { isEnding: true, finish: addHour },
  'ends the game and takes the money': { isPayment: true, finish: endGame },
  'sees guests add by phone': { finish: async (hand) => orderByPhone(hand, false) },
  'sees guests order beside it by phone': { finish: async (hand) => orderByPhone(hand, true) },
  'adds a dish to what others have ordered by phone': { finish: addToPhoneOrder },
} satisfies Record<string, Act>;

export type ActName = keyof typeof ACTS;

/** What happens to a game besides, whose players eat. */
export const GAME_ACTS = [
  'adds an hour to the game',
  'ends the game and takes the money',
] as const satisfies readonly ActName[];

/** What belongs to the guests becomes one order, which is then in the cart. */
async function openAsCheckoutDoes({ tablet: { app }, counter, bills }: Hand): Promise<string> {
  const orderId = await app.satukanTagihan(bills.budi, counter.owner);
  await app.holdOrder(orderId);
  await openCheckout(app, orderId);
  return orderId;
}

export async function openInCart({ tablet: { app }, bills }: Hand): Promise<void> {
  await app.holdOrder(bills.budi);
  await openCheckout(app, bills.budi);
}

function addDish(hand: Hand): Promise<void> {
  return order(hand, hand.extraDish);
}

/** For the bill in the cart. */
export async function order(hand: Hand, dishId: string, quantity = 1): Promise<void> {
  const { app } = hand.tablet;
  const line = { ...(await dish(hand, dishId)), line_id: app.newId(), quantity };
  app.useCartStore.setState((cart) => ({ items: [...cart.items, line] }));
  await save(hand);
  hand.book.add('ordered', dishId, quantity);
  // At happy hour it is cheaper, where the bill was priced anew with it.
  const reduction = `SELECT discount_amount FROM order_items WHERE menu_item_id = ? AND synced_at IS NULL
    ORDER BY rowid DESC`;
  hand.book.reduce(dishId, Number(hand.tablet.database.selectValue(reduction, [dishId])));
}

async function takeOff(hand: Hand, isVoucher: boolean): Promise<void> {
  const { app } = hand.tablet;
  const given = discountOf(isVoucher ? 700 : 1000);
  const orderDiscount = isVoucher ? { ...given, source: 'voucher' as const, voucher_id: 'voucher' } : given;
  // Whoever sees a discount on the bill puts the new one in its place.
  const isReplaced = app.useCartStore.getState().orderDiscount !== null;
  app.useCartStore.setState({ orderDiscount });
  await save(hand);
  if (isReplaced) hand.book.discounts = [];
  hand.book.discounts.push({ amount: given.amount, isByHand: !isVoucher });
}

async function lowerPortion(hand: Hand): Promise<void> {
  const { app } = hand.tablet;
  const { items, updateQty } = app.useCartStore.getState();
  const line = items.find(({ quantity }) => quantity > 1);
  if (!line) throw new Error('Nothing to lower.');
  updateQty(line.line_id, line.quantity - 1);
  await save(hand);
  hand.book.callOff({ id: line.line_id, dish: line.menu_item_id, quantity: line.quantity }, 1);
}

/** As the checkout does it: whoever takes money asks first. */
async function payWhole(hand: Hand): Promise<void> {
  const { tablet, counter, book } = hand;
  const { app } = tablet;
  const opened = app.useCartStore.getState();
  const orderId = opened.currentOrderId!;
  const check = () => app.checkBillWithServer(orderId, opened);
  const { refusal, result, closed } = await app.askBeforePayment(orderId, check);
  if (refusal) throw new Error(refusal);
  if (closed || result.jenis === 'final') throw new Error('Paid already.');
  if (result.jenis === 'berubah') await app.recheckBillAfterSync(orderId);
  const isChanged = result.jenis === 'berubah' || (await app.changedSinceOpened(opened, new Set()));
  if (isChanged) await openCheckout(app, orderId);
  const cart = app.useCartStore.getState();
  const tariff = app.cartTariff(cart, app.useAppStore.getState().outlet!);
  const totals = app.calculateOrderTotals(cart.items, tariff, cart.orderDiscount ? [cart.orderDiscount] : []);
  const { items } = cart;
  await payAtCheckout(app, counter, totals);
  const lines = items.map(({ menu_item_id, quantity, unit_price, discount }) => ({
    menu_item_id,
    quantity: menu_item_id === RENT_ITEM_ID ? quantity * unit_price : quantity,
    reduction: discount?.source === 'promo' ? discount.amount : 0,
  }));
  book.take(totals.total, lines);
}

/** Of Ani, whom Budi may be joining. */
async function payOther(hand: Hand): Promise<void> {
  const { app } = hand.tablet;
  await app.holdOrder(hand.bills.ani);
  await openCheckout(app, hand.bills.ani);
  await payWhole(hand);
}

/** Presses again, where the tablet can't tell whether it was added, or has yet to hear of the bill. */
export async function surely<T>(work: () => Promise<T>, wait?: () => Promise<unknown>): Promise<T> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await work();
    } catch (error) {
      if (attempt === TRIES) throw error;
      await wait?.();
    }
  }
}

/** Rent is counted in rupiah. Its bill is opened at once, and so becomes one with what the players have had before. */
async function addHour({ tablet: { app }, counter, business, book, gameId }: Hand): Promise<void> {
  const { peta } = await surely(() => app.fetchArenaMap());
  const session = peta.unit.flatMap(({ sesi }) => sesi ?? []).find(({ id }) => id === gameId);
  if (!session) throw new Error('The game is over.');
  const [more] = business.hall.packages;
  const { order_id } = await surely(() => app.addArenaSessionTime(session, more!.id, counter.owner));
  book.add('ordered', RENT_ITEM_ID, more!.harga);
  if (await app.awaitCentralBill(order_id!, () => undefined)) {
    await app.holdOrder(await app.satukanTagihan(order_id!, counter.owner));
  }
}

/** As "Selesai dan Tagih" does it. */
async function endGame(hand: Hand): Promise<void> {
  const { tablet, counter, business, gameId } = hand;
  const { app } = tablet;
  const { unitId } = business.hall.games.find(({ id }) => id === gameId)!;
  const openBill = async (orderId: string) => {
    if (!(await app.awaitCentralBill(orderId, () => undefined))) return 'The bill has not come.';
    await openCheckout(app, await app.satukanTagihan(orderId, counter.owner));
    await payWhole(hand);
    return null;
  };
  const refusal = await app.finishGame(gameId!, counter.owner, openBill, unitId);
  if (refusal) throw new Error(refusal);
}

async function payPart(hand: Hand): Promise<void> {
  const { app } = hand.tablet;
  const { bayarId } = await app.bayarSebagian(hand.bills.budi, await onePortion(hand), hand.counter.owner);
  hand.book.divisions += 1;
  await openCheckout(app, bayarId);
  await payWhole(hand);
}

async function divide(hand: Hand): Promise<void> {
  const { app } = hand.tablet;
  await app.holdOrder(hand.bills.budi);
  await app.pisahNotaTerbuka(hand.bills.budi, await onePortion(hand), hand.counter.owner);
  hand.book.divisions += 1;
}

async function join({ tablet: { app }, counter, bills, book }: Hand): Promise<void> {
  await app.gabungBillSemua(bills.ani, [bills.budi], counter.owner);
  book.joins += 1;
  book.hasEnded = true;
}

async function joinPart(hand: Hand): Promise<void> {
  const { tablet, counter, bills, book } = hand;
  const [line] = await linesOf(hand);
  await tablet.app.gabungBillSebagian(bills.ani, bills.budi, await onePortion(hand), counter.owner);
  const places = tablet.database.selectValues(
    'SELECT DISTINCT COALESCE(arena_meja, table_id) FROM orders WHERE id IN (?, ?)',
    [bills.ani, bills.budi],
  );
  book.passes += 1;
  if (places.length > 1) book.carried.push(line!.dish);
}

async function move({ tablet: { app }, counter, bills, book, gameId }: Hand): Promise<void> {
  const [table] = await freeTables(app);
  await app.holdOrder(bills.budi);
  const before = await app.query('SELECT table_id FROM orders WHERE id = ?', [bills.budi]);
  await app.moveOpenOrder(bills.budi, table!, counter.owner);
  if (before[0]!.table_id !== table!) book.moves += 1;
  // Somebody may have led them there already. Players are served where they play.
  if (!gameId && before[0]!.table_id !== table!) book.tableId = table!;
}

export async function freeTables(app: App): Promise<string[]> {
  const tables = await app.query<{ id: string }>(
    "SELECT id FROM dining_tables WHERE status = 'available' ORDER BY id",
  );
  return tables.map(({ id }) => id);
}

async function refuse(hand: Hand, portions: number | undefined): Promise<void> {
  const { tablet, counter, book } = hand;
  const [line] = await linesOf(hand);
  if (!line) throw new Error('Nothing to refuse.');
  const approvedBy = tablet.app.approvalBy(counter.owner);
  const before = await refusedOf(hand, line.dish);
  // What is weighed stays in one piece.
  const refused = line.satuan ? undefined : portions;
  await tablet.app.tolakBarang(line.id, 'Menu habis', { userId: counter.owner, approvedBy }, refused);
  book.callOff(line, (await refusedOf(hand, line.dish)) - before);
}

async function callOff(hand: Hand): Promise<void> {
  const { tablet, counter, bills, book } = hand;
  const { app } = tablet;
  await app.holdOrder(bills.budi);
  const lines = await linesOf(hand);
  await app.cancelOrder({
    orderId: bills.budi,
    userId: counter.owner,
    approvedBy: app.approvalBy(counter.owner),
    reason: 'Salah pesan',
  });
  for (const line of lines) book.callOff(line);
  book.hasEnded = true;
}

async function cook(hand: Hand): Promise<void> {
  const lines = await linesOf(hand);
  const line = lines[hand.random(lines.length || 1)];
  if (!line) throw new Error('Nothing to cook.');
  await hand.tablet.app.markItemsMade(line.id, 1, false);
  hand.book.make(line);
}

/** The guests' phone talks to the server, whatever the tablets do. */
function orderByPhone(hand: Hand, isBeside: boolean): void {
  const { business, bills, phoneDish, book, random } = hand;
  const { records } = business.sync;
  const bill = records.find('orders', bills.budi)!.data;
  if (bill.status !== 'open') throw new Error('The bill is closed.');
  let orderId = bill.id;
  if (isBeside) {
    const { arena_sesi_id, arena_meja } = bill;
    const shared = {
      ...(arena_sesi_id ? { arena_sesi_id, arena_meja } : {}),
      tagihan_tamu_id: bill.tagihan_tamu_id ?? 'tamu-budi',
      tagihan_kode: '1',
    };
    orderId = openBill(business, random).id;
    for (const id of [bill.id, orderId]) records.change('orders', id, shared);
  }
  addPhoneDish(hand, orderId);
  if (isBeside) book.add('beside', phoneDish, 1);
}

/** They have no bill yet. */
async function addToPhoneOrder(hand: Hand): Promise<void> {
  const { tablet, business, random, book, phoneDish } = hand;
  const { id } = openBill(business, random);
  addPhoneDish(hand, id);
  book.add('beside', phoneDish, 1);
  const orderId = textOf(id);
  await surely(async () => {
    await tablet.app.sinkronSegeraDanTunggu();
    await tablet.app.holdOrder(orderId);
  });
  await openCheckout(tablet.app, orderId);
  await addDish(hand);
}

function addPhoneDish({ business, phoneDish, book }: Hand, orderId: unknown): void {
  addLine(business, orderId, business.sync.records.find('menu_items', phoneDish)!.data, 1);
  book.add('ordered', phoneDish, 1);
  book.add('byGuests', phoneDish, 1);
}

export function save({ tablet: { app }, counter }: Hand): Promise<string> {
  return saveCart(app, counter, REASON);
}

export async function dish({ tablet: { app } }: Pick<Hand, 'tablet'>, id: string) {
  const menu = await app.cartOf(1, 1, 1, 1, 1, 1, 1);
  return menu.find((line) => line.menu_item_id === id)!;
}

interface ChosenLine {
  id: string;
  dish: string;
  quantity: number;
  satuan: string | null;
}

function linesOf({ tablet, bills }: Hand): Promise<ChosenLine[]> {
  return tablet.app.query(
    `SELECT order_items.id, menu_item_id AS dish, quantity, satuan
     FROM order_items JOIN orders ON orders.id = order_id
     WHERE order_id = ? AND cancelled = 0 AND orders.status <> 'cancelled' ORDER BY quantity DESC, order_items.id`,
    [bills.budi],
  );
}

/** What is made already isn't refused, nor what has left the bill meanwhile. */
async function refusedOf({ tablet, bills }: Hand, dishId: string): Promise<number> {
  const [row] = await tablet.app.query<{ portions: number | null }>(
    `SELECT SUM(quantity) AS portions FROM order_items
     WHERE order_id = ? AND menu_item_id = ? AND cancel_reason LIKE 'Ditolak:%'`,
    [bills.budi, dishId],
  );
  return row?.portions ?? 0;
}

async function onePortion(hand: Hand): Promise<{ id: string; jumlah: number }[]> {
  const [line] = await linesOf(hand);
  if (!line) throw new Error('Nothing left to choose.');
  // What is weighed stays in one piece.
  return [{ id: line.id, jumlah: line.satuan ? line.quantity : 1 }];
}
