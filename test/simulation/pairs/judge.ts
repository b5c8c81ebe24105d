import { textOf } from '@/lib/parse-object';
import { RENT_ITEM_ID } from '#test/central-server/arena/rent-bills';
import type { Act } from './acts';
import type { Book } from './book';
import type { Hand } from './hand';
import { readTold, type Told } from './told';

/** Where the tablets say something else than whoever stood beside them, and nobody was told of just that. */
export async function findFaults(
  hands: readonly Hand[],
  book: Book,
  acts: readonly Act[],
  tell: (what: string) => unknown,
): Promise<string[]> {
  const told = await readTold(hands, book);
  for (const text of told.texts) tell(`notice: ${text}`);
  const faults = hands.flatMap((hand, index) =>
    faultsOn(hand, book, told).map((fault) => `K${index + 1}: ${fault}`),
  );
  for (const [index, hand] of hands.entries()) {
    for (const fault of await faultsOnDisplay(hand, book)) faults.push(`K${index + 1}: ${fault}`);
  }
  const { texts } = told;
  const isEnding = acts.some((act) => act.isEnding);
  const about = texts.filter((text) => !isEnding || !text.startsWith(LEFT_BEHIND));
  if (about.length > 0 && !acts.some((act) => act.isPayment)) {
    faults.unshift(`nobody took money, and still: ${about.join(' / ')}`);
  }
  return [...faultsOfPayments(book, told), ...needlessNotices(hands, book, told), ...faults];
}

/** How a notice begins about what was ordered for a bill that was just over. */
export const LEFT_BEHIND = 'Menu belum masuk bill';

/** However many bills a dish stands on, the kitchen makes what was ordered. */
async function faultsOnDisplay({ tablet, counter }: Hand, book: Book): Promise<string[]> {
  const cards = await tablet.app.loadKitchenOrders(counter.outlet.id, null);
  const items = cards.flatMap((card) => card.items);
  return [...book.dishes].flatMap(([id, { name, ordered }]) => {
    const lines = tablet.database.selectValues('SELECT id FROM order_items WHERE menu_item_id = ?', [id]);
    const asked = items.reduce((sum, item) => sum + (lines.includes(item.id) ? item.qty : 0), 0);
    return asked > ordered ? [`the kitchen is asked for ${asked} ${name}, and ${ordered} were ordered`] : [];
  });
}

function faultsOfPayments(book: Book, told: Told): string[] {
  const faults = [...book.dishes].flatMap(([id, { name }]) => {
    const overpaid = book.overpaidOf(id) - amountIn(told.overpaid, id) - amountIn(told.refused, id);
    return overpaid > 0 ? [`${overpaid} ${name} were paid though called off or paid elsewhere`] : [];
  });
  const isTold = book.lostDiscounts.some((amount) => sumsOf(told.discounts).includes(amount));
  if (book.lostDiscounts.length > 0 && !isTold && !book.hasTakenShare)
    faults.push('the guests paid without what was taken off');
  return faults;
}

/** People would pay back what nobody is owed, or enter dishes twice. */
function needlessNotices(hands: readonly Hand[], book: Book, told: Told): string[] {
  // Nobody could say what is right.
  if (book.isLongStory && (book.discounts.length > 0 || book.isCalledOffTwice)) return [];
  const isNeedless = [...book.dishes].some(([id]) => {
    const [overpaid, missing] = [told.overpaid, told.missing].map((portions) => amountIn(portions, id));
    const lacking = hands.map((hand) => book.dueOf(id) - portionsOn(hand).of(id, 0));
    return (
      (Number.isFinite(overpaid) && overpaid! > book.overpaidOf(id)) ||
      (missing! > 0 && missing! > Math.max(...lacking) + amountIn(told.refused, id))
    );
  });
  const isDiscountNeedless = told.discounts.length > 0 && book.lostDiscounts.length === 0;
  return isNeedless || isDiscountNeedless ? [`less was wrong than was told: ${told.texts.join(' / ')}`] : [];
}

function faultsOn(hand: Hand, book: Book, told: Told): string[] {
  const { database } = hand.tablet;
  const faults: string[] = [];
  const portions = portionsOn(hand);
  const owed = new Map<string, number>();
  // Nothing waits for a server that isn't there.
  const unsent = database.selectValues(`SELECT id FROM orders WHERE is_dirty = 1
    AND EXISTS (SELECT 1 FROM app_settings WHERE key = 'sync_server_ready' AND value = '1')`);
  const isRefused = (id: unknown) => told.refusedIds.includes(textOf(id));
  // A payment that was taken here stands in the place of the one that the server has for the same bill.
  const seesAllPayments = !unsent.some(isRefused);
  for (const [id, { name, paid, made, ordered, calledOff }] of book.dishes) {
    const [missing, refused] = [amountIn(told.missing, id), amountIn(told.refused, id)];
    const due = book.dueOf(id);
    const [open, settled] = [portions.of(id, 0), portions.of(id, 1)];
    const isExcused = open >= due - missing - refused && open <= due + refused;
    if (!isExcused) faults.push(`${open} ${name} are due, and ${due} should be`);
    owed.set(id, isExcused ? open : due);
    if (seesAllPayments && settled < Math.min(paid, ordered) - refused) {
      faults.push(`${settled} ${name} are on paid bills, and ${paid} were paid`);
    }
    const paidTwice = amountIn(told.overpaid, id);
    if (settled > ordered + paidTwice + refused) {
      faults.push(`${settled} ${name} are on paid bills, and ${ordered} were ordered`);
    }
    const cooked = portions.of(id, 0, 'made') + portions.of(id, 1, 'made');
    if (cooked < Math.min(made, ordered - calledOff) - missing - refused) {
      faults.push(`${name} would be made twice`);
    }
  }
  const open = Number(
    database.selectValue("SELECT SUM(total) FROM orders WHERE status IN ('open', 'ready')") ?? 0,
  );
  const due = book.sumsOf((id) => owed.get(id)!);
  const sums = due.flatMap((sum) => sumsOf(told.discounts).map((amount) => sum + amount));
  const [least, most] = book.discountDue((id) => owed.get(id)!);
  const isRight = sums.some((sum) => open <= sum - least && open >= sum - most);
  if (!isRight) faults.push(`${open} is due, and ${due.join(' or ')} should be`);
  const place = database.selectValue(
    "SELECT table_id FROM orders WHERE status IN ('open', 'ready') AND id = ? AND table_id IS NOT ?",
    [hand.bills.budi, book.tableId],
  );
  if (book.tableId && place !== undefined) faults.push(`Budi sits at ${textOf(place)}`);
  const isOpen = "SELECT 1 FROM orders WHERE status IN ('open', 'ready') AND id = ?";
  if (book.hasEnded && database.selectValue(isOpen, [hand.bills.budi])) {
    faults.push('a bill that was over is open again');
  }
  const lost = Number(database.selectValue(MOVED_AMOUNT_SQL) ?? 0);
  if (lost !== 0) faults.push(`${lost} count as lost, though all of it has only moved`);
  const stray = Number(database.selectValue(STRAY_RENT_SQL));
  if (stray > 0) faults.push(`${stray} orders with rent are of no game`);
  const waiting = unsent.filter((id) => !isRefused(id));
  if (waiting.length > 0) faults.push(`${waiting.length} are unsent`);
  return faults;
}

/** As the report of what was called off adds them up, though nobody has called anything off on these bills. */
const MOVED_AMOUNT_SQL = `SELECT SUM(total) FROM orders WHERE status = 'cancelled' AND NOT EXISTS (
  SELECT 1 FROM order_items WHERE order_id = orders.id AND NOT (cancelled = 1
    AND (cancel_reason LIKE 'Dipisah ke %' OR cancel_reason LIKE 'Digabung ke %' OR cancel_reason = 'Sudah ada di nota lain')))`;

/** Nobody would ask for it as the game ends. */
const STRAY_RENT_SQL = `SELECT COUNT(*) FROM orders WHERE status IN ('open', 'ready') AND COALESCE(arena_sesi_id, '') = ''
  AND id IN (SELECT order_id FROM order_items WHERE menu_item_id = '${RENT_ITEM_ID}' AND cancelled = 0)`;

/** How many of a dish stand on unpaid and on paid bills. Rent is counted in rupiah. */
function portionsOn({ tablet: { database } }: Hand) {
  const rows = database.selectObjects(
    `SELECT menu_item_id AS dish, orders.status = 'paid' AS isPaid,
       SUM(CASE menu_item_id WHEN '${RENT_ITEM_ID}' THEN order_items.subtotal ELSE quantity END) AS portions,
       SUM(CASE WHEN order_items.status IN ('ready', 'served') THEN quantity ELSE jumlah_dibuat END) AS made
     FROM order_items JOIN orders ON orders.id = order_id
     WHERE order_items.cancelled = 0 AND orders.status IN ('open', 'ready', 'paid') GROUP BY 1, 2`,
  );
  const of = (dish: string, isPaid: number, what = 'portions') =>
    Number(rows.find((row) => row.dish === dish && row.isPaid === isPaid)?.[what] ?? 0);
  return { of };
}

const amountIn = (portions: ReadonlyMap<string, number>, dish: string) => portions.get(dish) ?? 0;

/** What any of the amounts come to, and none. */
const sumsOf = (amounts: readonly number[]) =>
  amounts.reduce((all, amount) => [...all, ...all.map((sum) => sum + amount)], [0]);
