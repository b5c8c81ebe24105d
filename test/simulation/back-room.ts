import type { Tables } from '@/db/rows';
import { textOf } from '@/lib/parse-object';
import type { Cashier, Happening } from './cashier';
import type { Count } from './counted-stock';
import { BytesAtOnce } from './files';

/** Menu, stock and people: what is done when nobody waits at the counter. */
export function workInBackRoom(cashier: Cashier): Promise<string> {
  return cashier.one(TASKS)!(cashier);
}

export const changePrice: Happening = async ({ tablet: { app }, world, counter }) => {
  const dish = (await app.cartOf(1))[0]!.menu_item_id;
  const base_price = 1000 * (5 + world.random(50));
  await app.updateMenuItem(dish, { base_price }, counter.owner);
  return `price of ${dish} is ${base_price}`;
};

/** With options, which travel with their dish. */
export const addDish: Happening = async ({ tablet: { app }, world, counter }) => {
  const id = app.newId();
  const groups = await app.query<{ id: string }>('SELECT id FROM modifiers WHERE is_active = 1 ORDER BY id');
  const chosen = groups.filter(() => world.random(2) === 0).map((group) => group.id);
  const dish = { name: `Menu baru ${world.random(1000)}`, category_id: null, base_price: 12_000 };
  await app.createMenuItem(dish, counter.owner, { id, belongings: app.modifierLinkStatements(id, chosen) });
  return `new dish ${id}`;
};

const takePhoto: Happening = async (cashier) => {
  const { app } = cashier.tablet;
  const dish = cashier.one(await app.cartOf(1, 1))!.menu_item_id;
  const picture = new BytesAtOnce([app.newId()]) as unknown as Blob;
  await app.saveMenuImage(dish, { full: picture, small: picture }, cashier.world.random(2) === 0);
  return `photo of ${dish}`;
};

const sortPhotos: Happening = async (cashier) => {
  const { app } = cashier.tablet;
  const photo = cashier.one(await app.query<Tables['menu_images']>('SELECT * FROM menu_images ORDER BY id'));
  if (!photo) return 'no photo to look at';
  if (cashier.world.random(2)) await app.setMenuImagePrimary(photo);
  else await app.deleteMenuImage(photo);
  return `chose or removed photo ${photo.id}`;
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

const countStock: Happening = async ({ tablet, world, counter, counts }) => {
  const { app, database } = tablet;
  const { owner: userId, outlet } = counter;
  const [coffee] = await app.readStockToCount(userId, outlet.id);
  const [sesiId, quantity] = [app.newId(), 90_000 + world.random(10_000)];
  const items = [{ materialId: coffee!.id, qtySistem: coffee!.quantity, qtyFisik: quantity }];
  const count: Count = { outletId: outlet.id, materialId: coffee!.id, quantity };
  counts.push(count);
  try {
    await app.postStockOpname({ sesiId, userId, items });
  } catch (error) {
    counts.splice(counts.indexOf(count), 1);
    throw error;
  }
  const at = textOf(database.selectValue('SELECT created_at FROM audit_log WHERE target_id = ?', [sesiId]));
  count.at = Date.parse(at) - tablet.clockError;
  return `counted ${quantity} of ${coffee!.id}`;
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

export const meetCustomer: Happening = async ({ tablet: { app }, world, counter }) => {
  // The same person may come to another tablet too.
  const phone = `081200010${10 + world.random(2)}`;
  const person = { name: `Bu Ani ${world.random(100)}`, phone };
  if (world.random(2)) {
    return `new member ${(await app.createLoyaltyMember(counter.outlet.id, person, counter.owner)).id}`;
  }
  const customer = { ...person, id: null, outletId: counter.outlet.id, userId: counter.owner };
  return `new customer ${await app.saveCustomer(customer)}`;
};

/** Not yet known to the server, a purchase can still be called off where it was entered. */
const cancelPurchase: Happening = async (cashier) => {
  const { app } = cashier.tablet;
  const purchase = cashier.one(
    await app.query<{ id: string }>(
      'SELECT id FROM purchase_orders WHERE synced_at IS NULL AND dibatalkan_pada IS NULL ORDER BY id',
    ),
  );
  if (!purchase) return 'no purchase to cancel';
  const reason = { alasan: 'Salah catat', sinkronBerjalan: false };
  await app.cancelPurchaseOrder({ poId: purchase.id, userId: cashier.counter.owner, ...reason });
  return `cancelled purchase ${purchase.id}`;
};

const giveAway: Happening = async ({ tablet: { app }, world, counter }) => {
  const quantity = -(1 + world.random(50));
  const notes = 'Dikirim ke outlet lain';
  await app.recordStockMutation({
    materialId: 'kopi',
    type: 'adjustment',
    quantity,
    notes,
    userId: counter.owner,
  });
  return `gave ${-quantity} of kopi to another outlet`;
};

const produce: Happening = async ({ tablet: { app }, world, counter }) => {
  const id = await app.createProductionBatch({
    outletId: counter.outlet.id,
    outputMaterialId: 'sirup',
    outputQty: 1 + world.random(5),
    productionDate: app.todayWib(),
    items: [{ materialId: 'kopi', quantity: 10 * (1 + world.random(9)) }],
    notes: null,
    userId: counter.owner,
  });
  return `produced ${id}`;
};

const cancelProduction: Happening = async (cashier) => {
  const { app } = cashier.tablet;
  const batch = cashier.one(
    await app.query<{ id: string }>('SELECT id FROM productions WHERE voided_at IS NULL ORDER BY id'),
  );
  if (!batch) return 'no production to cancel';
  const request = { productionId: batch.id, userId: cashier.counter.owner, alasan: 'Basi', paksa: true };
  return `cancelled production ${batch.id}, ${await app.cancelProductionBatch(request)}`;
};

export const clock: Happening = async ({ tablet: { app }, counter }) => {
  const { outlet, seller } = counter;
  const isIn = await app.findOpenAttendance(outlet.id, seller);
  if (isIn) await app.clockOut(outlet.id, seller);
  else await app.clockIn(outlet.id, seller);
  return `${seller} comes ${isIn ? 'out' : 'in'}`;
};

export const changeMember: Happening = async (cashier) => {
  const { tablet, world, counter } = cashier;
  const { app } = tablet;
  const members = await app.query<{ id: string }>('SELECT id FROM loyalty_members ORDER BY rowid');
  const { id } = cashier.newest(members)!;
  const name = `Anggota ${world.random(100)}`;
  await app.updateLoyaltyMember(id, { name }, counter.owner);
  return `${id} is called ${name}`;
};

const changeRecipe: Happening = async (cashier) => {
  const { app } = cashier.tablet;
  const recipe = cashier.one(
    await app.query<{ id: string; item_id: string }>(
      'SELECT id, item_id FROM item_recipes WHERE dicabut = 0 ORDER BY id',
    ),
  )!;
  if (cashier.world.random(2)) {
    await app.revokeRecipeLine(recipe.id);
    return `${recipe.item_id} takes no material ${recipe.id} any more`;
  }
  const quantity = 1 + cashier.world.random(20);
  await app.addRecipeLine(recipe.item_id, 'sirup', quantity, 'liter', cashier.counter.outlet.id);
  return `${recipe.item_id} takes ${quantity} of sirup`;
};

const TASKS = [
  changePrice,
  addDish,
  removeDish,
  takePhoto,
  takePhoto,
  sortPhotos,
  countStock,
  countStock,
  countStock,
  buyGoods,
  cancelPurchase,
  giveAway,
  produce,
  cancelProduction,
  meetCustomer,
  meetCustomer,
  meetCustomer,
  changeMember,
  clock,
  changeRecipe,
];
