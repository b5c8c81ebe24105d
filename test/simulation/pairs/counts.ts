import type { Matter, Person } from './matters';

const COFFEE = 'kopi';
const COUNTED = 5000;

type Act = (person: Person) => Promise<unknown>;

/** Somebody counts the coffee while another tablet moves some: there is what was counted, and what came after. */
export const COUNTS: Readonly<Record<string, Matter>> = {
  'coffee is counted, and bought': counted(buy),
  'coffee is counted, and sold': counted(sell),
  'coffee is counted, and used up': counted(produce),
  'coffee is counted, and given away': counted(giveAway),
  'coffee is counted on both': counted(count),
  'coffee is sold and counted, and bought': counted(buy, async (person) => {
    await sell(person);
    await count(person);
  }),
};

function counted(move: Act, counts = count): Matter {
  return {
    begin: async (person) => {
      await buy(person);
      return COFFEE;
    },
    acts: [counts, move],
    look: `SELECT ROUND(
        (SELECT quantity FROM outlet_stocks WHERE (outlet_id, material_id) = (hitungan.outlet_id, hitungan.material_id))
        - COALESCE((SELECT SUM(quantity) FROM stock_mutations WHERE type <> 'opname' AND created_at > hitungan.created_at
          AND (outlet_id, material_id) = (hitungan.outlet_id, hitungan.material_id)), 0), 3)
      FROM stock_mutations AS hitungan WHERE type = 'opname' AND material_id = ? ORDER BY created_at DESC LIMIT 1`,
    right: [COUNTED],
  };
}

/** Whoever hears that the stock has just moved looks at it once more. */
async function count({ app, counter: { owner: userId, outlet } }: Person): Promise<void> {
  for (let attempt = 1; ; attempt += 1) {
    const stock = await app.readStockToCount(userId, outlet.id);
    const { quantity: qtySistem } = stock.find(({ id }) => id === COFFEE)!;
    const items = [{ materialId: COFFEE, qtySistem, qtyFisik: COUNTED }];
    try {
      await app.postStockOpname({ sesiId: app.newId(), userId, items });
      return;
    } catch (error) {
      if (attempt === 5) throw error;
    }
  }
}

async function buy({ app, counter: { owner: createdBy } }: Pick<Person, 'app' | 'counter'>): Promise<void> {
  const items = [{ materialId: COFFEE, quantity: 1000, unitCost: 200 }];
  await app.createPurchaseOrder({
    supplierId: 'pemasok',
    purchaseDate: app.todayWib(),
    items,
    createdBy,
  });
}

async function sell({ app, counter }: Person): Promise<void> {
  await app.saveOrder(app.cashSale(counter, await app.cartOf(3)));
}

async function produce({ app, counter: { owner: userId, outlet } }: Person): Promise<void> {
  await app.createProductionBatch({
    outletId: outlet.id,
    outputMaterialId: 'sirup',
    outputQty: 2,
    productionDate: app.todayWib(),
    items: [{ materialId: COFFEE, quantity: 120 }],
    notes: null,
    userId,
  });
}

async function giveAway({ app, counter: { owner: userId } }: Person): Promise<void> {
  await app.recordStockMutation({ materialId: COFFEE, type: 'adjustment', quantity: -70, userId });
}
