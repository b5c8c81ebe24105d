/*
 * Makes one random change to the central records and returns a sentence that tells it.
 * workAtDashboard draws a function from the CHANGES table at the end and hands it the business and
 * the random source, from which the function draws its rows and new values. Reads and writes go
 * through business.sync.records. A change that doesn't fit the present rows writes nothing and
 * returns a sentence saying so.
 */
import type { Business } from '#test/central-server/business';
import type { Records, Row } from '#test/central-server/sync/records';
import { textOf } from '@/lib/parse-object';

type Work = (business: Business, random: (below: number) => number) => string;

/** What the owner changes at the dashboard while people sell. */
export const workAtDashboard: Work = (business, random) => CHANGES[random(CHANGES.length)]!(business, random);

/**
 * An empty list asks for a number below 1 rather than below 0, and the lookup gives undefined.
 * takeInstalment checks for that; the other callers rely on there being a row.
 */
const any = (rows: readonly Row[], random: (below: number) => number) => rows[random(rows.length || 1)];

/** Most businesses have one. */
export function anyOutlet(records: Records, random: (below: number) => number): unknown {
  const outlets = records.rows('outlets');
  // With a single outlet nothing is drawn, so the random sequence doesn't advance.
  return outlets[outlets.length > 1 ? random(outlets.length) : 0]!.id;
}

const changePrice: Work = ({ sync: { records } }, random) => {
  const dish = any(
    records.rows('menu_items').filter(({ is_bundle }) => !is_bundle),
    random,
  )!;
  // From 5000 to 54000 in steps of 1000: a draw of 7 gives 1000 * 12 = 12000.
  records.change('menu_items', dish.id, { base_price: 1000 * (5 + random(50)) });
  return `the owner changes the price of ${textOf(dish.name)}`;
};

/** Sold dishes stay on old bills. */
const removeDish: Work = ({ sync: { records } }, random) => {
  const dishes = records.rows('menu_items');
  const dish = any(
    dishes.filter(({ is_bundle }) => !is_bundle),
    random,
  )!;
  const isPart = records.rows('menu_item_components').some(({ child_item_id }) => child_item_id === dish.id);
  // Keeps the menu from running empty, and a bundle from losing one of its parts. The count
  // includes bundles, so a removal leaves at least 19 items.
  if (dishes.length < 20 || isPart) return 'the owner leaves the menu as it is';
  // Whatever points to the dish in these tables goes along with it, or it would refer to an item
  // that no longer exists.
  for (const table of ['item_modifiers', 'item_recipes', 'item_variants', 'price_level_prices']) {
    for (const [key, { data }] of records.table(table)) {
      if (data.item_id === dish.id) records.remove(table, key);
    }
  }
  records.remove('menu_items', dish.id);
  return `the owner takes ${textOf(dish.name)} off the menu`;
};

const changeOutlet: Work = ({ sync: { records } }, random) => {
  const changes = {
    tax_rate: [0, 10, 11][random(3)]!,
    service_charge_rate: 5 * random(3),
    receipt_tagline: `Enak ${random(100)}`,
  };
  records.change('outlets', anyOutlet(records, random), changes);
  return `the owner sets taxes to ${changes.tax_rate}, service to ${changes.service_charge_rate}`;
};

const changeRights: Work = ({ sync: { records } }, random) => {
  const cashier = records.rows('users').find(({ role }) => role === 'cashier')!;
  const can_refund = random(2);
  records.change('user_permissions', cashier.id, { can_refund });
  return `the owner ${can_refund ? 'lets' : 'does not let'} cashiers refund`;
};

const renameMember: Work = ({ sync: { records } }, random) => {
  const member = any(records.rows('loyalty_members'), random)!;
  records.change('loyalty_members', member.id, { name: `Bu ${random(100)}` });
  return `the owner renames ${textOf(member.id)}`;
};

/** Somebody whom a tablet may have met already, and not told of yet. */
const addMember: Work = ({ sync: { records } }, random) => {
  const phone = `081200010${10 + random(2)}`;
  const outlet = anyOutlet(records, random);
  const members = records.rows('loyalty_members').filter((member) => member.outlet_id === outlet);
  // Only two phone numbers can be drawn, so repeats are common. One is turned away within its
  // outlet, though another outlet may still add it.
  if (members.some((member) => member.phone === phone)) return 'the owner knows that member';
  // The outlet must have a member already, whose tier the new one takes over.
  const { outlet_id, tier_id } = members[0]!;
  const id = records.newId();
  records.store('loyalty_members', {
    id,
    outlet_id,
    tier_id,
    phone,
    name: 'Bu Ani',
    joined_at: records.now(),
  });
  return `the owner adds member ${id}`;
};

const buyGoods: Work = ({ sync: { records } }, random) => {
  const [id, now] = [records.newId(), records.now()];
  const quantity = 100 * (1 + random(9));
  const outlet_id = anyOutlet(records, random);
  // A draw of 2 gives a quantity of 300 and a total of 60000, which is also the order's total, as
  // it has one line.
  const price = { unit_cost: 200, total_cost: 200 * quantity };
  const head = { id, outlet_id, supplier_id: 'pemasok', total_amount: price.total_cost, paid_amount: 0 };
  records.store('purchase_orders', { ...head, purchase_date: now.slice(0, 10), created_at: now });
  const goods = { material_id: 'kopi', quantity, purchase_order_id: id };
  records.store('purchase_order_items', { id: records.newId(), ...goods, ...price });
  const move = { id: records.newId(), ...goods, outlet_id, type: 'purchase_in', created_at: now };
  records.store('stock_mutations', move);
  return `the owner buys ${textOf(id)}`;
};

const takeInstalment: Work = ({ sync: { records } }, random) => {
  const debt = any(
    records.rows('receivables').filter(({ status }) => status === 'open'),
    random,
  );
  if (!debt) return 'nobody owes the owner anything';
  const [id, now] = [records.newId(), records.now()];
  const payment = { id, receivable_id: debt.id, amount: 100, method: 'transfer', paid_at: now };
  records.store('receivable_payments', payment);
  records.change('receivables', debt.id, { updated_at: now });
  return `the owner is paid 100 of ${textOf(debt.id)}`;
};

const addTable: Work = ({ sync: { records } }, random) => {
  const id = records.newId();
  const { id: room_id } = any(records.rows('dining_rooms'), random)!;
  // Counts the rows there are: with 12 tables the next is Z12, and the one after it Z13.
  const table_number = `Z${records.rows('dining_tables').length}`;
  records.store('dining_tables', {
    id,
    room_id,
    table_number,
    capacity: 4,
    is_active: 1,
    status: 'available',
  });
  return `the owner adds table ${table_number}`;
};

/**
 * Listing a change twice doubles its chance: a new price comes up in 2 of 11 draws, a removal in
 * 1.
 */
const CHANGES = [
  changePrice,
  changePrice,
  removeDish,
  changeOutlet,
  changeRights,
  renameMember,
  addMember,
  addMember,
  buyGoods,
  takeInstalment,
  addTable,
];
