import type { Cashier, Happening } from './cashier';

/** Menu, stock and people: what is done when nobody waits at the counter. */
export function workInBackRoom(cashier: Cashier): Promise<string> {
  return cashier.one(TASKS)!(cashier);
}

const changePrice: Happening = async ({ tablet: { app }, world, counter }) => {
  const dish = (await app.cartOf(1))[0]!.menu_item_id;
  const base_price = 1000 * (5 + world.random(50));
  await app.updateMenuItem(dish, { base_price }, counter.owner);
  return `price of ${dish} is ${base_price}`;
};

/** With options, which travel with their dish. */
const addDish: Happening = async ({ tablet: { app }, world, counter }) => {
  const id = app.newId();
  const groups = await app.query<{ id: string }>('SELECT id FROM modifiers WHERE is_active = 1 ORDER BY id');
  const chosen = groups.filter(() => world.random(2) === 0).map((group) => group.id);
  const dish = { name: `Menu baru ${world.random(1000)}`, category_id: null, base_price: 12_000 };
  await app.createMenuItem(dish, counter.owner, { id, belongings: app.modifierLinkStatements(id, chosen) });
  return `new dish ${id}`;
};

const removeDish: Happening = async (cashier) => {
  const { app } = cashier.tablet;
  const added = await app.query<{ id: string }>(
    "SELECT id FROM menu_items WHERE name LIKE 'Menu baru%' AND is_active = 1 ORDER BY id",
  );
  const dish = cashier.one(added);
  if (!dish) return 'no dish to remove';
  await app.deleteMenuItem(dish.id, cashier.counter.owner);
  return `removed dish ${dish.id}`;
};

const countStock: Happening = async ({ tablet: { app }, world, counter }) => {
  const [coffee] = await app.readStockToCount(counter.owner, counter.outlet.id);
  const items = [
    { materialId: coffee!.id, qtySistem: coffee!.quantity, qtyFisik: 90_000 + world.random(10_000) },
  ];
  await app.postStockOpname({ sesiId: app.newId(), userId: counter.owner, items });
  return `counted ${items[0]!.qtyFisik} of ${coffee!.id}`;
};

const buyGoods: Happening = async ({ tablet: { app }, world, counter }) => {
  const items = [{ materialId: 'kopi', quantity: 100 * (1 + world.random(20)), unitCost: 200 }];
  const id = await app.createPurchaseOrder({
    supplierId: 'pemasok',
    purchaseDate: app.todayWib(),
    items,
    createdBy: counter.owner,
  });
  return `bought ${id}`;
};

const meetCustomer: Happening = async ({ tablet: { app }, world, counter }) => {
  const phone = `0812000${1000 + world.random(9000)}`;
  const person = { name: `Bu Ani ${world.random(100)}`, phone };
  if (world.random(2)) {
    return `new member ${(await app.createLoyaltyMember(counter.outlet.id, person, counter.owner)).id}`;
  }
  const customer = { ...person, id: null, outletId: counter.outlet.id, userId: counter.owner };
  return `new customer ${await app.saveCustomer(customer)}`;
};

const changeOutlet: Happening = async ({ tablet: { app }, world, counter }) => {
  const receipt_tagline = `Enak ${world.random(100)}`;
  await app.updateOutletSettings(counter.outlet.id, { receipt_tagline });
  return `receipts say "${receipt_tagline}"`;
};

const TASKS = [changePrice, addDish, removeDish, countStock, buyGoods, meetCustomer, changeOutlet];
