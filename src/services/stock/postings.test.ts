/*
 * Checks the stock postings against a test database: an order is written together with its pending
 * deduction, then taken, voided or partly returned, and the outlet's stock is compared afterwards.
 * `beforeEach` builds the same menu, recipes and materials anew for each test, so the amounts
 * expected below follow from the quantities seeded there. `sell` has to come first, since
 * `deduct`, `post` and `giveBack` work on the one order it writes. `stock` and `statuses` read the
 * outcome back, and SQL triggers play the database that refuses a write.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { openTestDatabase } from '#test/database';
import { getFirst, query, run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { insertRow, updateRow } from '@/db/statements';
import {
  jenisPostingRetur,
  listOutstandingPostings,
  pendingPostingStatement,
  retryPendingPostings,
  runPosting,
} from './postings';

const ORDER = 'nota';
const AT = '2026-01-05T03:00:00.000Z';

/**
 * One line of the order. `quantity` may be a fraction, as for weighed goods. `contents` pairs a
 * child item with its amount in one bundle; a null child is an item that is not known.
 */
interface Sold {
  item: string;
  quantity: number;
  variant?: string;
  option?: string;
  contents?: [string | null, number][];
  cancelled?: 1;
}

beforeEach(async () => {
  await openTestDatabase();
  // Of these only `galon` is a `barang`, the kind whose stock moves even while recipes are
  // switched off.
  const kinds = { nasi: 'racikan', teh: 'racikan', galon: 'barang', pijat: 'jasa', hemat: 'paket' } as const;
  const material = (id: string) =>
    insertRow('inventory_materials', { id, name: id, unit: 'kg', min_stock: 1 });
  // The id is item and material joined, so a test can reach one recipe row directly, such as
  // `nasiberas`.
  const recipe = (item_id: string, material_id: string, quantity: number) =>
    insertRow('item_recipes', { id: item_id + material_id, item_id, material_id, quantity });
  // Only `timur` starts with stock. `pusat`, where the order is sold, has no stock row yet, so its
  // figures start from nothing and a sale shows up as a negative amount.
  await runBatch([
    settingUpsertStatement('feature_recipe_enabled', '1'),
    insertRow('outlets', { id: 'pusat', name: 'Pusat', created_at: AT }),
    insertRow('outlets', { id: 'timur', name: 'Timur', created_at: AT }),
    insertRow('users', { id: 'u', name: 'Rani', role: 'owner' }),
    ...Object.entries(kinds).map(([id, jenis_item]) =>
      insertRow('menu_items', {
        id,
        name: id,
        base_price: 1,
        jenis_item,
        is_bundle: id === 'hemat' ? 1 : 0,
      }),
    ),
    ...['beras', 'telur', 'gula', 'galon', 'keju'].map(material),
    recipe('nasi', 'beras', 0.1),
    recipe('nasi', 'gula', 0.05),
    recipe('teh', 'gula', 0.02),
    recipe('galon', 'galon', 1),
    insertRow('item_variants', { id: 'jumbo', item_id: 'nasi', name: 'Jumbo', price: 2 }),
    ...Object.entries({ beras: 0.3, telur: 1, gula: 0 }).map(([id, quantity]) =>
      insertRow('resep_varian', { id, variant_id: 'jumbo', item_id: 'nasi', material_id: id, quantity }),
    ),
    insertRow('modifiers', { id: 'topping', name: 'Topping' }),
    insertRow('modifier_options', { id: 'keju', modifier_id: 'topping', name: 'Keju' }),
    insertRow('resep_tambahan', {
      id: 'rt',
      modifier_option_id: 'keju',
      material_id: 'keju',
      quantity: 0.02,
    }),
    insertRow('outlet_stocks', { id: 's', outlet_id: 'timur', material_id: 'beras', quantity: 5 }),
  ]);
});

/** A paid order whose stock is still to be moved. */
async function sell(lines: readonly Sold[]): Promise<void> {
  await runBatch([
    insertRow('orders', {
      id: ORDER,
      local_order_number: 'T1-1',
      order_type: 'takeaway',
      outlet_id: 'pusat',
      status: 'paid',
      created_at: AT,
    }),
    ...lines.flatMap(({ item, quantity, variant, option, contents = [], cancelled }, index) => {
      // Lines are called `baris-0`, `baris-1` and so on, in the order given; the returns below
      // name their portions by these ids.
      const id = `baris-${index}`;
      return [
        insertRow('order_items', {
          id,
          order_id: ORDER,
          menu_item_id: item,
          variant_id: variant ?? null,
          name: item,
          quantity,
          unit_price: 1,
          subtotal: quantity,
          cancelled: cancelled ?? 0,
        }),
        ...(option
          ? [
              insertRow('order_item_modifiers', {
                id,
                order_item_id: id,
                option_id: option,
                option_name: option,
              }),
            ]
          : []),
        ...contents.map(([child, amount], part) =>
          insertRow('order_item_components', {
            id: `${id}-${part}`,
            order_item_id: id,
            child_item_id: child,
            name: 'isi',
            quantity: amount,
          }),
        ),
      ];
    }),
    pendingPostingStatement(ORDER, 'pusat', 'deduct'),
  ]);
}

/**
 * `items` matters for a deduction alone; a reversal or a return finds its amounts in the database.
 */
const post = (kind: string, items: { item_id: string; quantity: number }[] = []) =>
  runPosting({ orderId: ORDER, outletId: 'pusat', kind, items, userId: 'u' });
/**
 * The item passed here only has to be present, because an empty list would move nothing. The
 * amounts come from the order's own lines, so the same call serves orders of `teh`, `galon` or a
 * bundle.
 */
const deduct = () => post('deduct', [{ item_id: 'nasi', quantity: 1 }]);

/**
 * Portions are keyed by order line id. The refund and its lines must be written before the posting
 * runs, because the posting carries only the refund's id and looks the portions up in
 * `refund_items`.
 */
async function giveBack(refundId: string, portions: Record<string, number>): Promise<boolean> {
  await runBatch([
    insertRow('refunds', {
      id: refundId,
      order_id: ORDER,
      outlet_id: 'pusat',
      refund_at: AT,
      method: 'cash',
      amount: 1,
      created_at: AT,
      jenis: 'sebagian',
    }),
    ...Object.entries(portions).map(([order_item_id, quantity]) =>
      insertRow('refund_items', {
        id: refundId + order_item_id,
        refund_id: refundId,
        order_item_id,
        quantity,
        amount: 1,
      }),
    ),
  ]);
  return post(jenisPostingRetur(refundId));
}

/** The outlet's stock, and proof that its movements add up to it. */
async function stock(): Promise<Record<string, number>> {
  const rows = await query<{ material_id: string; quantity: number; moved: number }>(
    `SELECT material_id, quantity, (SELECT SUM(quantity) FROM stock_mutations AS gerak
       WHERE gerak.material_id = stok.material_id AND gerak.outlet_id = stok.outlet_id) AS moved
     FROM outlet_stocks AS stok WHERE outlet_id = 'pusat' ORDER BY material_id`,
  );
  // A stock row that changed without a matching movement, or the other way round, fails whichever
  // test is calling.
  for (const row of rows) expect(row.quantity).toBeCloseTo(row.moved, 9);
  // Rounding to six decimals removes floating-point noise. The `+ 0` turns a negative zero into a
  // plain one, which `toEqual` would otherwise tell apart from the expected 0.
  return Object.fromEntries(rows.map((row) => [row.material_id, Math.round(row.quantity * 1e6) / 1e6 + 0]));
}

const statuses = async () =>
  Object.fromEntries(
    (await query<{ kind: string; status: string }>('SELECT kind, status FROM inventory_postings')).map(
      ({ kind, status }) => [kind, status],
    ),
  );

describe('a sale takes', () => {
  const nasi = (quantity: number, more = {}) => ({ item: 'nasi', quantity, ...more });
  // Two cases need arithmetic. The variant has its own amounts for `beras` (3 × 0.3 = 0.9) and
  // `telur` (3 × 1), but its `gula` is 0, and there the item's 0.05 still counts: 3 × 0.05 = 0.15.
  // Three bundles of 2 `nasi` and 0.5 `teh` make 6 and 1.5 portions: `beras` 6 × 0.1 = 0.6, `gula`
  // 6 × 0.05 + 1.5 × 0.02 = 0.33. The null child adds nothing, despite its amount of 9.
  test.each<[string, Sold[], Record<string, number>]>([
    ['the recipe of each portion', [nasi(3)], { beras: -0.3, gula: -0.15 }],
    [
      "a variant's amounts in place of the item's",
      [nasi(3, { variant: 'jumbo' })],
      { beras: -0.9, gula: -0.15, telur: -3 },
    ],
    ['what a chosen option needs', [nasi(2, { option: 'keju' })], { beras: -0.2, gula: -0.1, keju: -0.04 }],
    ['weighed goods to the gram', [{ item: 'galon', quantity: 0.375 }], { galon: -0.375 }],
    [
      'what a bundle held when it was sold',
      [
        {
          item: 'hemat',
          quantity: 3,
          contents: [
            ['nasi', 2],
            ['teh', 0.5],
            [null, 9],
          ],
        },
      ],
      { beras: -0.6, gula: -0.33 },
    ],
    [
      'nothing for a bundle whose contents are unknown',
      [{ item: 'hemat', quantity: 1, contents: [[null, 1]] }],
      {},
    ],
    ['nothing for a service', [{ item: 'pijat', quantity: 2 }], {}],
    [
      'nothing for cancelled lines',
      [{ item: 'teh', quantity: 1 }, nasi(1, { cancelled: 1, option: 'keju' })],
      { gula: -0.02 },
    ],
  ])('%s', async (_, lines, taken) => {
    await sell(lines);
    expect(await deduct()).toBe(true);
    expect(await stock()).toEqual(taken);
    // Also an order that needs no material ends as done, so the retry doesn't come back to it.
    expect(await statuses()).toEqual({ deduct: 'done' });
  });

  test('only goods where recipes are switched off', async () => {
    await run("UPDATE app_settings SET value = '0' WHERE key = 'feature_recipe_enabled'");
    // The option on `galon` would need 0.04 `keju`; without recipes it is left out, as is the
    // whole recipe of `nasi`.
    await sell([
      { item: 'galon', quantity: 2, option: 'keju' },
      { item: 'nasi', quantity: 1 },
    ]);
    await deduct();
    expect(await stock()).toEqual({ galon: -2 });
  });

  test('one movement for each need, from the outlet of the order', async () => {
    await sell([
      { item: 'teh', quantity: 1 },
      { item: 'teh', quantity: 2 },
    ]);
    await deduct();
    const moved = await query('SELECT * FROM stock_mutations ORDER BY quantity');
    // Two lines of the same item stay two movements, 1 × 0.02 and 2 × 0.02. Sorted by quantity,
    // the larger deduction of -0.04 comes first.
    expect(moved).toHaveLength(2);
    expect(moved[0]).toMatchObject({
      outlet_id: 'pusat',
      type: 'order_deduct',
      quantity: -0.04,
      reference_type: 'order',
      reference_id: ORDER,
      notes: 'Auto deduct dari order nota',
      created_by: 'u',
      is_dirty: 1,
    });
    expect(await getFirst("SELECT quantity FROM outlet_stocks WHERE outlet_id = 'timur'")).toEqual({
      quantity: 5,
    });
    // The new stock row must be marked as changed and carry no synced quantity yet.
    expect(
      await getFirst('SELECT is_dirty, last_synced_qty FROM outlet_stocks WHERE outlet_id = ?', ['pusat']),
    ).toEqual({
      is_dirty: 1,
      last_synced_qty: null,
    });
  });

  test('stock once, however often and together it is asked for', async () => {
    await sell([{ item: 'nasi', quantity: 1 }]);
    // All three are started before any has finished. The retry still finds the posting
    // outstanding, waits for its turn, sees it done by then and counts that as ok, although it
    // moves nothing itself.
    expect(await Promise.all([deduct(), retryPendingPostings('u'), deduct()])).toEqual([
      true,
      { ok: 1, gagal: 0 },
      true,
    ]);
    await deduct();
    expect(await stock()).toEqual({ beras: -0.1, gula: -0.05 });
  });
});

describe('what goes wrong', () => {
  // Makes the database abort the given write until the trigger `gagal` is dropped. `event` holds
  // the operation and table and may end in a WHEN clause; `text` becomes the error message.
  const refuse = (event: string, text = 'mati') =>
    run(`CREATE TRIGGER gagal BEFORE ${event} BEGIN SELECT RAISE(ABORT, '${text}'); END`);

  test('leaves the stock as it was and waits for the retry', async () => {
    await sell([{ item: 'nasi', quantity: 1 }]);
    // A message of 500 characters is longer than what is stored of an error.
    await refuse('UPDATE ON outlet_stocks', 'x'.repeat(500));
    expect(await deduct()).toBe(false);
    // The order belongs to `pusat`, so a retry for `timur` finds nothing to try and must not raise
    // the number of attempts.
    expect(await retryPendingPostings('u', 'timur')).toEqual({ ok: 0, gagal: 0 });
    expect(await retryPendingPostings('u', 'pusat')).toEqual({ ok: 0, gagal: 1 });
    // Two attempts: the first deduction and the retry for `pusat`. The stored text is cut at 300
    // characters, 7 for `Error: ` and 293 of the message.
    expect(await listOutstandingPostings()).toMatchObject([
      { status: 'failed', attempts: 2, last_error: `Error: ${'x'.repeat(293)}`, local_order_number: 'T1-1' },
    ]);
    expect(await query('SELECT 1 FROM stock_mutations')).toEqual([]);
    await run('DROP TRIGGER gagal');
    expect(await retryPendingPostings('u')).toEqual({ ok: 1, gagal: 0 });
    expect(await stock()).toEqual({ beras: -0.1, gula: -0.05 });
    expect(await listOutstandingPostings()).toEqual([]);
  });

  // The trigger lets the movements through and refuses only the step that marks the posting done,
  // so the stock stays unchanged only if both are in one transaction.
  test.each(['deduct', 'reversal', 'retur:r'])(
    'between moving the stock and noting it undoes both: %s',
    async (kind) => {
      await sell([{ item: 'nasi', quantity: 2 }]);
      // A reversal or return needs goods that were taken, and that deduction must be finished
      // before the trigger exists.
      if (kind !== 'deduct') await deduct();
      const before = await stock();
      await refuse("UPDATE ON inventory_postings WHEN NEW.status = 'done'");
      // Repeats a posting without writing rows around it. For the return, `giveBack` is used just
      // once below, since it also inserts the refund.
      const go = () => (kind === 'deduct' ? deduct() : post(kind));
      if (kind === 'retur:r') expect(await giveBack('r', { 'baris-0': 2 })).toBe(false);
      else expect(await go()).toBe(false);
      expect(await stock()).toEqual(before);
      await run('DROP TRIGGER gagal');
      // The second call finds the posting done and reports success without moving anything again.
      expect([await go(), await go()]).toEqual([true, true]);
      // Two portions take 2 × 0.1 `beras`; a reversal, or a return of both portions, brings that
      // back to 0.
      expect((await stock()).beras).toBe(kind === 'deduct' ? -0.2 : 0);
    },
  );

  test('with the postings themselves does not fail the cashier', async () => {
    await sell([{ item: 'nasi', quantity: 1 }]);
    // With the table gone, neither the posting nor the note of its failure can be written. The
    // caller must still get false and not a rejected promise.
    await run('ALTER TABLE inventory_postings RENAME TO hilang');
    // The failure to note the failure ends in a console warning, silenced here for this one call.
    vi.spyOn(console, 'warn').mockImplementationOnce(() => {});
    expect(await deduct()).toBe(false);
  });
});

describe('a void', () => {
  test('gives back what was taken, whatever the recipe says today', async () => {
    await sell([{ item: 'nasi', quantity: 3, option: 'keju' }]);
    await deduct();
    // Computed from today's recipe, the void would give back 3 × 9 `beras` and no `keju`. It must
    // give back the 0.3 and 0.04 that the movements recorded.
    await runBatch([updateRow('item_recipes', 'nasiberas', { quantity: 9, dicabut: 1 })]);
    await run('DELETE FROM resep_tambahan');
    expect(await post('reversal')).toBe(true);
    expect(await stock()).toEqual({ beras: 0, gula: 0, keju: 0 });
    expect(
      await getFirst("SELECT notes, reference_type FROM stock_mutations WHERE type = 'order_reversal'"),
    ).toEqual({
      notes: 'Reversal stok dari order nota',
      reference_type: 'order_reversal',
    });
  });

  test('of an order whose stock still waits takes it first, so that nothing is taken later', async () => {
    await sell([{ item: 'nasi', quantity: 1 }]);
    // No deduction has run yet; `sell` left it pending. The reversal finishes it within the same
    // call, which is why both postings are done afterwards.
    expect(await post('reversal')).toBe(true);
    expect(await statuses()).toEqual({ deduct: 'done', reversal: 'done' });
    await retryPendingPostings('u');
    expect(await stock()).toEqual({ beras: 0, gula: 0 });
    // `beras` and `gula` each move out once and back once. The retry in between adds no movement.
    expect(await query('SELECT 1 FROM stock_mutations')).toHaveLength(4);
  });

  test('waits with the deduction that cannot be finished', async () => {
    await sell([{ item: 'nasi', quantity: 1 }]);
    await run(`CREATE TRIGGER gagal BEFORE INSERT ON stock_mutations BEGIN SELECT RAISE(ABORT, 'mati'); END`);
    expect(await post('reversal')).toBe(false);
    // The nested deduction fails and is noted, and that makes the reversal fail too, each under
    // its own kind.
    expect(await statuses()).toEqual({ deduct: 'failed', reversal: 'failed' });
    await run('DROP TRIGGER gagal');
    // The deduction was noted first, so the retry takes it first and the reversal finds it done.
    expect(await retryPendingPostings('u')).toEqual({ ok: 2, gagal: 0 });
    expect(await stock()).toEqual({ beras: 0, gula: 0 });
  });

  test('never gives back twice, also where the first was noted elsewhere', async () => {
    await sell([{ item: 'teh', quantity: 1 }]);
    await deduct();
    await post('reversal');
    // Removes the note but leaves the movements, as if the reversal had been recorded on another
    // device. The movements alone must then prevent a second one.
    await run("DELETE FROM inventory_postings WHERE kind = 'reversal'");
    expect(await post('reversal')).toBe(false);
    expect(await getFirst("SELECT last_error FROM inventory_postings WHERE kind = 'reversal'")).toEqual({
      last_error: 'Error: Stok order ini sudah pernah di-reverse.',
    });
    expect(await stock()).toEqual({ gula: 0 });
  });
});

describe('a partial return', () => {
  test('gives back its portions, and all of them together no more than was taken', async () => {
    await sell([
      { item: 'nasi', quantity: 3, variant: 'jumbo', option: 'keju' },
      { item: 'teh', quantity: 1 },
    ]);
    await deduct();
    expect(await giveBack('r1', { 'baris-0': 1 })).toBe(true);
    // Taken were 0.9 `beras`, 0.17 `gula` (0.15 and 0.02 for `teh`), 0.06 `keju` and 3 `telur`.
    // One portion of `nasi` brings back 0.3, 0.05, 0.02 and 1.
    expect(await stock()).toEqual({ beras: -0.6, gula: -0.12, keju: -0.04, telur: -2 });
    // The recipe has grown since; the return may not.
    await run("UPDATE resep_varian SET quantity = 7 WHERE material_id = 'beras'");
    // With the recipe at 7, two portions would need 14 `beras`, yet only 0.9 - 0.3 = 0.6 is still
    // out, so 0.6 comes back.
    await giveBack('r2', { 'baris-0': 2, 'baris-1': 1 });
    expect(await stock()).toEqual({ beras: 0, gula: 0, keju: 0, telur: 0 });
    expect(await getFirst('SELECT notes FROM stock_mutations ORDER BY rowid DESC')).toEqual({
      notes: 'Retur sebagian r2 dari order nota',
    });
    // Everything is back by now, so a further refund of the same line moves nothing.
    await giveBack('r3', { 'baris-0': 1 });
    expect(await stock()).toEqual({ beras: 0, gula: 0, keju: 0, telur: 0 });
  });

  test('gives nothing back of what the order never took', async () => {
    await run("UPDATE app_settings SET value = '0' WHERE key = 'feature_recipe_enabled'");
    await sell([{ item: 'nasi', quantity: 1 }]);
    await deduct();
    await run("UPDATE app_settings SET value = '1' WHERE key = 'feature_recipe_enabled'");
    // The recipe asks for 0.1 `beras` now, but the sale recorded no movement. The return succeeds
    // with nothing to do.
    expect(await giveBack('r', { 'baris-0': 1 })).toBe(true);
    expect(await stock()).toEqual({});
  });
});

describe('of a bill that was paid on two tablets', () => {
  const contents: [string, number][] = [['teh', 2]];
  // One payment takes 0.2 `beras`, 0.04 `keju`, 1 `galon` and 0.14 `gula`: 0.1 for `nasi` and 0.04
  // for the two `teh` in the bundle.
  const sold: Sold[] = [
    { item: 'nasi', quantity: 2, option: 'keju' },
    { item: 'galon', quantity: 1 },
    { item: 'hemat', quantity: 1, contents },
  ];
  /** From here on, it is this payment's tablet. */
  const at = (code: string) =>
    runBatch([
      updateRow('orders', ORDER, { struk_kode: code }),
      { statement: 'DELETE FROM inventory_postings' },
    ]);

  test.each([
    ['with recipes', '1', { beras: -0.2, galon: -1, gula: -0.14, keju: -0.04 }],
    ['of goods alone', '0', { galon: -1 }],
  ])('each payment gives back its own, %s', async (_, recipes, taken) => {
    await run("UPDATE app_settings SET value = ? WHERE key = 'feature_recipe_enabled'", [recipes]);
    await sell(sold);
    // Both payments deduct the same order, so twice the goods are out before anything is given
    // back.
    for (const code of ['satu', 'dua']) {
      await at(code);
      await deduct();
    }
    // The return covers the whole bill but may touch only the goods of `satu`; what `dua` took
    // must remain, which is exactly `taken`. The reversal under `dua` then clears the rest.
    await at('satu');
    expect(await giveBack('r', { 'baris-0': 2, 'baris-1': 1, 'baris-2': 1 })).toBe(true);
    expect(await stock()).toEqual(taken);
    await at('dua');
    expect(await post('reversal')).toBe(true);
    expect(Object.values(await stock()).every((quantity) => quantity === 0)).toBe(true);
  });

  test('the payment that took nothing gives nothing back', async () => {
    await sell(sold);
    await at('satu');
    await deduct();
    const before = await stock();
    // The goods were taken under `satu`. The reversal under `dua` finds none of its own and ends
    // as done without a movement.
    await at('dua');
    expect(await post('reversal')).toBe(true);
    expect(await stock()).toEqual(before);
  });

  test('one that an older version has sold gives all back', async () => {
    await sell(sold);
    // This deduction runs before the order has a `struk_kode`. The goods must still be found once
    // the order carries one.
    await deduct();
    await at('satu');
    expect(await post('reversal')).toBe(true);
    expect(Object.values(await stock()).every((quantity) => quantity === 0)).toBe(true);
  });
});
