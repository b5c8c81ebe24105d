/*
 * Works out the statements that make a stored bill's lines, options, line discounts and bundle
 * contents match the cart. Cart lines first get their final ids, then go through the stale check
 * and the cancellation plan. A line whose id the plan keeps updates its row; another becomes a new
 * row. Options and bundle contents are paired with stored rows one by one, so an unchanged one
 * causes no statement. Nothing is written here: the caller runs the result, bundle contents last.
 */
import type { BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { updateQuietly, updateRow } from '@/db/statements';
import { discountAmountOf, type CartLine, type ChosenModifier } from '@/lib/order/cart-line';
import { lineAmount } from '@/lib/money/order-totals';
import { toMilli } from '@/lib/money/quantity';
import { printedDishId } from '@/lib/order/printed-dish';
import { raisedLinesApart } from '@/lib/order/raised-lines';
import { nowIso } from '@/lib/time';
import type { BundleComponent } from '@/services/menu/bundles';
import { prepareCostSnapshots, type CostSnapshots } from '@/services/order/price/cost-snapshots';
import {
  cancellationStatements,
  planLineCancellations,
  type ItemCancellation,
  type ItemCancellationRights,
} from '@/services/order/bill/item-cancellation';
import type { CancelledLine } from '@/services/order/ground/refusals';
import type { MenuFacts } from '@/services/order/ground/menu-facts';
import { lineColumns, modifierStatement, newLineStatements, type LineStatements } from './new-lines';
import { discountStatements } from './discount-statements';
import { pernyataanPotonganDilepas } from '@/services/order/price/released-discounts';
import { assertCartNotStale } from './stale-cart';
import type { DivisibleBill, StoredBill, StoredLine } from '@/services/order/ground/stored-bill';

export interface ReconcileRequest {
  bill: DivisibleBill;
  items: readonly CartLine[];
  menu: MenuFacts;
  rights: ItemCancellationRights;
  pembatalan: ItemCancellation | null;
  /** The order is being paid. */
  final: boolean;
  potonganDimuat: readonly string[];
  refusedLine?: string;
  /**
   * Gets null for a dish without a category and for one the menu doesn't know.
   */
  printsHere: (categoryId: string | null) => boolean;
}

/**
 * The lists are apart because a row in komponen belongs to an order line that may only just be
 * inserted by statements.
 */
export interface OrderLineStatements {
  statements: BatchStatement[];
  /** Contents of bundles, to run last. */
  komponen: BatchStatement[];
  dibatalkan: readonly CancelledLine[];
  alasan: string | null;
}

/** What makes the stored lines and discounts of a bill equal to the cart. */
export function buildOrderLineStatements(request: ReconcileRequest): OrderLineStatements {
  const { bill, final } = request;
  // The kitchen gets more of a dish as a line of its own, with its own time.
  const items = markedAsPrinted(raisedLinesApart(request.items), request);
  const orderId = bill.order.id;
  // Must see the ids as they will be stored, so it comes after the splitting and marking above.
  assertCartNotStale(bill.lines, items);
  const plan = planLineCancellations(bill.lines, items, request.refusedLine);
  const cancelled = cancellationStatements(bill, plan, request.rights, request.pembatalan);
  const stored = new Map(plan.tersimpan.map((row) => [row.id, row]));
  // One time for the whole call, so lines added together get the same created_at.
  const context = { orderId, costs: prepareCostSnapshots(request.menu), final, now: nowIso() };
  const lines = items.map((line): LineStatements => {
    const row = stored.get(line.line_id);
    if (!row) return newLineStatements(context, line, { id: line.line_id });
    return keptLineStatements(context, line, row, bill);
  });
  // Order matters: the DELETE clears every discount of the order before the lines insert theirs
  // again, or old and new would both count. It takes the order-wide discount too, which isn't put
  // back here, so that one has to be written after these statements.
  return {
    statements: [
      ...pernyataanPotonganDilepas(orderId, request.potonganDimuat),
      { statement: 'DELETE FROM order_discounts WHERE order_id = ?', values: [orderId] },
      ...cancelled.statements,
      ...lines.flatMap(({ statements }) => statements),
    ],
    komponen: lines.flatMap(({ components }) => components),
    dibatalkan: plan.dibatalkan,
    alasan: cancelled.alasan,
  };
}

/** Other tablets know by its id that a new dish is printed here. */
function markedAsPrinted(
  items: readonly CartLine[],
  { bill, menu, printsHere }: ReconcileRequest,
): CartLine[] {
  const stored = new Set(bill.lines.map(({ id }) => id));
  return items.map((line) => {
    const isPrinted = printsHere(menu.items.get(line.menu_item_id)?.category_id ?? null);
    // A stored line keeps its id, since only by that id does it find its row again; with a changed
    // one it would be inserted a second time.
    return stored.has(line.line_id) || !isPrinted ? line : { ...line, line_id: printedDishId(line.line_id) };
  });
}

function keptLineStatements(
  { orderId, costs, final }: { orderId: string; costs: CostSnapshots; final: boolean },
  line: CartLine,
  row: StoredLine,
  { modifiers, components, discounts }: Pick<StoredBill, 'modifiers' | 'components' | 'discounts'>,
): LineStatements {
  const { quantity } = line;
  // The discount can't exceed the line: with a line amount of 20,000 and a discount of 25,000,
  // 20,000 is kept. The row's column and the discount's own row both get this capped figure, so
  // they agree.
  const discount = Math.min(lineAmount(line), discountAmountOf(line.discount));
  return {
    statements: [
      updateRow('order_items', row.id, {
        ...lineColumns(line, quantity, discount),
        // The cart's has the variant in it, which a guest's order keeps beside.
        name: row.name,
        hpp_snapshot: final ? costs.hppBaris(line) : row.hpp_snapshot,
        ...progressAfter(row, quantity),
      }),
      ...diffLineModifiers(row.id, modifiers.get(row.id) ?? [], line.modifiers),
      ...discountStatements(orderId, line.discount, 'discount_item', row.id, discount, discounts),
    ],
    components: diffLineComponents(
      components.get(row.id) ?? [],
      costs.isiPaket(line.menu_item_id),
      costs.componentStatements(row.id, line.menu_item_id),
    ),
  };
}

/** More of it goes back to the kitchen; lowered to what is already made, the line counts as whole. */
function progressAfter(row: StoredLine, quantity: number): Pick<Partial<StoredLine>, 'status' | 'ready_at'> {
  if (toMilli(quantity) > toMilli(row.quantity)) return { status: 'pending', ready_at: null };
  // Lowered from 3 to 2 with 2 made, a line counts as made: it becomes served if 2 were brought
  // out, and ready if only 1 was.
  const isMade = row.status === 'ready' || row.jumlah_dibuat >= quantity;
  // An empty result leaves status and ready_at out of the update, so the row keeps both. Without
  // the check for zero, a line of quantity 0 would pass as made.
  if (row.status === 'served' || quantity <= 0 || !isMade) return {};
  return { status: row.jumlah_diantar >= quantity ? 'served' : 'ready' };
}

/**
 * Stored A and B against wanted B and C gives an insert for C and a delete for A, while B is only
 * updated if its name or price differs.
 */
export function diffLineModifiers(
  lineId: string,
  stored: readonly Tables['order_item_modifiers'][],
  wanted: readonly ChosenModifier[],
): BatchStatement[] {
  const left = [...stored];
  // Null and an empty id give the same key, because modifierStatement stores an empty id as null.
  const keyOf = (modifier: { modifier_id: string | null; option_id: string | null }) =>
    `${modifier.modifier_id ?? ''}|${modifier.option_id ?? ''}`;
  const changes = wanted.flatMap((modifier): BatchStatement[] => {
    const at = left.findIndex((row) => keyOf(row) === keyOf(modifier));
    // Taking the row out of the list lets it match only once: an option chosen twice needs two
    // rows, and the second is inserted if just one is stored.
    const [row] = at < 0 ? [] : left.splice(at, 1);
    if (!row) return [modifierStatement(lineId, modifier)];
    const { option_name, price } = modifier;
    const isSame = row.option_name === option_name && row.price === price;
    // An option travels with its order.
    return isSame ? [] : [updateQuietly('order_item_modifiers', row.id, { option_name, price })];
  });
  return [...changes, ...left.map(({ id }) => deleteRow('order_item_modifiers', id))];
}

export function diffLineComponents(
  stored: readonly Tables['order_item_components'][],
  wanted: readonly BundleComponent[],
  /** One statement for each wanted component. */
  inserts: readonly BatchStatement[],
): BatchStatement[] {
  const left = [...stored];
  const changes = wanted.flatMap((component, index): BatchStatement[] => {
    const at = left.findIndex((row) => (row.child_item_id ?? '') === (component.child_item_id ?? ''));
    const [row] = at < 0 ? [] : left.splice(at, 1);
    // The insert sits at the same index as its component, so both lists must keep the same order.
    if (!row) return inserts.slice(index, index + 1);
    const { quantity, child_hpp: hpp_snapshot } = component;
    // A changed cost price alone is enough to update the row, even if the quantity stayed.
    const isSame = row.quantity === quantity && row.hpp_snapshot === hpp_snapshot;
    return isSame ? [] : [updateRow('order_item_components', row.id, { quantity, hpp_snapshot })];
  });
  return [...changes, ...left.map(({ id }) => deleteRow('order_item_components', id))];
}

function deleteRow(table: 'order_item_modifiers' | 'order_item_components', id: string): BatchStatement {
  return { statement: `DELETE FROM ${table} WHERE id = ?`, values: [id] };
}
