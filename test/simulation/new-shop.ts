/*
 * Gives a tablet without a server something to bring along when it joins one. Each call of
 * setUpShop draws one happening from SET_UP and runs it on the cashier's app, with the outlet,
 * owner and shift found at the counter. What it did comes back as a phrase for the story. An entry
 * listed more often is drawn more often: sell fills 4 of the 17 places.
 */
import { addDish, changePrice, meetCustomer } from './back-room';
import type { Cashier, Happening } from './cashier';
import { sell } from './sales';

/** What people make of a tablet that is their own, before they know of any server. */
export function setUpShop(cashier: Cashier): Promise<string> {
  // The list is never empty, so the draw always finds a happening.
  return cashier.one(SET_UP)!(cashier);
}

const changeSettings: Happening = async ({ tablet: { app }, world, counter }) => {
  // Small ranges let a later change repeat an earlier value, so a change may leave a field as it
  // was.
  const changes = {
    name: `Kopi ${world.random(100)}`,
    phone: `0812${world.random(1000)}`,
    tax_rate: [0, 10, 11][world.random(3)]!,
    receipt_footer: `Sampai jumpa ${world.random(100)}`,
  };
  await app.updateOutletSettings(counter.outlet.id, changes);
  return `is called ${changes.name}, set taxes to ${changes.tax_rate}`;
};

const hire: Happening = async ({ tablet: { app }, world, counter }) => {
  const [name, pin] = [`Sari ${world.random(100)}`, String(518_274 + world.random(1000))];
  const account = {
    name,
    email: `sari${pin}@warung.id`,
    password: 'rahasia123',
    pin,
    role: 'cashier',
  } as const;
  return `hired ${await app.createStaff(account, counter.owner)}`;
};

const addCategory: Happening = async ({ tablet: { app }, world, counter }) =>
  `new category ${(await app.createMenuCategory(`Gorengan ${world.random(100)}`, counter.owner)).id}`;

/** The business that the tablet will join rewards its members in its own way. */
const rewardMembers: Happening = async ({ tablet: { app }, world, counter: { outlet, owner } }) => {
  const program = { programName: 'Sahabat', pointsPerRupiah: 0.01, inactivityMonths: 6 };
  await app.saveLoyaltyProgram(outlet.id, program, owner);
  const count = 1 + world.random(3);
  const rules = { color: '#94A3B8', discount_cap: 0, birthday_discount_cap: 0, birthday_window_days: 7 };
  // With a count of 3 the tiers start at 0, 50 and 100 points and give 0, 5 and 10 percent off.
  // The first starts at 0, so a member without points fits in as well.
  const tiers = Array.from({ length: count }, (_, index) => ({
    ...rules,
    tier_order: index + 1,
    name: `Sahabat ${index + 1}`,
    min_points: 50 * index,
    discount_pct: 5 * index,
    birthday_discount_pct: 10,
  }));
  await app.saveLoyaltyTiers(outlet.id, tiers, owner);
  return `rewards members in ${count} tiers`;
};

/** Bought, and used by a dish. */
const addMaterial: Happening = async ({ tablet: { app }, world, counter: { outlet, owner } }) => {
  // Material and supplier come first because the purchase names both ids, and the recipe line
  // needs the material.
  const id = await app.createMaterial({ name: `Gula ${world.random(100)}`, unit: 'gram', cost: 20 }, owner);
  const supplierId = await app.createSupplier({ name: 'Toko Gula' }, owner);
  const items = [{ materialId: id, quantity: 500, unitCost: 20 }];
  await app.createPurchaseOrder({ supplierId, purchaseDate: app.todayWib(), items, createdBy: owner });
  const dish = (await app.cartOf(1))[0]!.menu_item_id;
  await app.addRecipeLine(dish, id, 5, 'gram', outlet.id);
  return `${dish} takes the new material ${id}`;
};

const addPrices: Happening = async ({ tablet: { app }, world, counter: { outlet, owner } }) => {
  // The level has to exist before a dish gets its price in it and before the partner can refer to
  // it.
  const id = await app.createPriceLevel({ name: `Ojol ${world.random(100)}`, outlet_id: outlet.id }, owner);
  const dish = (await app.cartOf(1))[0]!.menu_item_id;
  await app.setPriceLevelItemPrice(id, dish, 35_000);
  const partner = { outletId: outlet.id, name: 'Ojol', phone: null, commissionPct: 20, priceLevelId: id };
  await app.saveDeliveryPartner(partner);
  return `delivers at the prices ${id}`;
};

/** Whoever needs a category first has the usual ones. */
const buyForShop: Happening = async ({ tablet: { app }, world, counter: { outlet, seller, shiftId } }) => {
  // The draw below indexes this list, so it must hold at least one category.
  const categories = await app.readExpenseCategories(outlet.id);
  const id = await app.recordDrawerPurchase({
    outletId: outlet.id,
    shiftId,
    categoryId: categories[world.random(categories.length)]!.id,
    description: 'Es batu',
    amount: 1000 * (1 + world.random(20)),
    userId: seller,
  });
  return `bought ${id}`;
};

/** Sold as they are, the examples have to go to the server, too. */
const SET_UP = [
  sell,
  sell,
  sell,
  sell,
  buyForShop,
  changeSettings,
  changeSettings,
  hire,
  addCategory,
  addDish,
  addDish,
  changePrice,
  meetCustomer,
  meetCustomer,
  rewardMembers,
  addMaterial,
  addPrices,
];
