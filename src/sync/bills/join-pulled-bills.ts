/*
 * Joins the server's copies of bills with those in this database and writes bills, kitchen paper
 * and notices together. Facts are read first; then a fixed row of steps works on one shared map of
 * changes, and the statements are drawn from that map once the steps are through. All copies are
 * tried in one go, and only if that throws does each go alone, so that a bill which fails lands in
 * the returned map with its reason.
 */
import * as background from '@/db/background';
import { writeChecked } from '@/db/checked-change';
import { isFatalDbError } from '@/db/resilient-batch';
import { familyOf } from '@/lib/derived-id';
import { technicalTextOf } from '@/lib/message-of';
import { firstNoticeStatement } from '@/services/kitchen/kept-notices';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import type { PulledTables } from '@/sync/ground/statement';
import type { PulledColumns } from '@/sync/ground/pulled-columns';
import { copiesOf, billFactsOf, isSettled, type BillCopy } from './bill-copy';
import { leaveClosedBills } from './bill-after';
import { billNotices } from './bill-notices';
import { followDividedDiscounts } from './divided-discounts';
import { paperStatements, readPaper } from './kitchen-paper';
import { joinBill, withProgressOf } from './join-bill';
import { withKnownLines } from './lone-orders';
import { followNewWeights } from './moved-weights';
import { findUnsettled, type PulledBills } from './pulled-bills';
import { rememberBillStatement } from './told-bills';
import type { BillChange } from './bill-change';
import {
  callOffAgain,
  callOffUnpaid,
  forgetComingDishesStatement,
  leftOutStatements,
  readComingDishes,
  readLeftOutDishes,
  type LeftOutDishes,
} from './left-out-dishes';
import { readFacts } from './read-bills';
import { settlePortions } from './settle-portions';
import {
  discountedBills,
  dropDoubledDiscounts,
  lostDiscounts,
  moveStrayDiscounts,
  moveStrayFees,
} from './stray-discounts';
import { changeStatements } from './write-bills';

/** By the bills that couldn't be joined: why. */
export type RefusedBills = ReadonlyMap<string, string>;

/**
 * The server's copies of bills that people may have changed here, joined with what stands here. What follows for
 * other bills, and what people must hear of it, is written in the same moment. One over which this fails doesn't hold up
 * the others.
 */
export async function joinPulledBills(
  bills: PulledBills,
  pulled: PulledTables,
  columns: PulledColumns,
): Promise<RefusedBills> {
  const servers = copiesOf(pulled);
  const refused = new Map<string, string>();
  if (bills.families.size === 0 && servers.size === 0) return refused;
  // Read once for all attempts: the write of the first bill that goes through alone also forgets
  // these dishes, and the bills after it still need them.
  const leftOut = await readComingDishes(background.query);
  const joinAll = (copies: ReadonlyMap<string, BillCopy>) => join({ ...bills, leftOut }, copies, columns);
  try {
    await joinAll(servers);
  } catch (error) {
    console.warn('[sync] nota pusat tidak bisa disatukan dengan yang ada di sini', reasonIn(error));
    // One after another, each with its own copy but the same families. A fatal database error is
    // thrown on by reasonIn, here and above, and ends the whole call instead of being noted as a
    // refusal.
    for (const [id, server] of servers) {
      await joinAll(new Map([[id, server]])).catch((slip) => void refused.set(id, reasonIn(slip)));
    }
  }
  return refused;
}

/**
 * These bills are skipped where copies are joined, so what the server told of them is remembered
 * here, with no changes of this tablet beside it.
 */
const arrivedStatements = (arrived: ReadonlySet<string>, servers: ReadonlyMap<string, BillCopy>) =>
  [...servers]
    .filter(([id]) => arrived.has(id))
    .map(([id, server]) => rememberBillStatement(id, { isi: billFactsOf(server), ubahan: {} }));

/** A database that can't write holds up everything. */
function reasonIn(error: unknown): string {
  const reason = technicalTextOf(error);
  if (isFatalDbError(reason)) throw error;
  return reason;
}

async function join(
  bills: PulledBills & { leftOut: LeftOutDishes },
  servers: ReadonlyMap<string, BillCopy>,
  columns: PulledColumns,
): Promise<void> {
  const { joined, arrived, families, late, unheard, leftOut } = bills;
  // With nothing to join, nothing that has arrived and no dishes left out, only the families of
  // late lines and those found unsettled are looked up; if there are none, nothing is written.
  const isHistory = joined.size === 0 && arrived.size === 0 && Object.keys(leftOut).length === 0;
  // Nothing can be wrong with dishes that have just come as paid, and stand nowhere else.
  const wanted = isHistory
    ? [...[...late].map(familyOf), ...(await findUnsettled([...families], background.query))]
    : [...families, ...Object.keys(leftOut).map(familyOf)];
  if (wanted.length === 0 && isHistory) return;
  const notices = await writeChecked(
    async (read) => {
      const orders = [...servers.values()].map(({ order }) => order);
      const facts = await readFacts(read, [...joined], wanted, orders, late);
      // Needs the portions that readFacts has just found, so the two reads can't run side by side.
      // Its obstacle holds the print records as they were read, and has to go along with those of
      // the bills.
      const { paper, obstacles } = await readPaper(read, facts.portions, servers, bills);
      return {
        ...facts,
        obstacles: [...facts.obstacles, ...obstacles],
        paper,
        known: await readLeftOutDishes(read),
      };
    },
    (facts) => {
      const changes = new Map<string, BillChange>();
      for (const [id, pulled] of servers) {
        const before = facts.local.get(id);
        // Paid since the answer came: money wins, and the server hears of it first.
        if (!before || arrived.has(id) || isSettled(before.order)) continue;
        const server = withKnownLines(pulled, before, facts.told.get(id));
        const now = isSettled(server.order)
          ? withProgressOf(server, before)
          : joinBill({ local: before, server, told: facts.told.get(id), released: facts.released });
        changes.set(id, { before, server, now });
      }
      // Each step gets the map as the steps before have left it, so their order counts. The three
      // that report troubles run in the order of the array, lostDiscounts last, once discounts and
      // portions have been dealt with.
      callOffAgain(changes, facts, leftOut);
      followNewWeights(changes, facts);
      followDividedDiscounts(changes, facts, arrived);
      dropDoubledDiscounts(changes, facts);
      moveStrayFees(changes, facts);
      const troubles = [
        ...moveStrayDiscounts(changes, facts),
        ...settlePortions(changes, facts, leftOut, late, unheard),
        ...lostDiscounts(changes, facts),
      ];
      leaveClosedBills(changes, facts);
      callOffUnpaid(changes, facts);
      const told = billNotices(troubles, { ...facts, discounted: discountedBills(changes, facts) });
      return {
        obstacles: facts.obstacles,
        statements: [
          ...[...changes].flatMap(([id, change]) => changeStatements(id, change, facts, columns)),
          ...paperStatements(changes, facts.portions, bills, troubles, facts.paper),
          ...leftOutStatements(changes, facts.known),
          ...(Object.keys(leftOut).length > 0 ? [forgetComingDishesStatement()] : []),
          ...told.map(firstNoticeStatement),
          ...arrivedStatements(arrived, servers),
        ],
        result: told,
      };
    },
    background,
  );
  // Reached only when the write hasn't thrown, so the store loads notices that are already in the
  // database.
  if (notices.length > 0) await useKitchenPrintStore.getState().muatKabar();
}
