/*
 * Deals with bills that were paid here while the server holds another payment for them. It picks
 * those bills out of a pulled answer, compares the copy here with the server's, and turns what was
 * paid twice into notices for the staff. Dishes that only the server's copy has go on the list to
 * be made, if this tablet is the one to print them. The server's copy is remembered in the same
 * set of statements as the notices and dishes, and that is what keeps the next pull from telling
 * it all again.
 */
import * as background from '@/db/background';
import { writeChecked } from '@/db/checked-change';
import { isUnheardPayment } from '@/db/refused-rows';
import type { Tables } from '@/db/rows';
import { familyOf, isFirstOfFamily } from '@/lib/derived-id';
import { textOf } from '@/lib/parse-object';
import { firstNoticeStatement } from '@/services/kitchen/kept-notices';
import { isBesideOlderVersion, printsAsHolder } from '@/services/kitchen/older-version';
import {
  paidElsewhereStatements,
  readAllPaidElsewhere,
  type LineToMake,
} from '@/services/kitchen/paid-elsewhere';
import { readKotPrintRole, type KotPrintRole } from '@/services/kitchen/printer-role';
import { printsForOthers, type OrderOrigin } from '@/services/kitchen/whose-paper';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';
import type { BillsHere } from './bill-change';
import { copiesOf, billFactsOf, isCalledOff, isSettled, type BillCopy } from './bill-copy';
import { billNotices } from './bill-notices';
import { withKnownLines } from './lone-orders';
import { readFacts } from './read-bills';
import { settlePortions } from './settle-portions';
import { discountedBills } from './stray-discounts';
import { rememberBillStatement } from './told-bills';

/**
 * The server takes one payment for a bill, and refuses the one that was taken here as well. What had been called off here
 * before goes unheard with it, though the guest may have paid for that elsewhere. What only that payment was for, this
 * tablet may have to print.
 */
export async function tellOutpaidDishes(pulled: PulledTables): Promise<void> {
  const { orders = [] } = pulled;
  const outpaid = await findOutpaid(orders);
  if (outpaid.size === 0) return;
  // Only the outpaid bills are cut out of the answer; the other orders in it are not dealt with
  // here.
  const servers = copiesOf({ ...pulled, orders: orders.filter(({ id }) => outpaid.has(textOf(id))) });
  const lines = [...servers.values()].flatMap((server) => server.lines);
  const here = await background.query<PulledRow>(
    'SELECT id FROM order_items WHERE order_id IN (SELECT value FROM json_each(?))',
    [JSON.stringify([...outpaid])],
  );
  // Dishes are looked up by family, from both sides: a line may stand on only one of the two
  // copies, and portions of it may be on other bills under derived ids.
  const families = [...new Set([...lines, ...here].map(({ id }) => familyOf(textOf(id))))];
  // The statements are worked out from facts that are read through the `read` given here, so what
  // is told, made and remembered rests on the same state. `result` only says whether there are
  // notices to show.
  const hasNews = await writeChecked(
    async (read) => ({
      ...(await readFacts(read, [...outpaid], families)),
      role: await readKotPrintRole(read),
      isBesideOlder: await isBesideOlderVersion(read),
      toMake: await readAllPaidElsewhere(read),
    }),
    (facts) => {
      // It comes again with each change there.
      const news = [...servers].filter(([id]) => !isSettled({ status: facts.told.get(id)?.isi.status }));
      // The server's copy is taken as the bill's state now and the copy here as what it was
      // before. Nothing in this map is written to the bills: settling it only serves to find out
      // what has been paid for twice.
      const changes = new Map(
        news.map(([id, pulled]) => {
          // `findOutpaid` has joined these ids to orders that are stored here, which is why a
          // local copy is counted on.
          const before = facts.local.get(id)!;
          // `pulled` is one bill's copy here, not the whole answer. If it came without lines,
          // those that the server knew of are filled in from here; otherwise each dish would look
          // as if it were missing from the server's payment.
          const server = withKnownLines(pulled, before, facts.told.get(id));
          return [id, { before, server, now: server }];
        }),
      );
      // Settling may report other kinds of trouble as well; only portions that were paid for twice
      // matter here. It comes before `discountedBills`, which gets the same map.
      const troubles = settlePortions(changes, facts, {}).filter(({ kind }) => kind === 'overpaid');
      const notices = billNotices(troubles, { ...facts, discounted: discountedBills(changes, facts) });
      // Remembering the server's copy makes the bill count as settled in `facts.told`, so at the
      // next pull it drops out of `news`, and no notice or dish is added a second time.
      return {
        statements: [
          ...news.map(([id, server]) => rememberBillStatement(id, { isi: billFactsOf(server), ubahan: {} })),
          ...notices.map(firstNoticeStatement),
          ...paidElsewhereStatements(
            facts.toMake,
            news.flatMap(([, server]) => linesToPrint(server, facts)),
          ),
        ],
        result: notices.length > 0,
      };
    },
    background,
  );
  // The store is reloaded only if there were notices, and after the write, so that it finds them.
  if (hasNews) await useKitchenPrintStore.getState().muatKabar();
}

/** Dishes that nobody has heard of here, and of which it is this tablet that tells the kitchen. */
function linesToPrint(
  { order, lines, modifiers, components }: BillCopy,
  { portions, role, isBesideOlder }: BillsHere & { role: KotPrintRole; isBesideOlder: boolean },
): LineToMake[] {
  // `portions` holds the dishes' families as they stand here, so a dish that was split or moved to
  // another bill still counts as known.
  const known = new Set(portions.map(({ line }) => familyOf(textOf(line.id))));
  const isOurs = (line: PulledRow) => {
    const orderedAt = textOf(line.created_at) || null;
    const first = { id: textOf(line.id), orderedAt, order: order as unknown as OrderOrigin };
    // Beside an older version the holder's rule is asked first. Only null hands the question on to
    // the usual rule: a plain false is an answer and stands.
    return (isBesideOlder ? printsAsHolder(first, role) : null) ?? printsForOthers(first, role);
  };
  // Only the first line of a family counts: a derived one is a portion of a dish that was ordered
  // under another id.
  const isNew = ({ id }: PulledRow) => isFirstOfFamily(textOf(id)) && !known.has(familyOf(textOf(id)));
  return lines
    .filter((line) => !isCalledOff(line) && isNew(line) && isOurs(line))
    .map((line) => {
      // The bill's copy has the modifiers and components of all its lines together, so they are
      // sorted out by line before they are stored as JSON text.
      const isItsOwn = ({ order_item_id }: PulledRow) => order_item_id === line.id;
      return {
        ...(line as unknown as Tables['order_items']),
        pilihan: JSON.stringify(modifiers.filter(isItsOwn).map(({ option_name }) => option_name)),
        komponen: JSON.stringify(
          components.filter(isItsOwn).map(({ name, quantity }) => ({ name, quantity })),
        ),
        returned: 0,
      };
    });
}

/** Paid here, and by another payment at the server. */
async function findOutpaid(orders: readonly PulledRow[]): Promise<Set<string>> {
  // A payment that was refunded there no longer stands against the one here.
  const paid = orders.filter(({ status, refunded_at }) => status === 'paid' && !refunded_at);
  if (paid.length === 0) return new Set();
  // Each order goes in as a pair of id and receipt code. A bill with code A here and B there is
  // found; with the same code it is the same payment. In SQL a comparison with NULL is never true,
  // so a bill without a code on either side isn't taken for paid twice.
  const rows = await background.query<{ id: string }>(
    `SELECT nota.id FROM json_each(?) AS tarikan CROSS JOIN orders AS nota ON nota.id = tarikan.value ->> 0
     WHERE nota.struk_kode <> tarikan.value ->> 1 AND ${isUnheardPayment('nota')}`,
    [JSON.stringify(paid.map(({ id, struk_kode }) => [id, struk_kode ?? null]))],
  );
  return new Set(rows.map(({ id }) => id));
}
