import { beforeEach, describe, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import {
  closeDatabase,
  dalamTransaksiTanpaKunciAsing,
  getAll,
  getFirst,
  initDatabase,
  run,
  runBatch,
  runBatchBertahan,
  type BatchStatement,
} from './database';
import { insertRow } from './statements';

beforeEach(() => openTestDatabase());

const category = (id: string, unit?: string): BatchStatement => ({
  ...insertRow('menu_categories', { id, name: id }),
  unit,
});
/** Refused: there is no such category. */
const orphan = (id: string, unit?: string): BatchStatement => ({
  ...insertRow('menu_items', { id, category_id: 'tidak ada', name: id, base_price: 1 }),
  unit,
});
const stored = async () => (await getFirst<{ n: number }>('SELECT COUNT(*) AS n FROM menu_categories'))!.n;

test('operations wait for their turn, and one that fails harms only itself', async () => {
  const add = (id: string) => run(`INSERT INTO menu_categories (id, name) VALUES (?, 'x')`, [id]);
  const outcomes = await Promise.allSettled([add('a'), add('a'), add('b'), stored()]);
  expect(outcomes.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled', 'fulfilled']);
  expect(outcomes[3]).toMatchObject({ value: 2 });
});

test('a closed database refuses work until it is opened again', async () => {
  await closeDatabase();
  await expect(getAll('SELECT 1')).rejects.toThrow(
    'Database belum diinisialisasi. Panggil initDatabase() dulu.',
  );
  const [one, other] = await Promise.all([initDatabase(), initDatabase()]);
  expect(one).toBe(other);
  expect(await getAll('SELECT 1 AS x')).toEqual([{ x: 1 }]);
});

describe('a batch that may hold rows the database refuses', () => {
  const many = Array.from({ length: 1000 }, (_, index) => category(`k${index}`));

  test('loses only the units that fail, each whole', async () => {
    const batch = many.with(3, category('k3', 'nota')).with(750, orphan('o', 'nota')).with(901, orphan('p'));
    const rejected = await runBatchBertahan(batch);
    expect(rejected).toEqual([
      { unit: 'nota', indeks: 750, pesan: expect.stringContaining('FOREIGN KEY') },
      { unit: '#901', indeks: 901, pesan: expect.stringContaining('FOREIGN KEY') },
    ]);
    expect(await stored()).toBe(997);
  });

  test.each([
    ['25 bad units are set aside', 25, {}, 25],
    ['26 are too many', 26, {}, 'GalatBatchBertahan'],
    ['time runs out after the first', 2, { kini: clock(0, 9000) }, 'GalatBatchBertahan'],
  ])('%s', async (_, bad, options, outcome) => {
    const batch = [category('baik'), ...Array.from({ length: bad }, (_entry, index) => orphan(`o${index}`))];
    const result = await runBatchBertahan(batch, options).then(
      (rejected) => rejected.length,
      (error: Error) => error.name,
    );
    expect(result).toBe(outcome);
    expect(await stored()).toBe(typeof outcome === 'number' ? 1 : 0);
  });
});

test('whole tables can be rewritten in any order, or stay as they were', async () => {
  await runBatch([
    category('k'),
    insertRow('menu_items', { id: 'm', category_id: 'k', name: 'Teh', base_price: 1 }),
  ]);
  const parentFirst = { statement: 'DELETE FROM menu_categories', values: [] };
  await expect(runBatch([parentFirst])).rejects.toThrow('FOREIGN KEY');

  const interrupted = dalamTransaksiTanpaKunciAsing(async (old) => {
    await old.runBatch([parentFirst]);
    throw new Error('berhenti di tengah');
  });
  await expect(interrupted).rejects.toThrow('berhenti di tengah');
  expect(await stored()).toBe(1);

  await dalamTransaksiTanpaKunciAsing((old) =>
    old.runBatch([parentFirst, { statement: 'DELETE FROM menu_items', values: [] }]),
  );
  expect(await stored()).toBe(0);
  await expect(runBatch([orphan('o')])).rejects.toThrow('FOREIGN KEY');
});

/** Gives these times in turn, then the last one. */
function clock(...times: number[]): () => number {
  return () => (times.length > 1 ? times.shift()! : times[0]!);
}
