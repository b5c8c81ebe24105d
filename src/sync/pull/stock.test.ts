/*
 * Runs the statements for movements made elsewhere against a sample database, and checks first the
 * stock figure they leave, then the index by which they look for unsent movements.
 */
import { expect, test } from 'vitest';
import { query, run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { stockMovementStatements } from '@/services/stock/stock-movement';
import { openTestDatabase, plansOf } from '#test/database';
import { openCounter } from '#test/sale';
import { lateMovementStatements } from './late-movements';

// Kopi stands at 500 in both cases. With its own purchase unsent, the 1000 from elsewhere are
// added to make 1500; with only gula unsent, it stays at 500.
test.each([
  ['changes its stock while its own is still to be sent', 'kopi', 1500],
  ['is in the server’s figure, though something else is still to be sent', 'gula', 500],
])('what was bought elsewhere %s', async (_, unsent, stock) => {
  await openTestDatabase({ sample: true });
  const { outlet, owner: userId } = await openCounter();
  await runBatch(
    ['kopi', 'gula'].flatMap((materialId) => [
      insertRow('inventory_materials', { id: materialId, name: materialId, unit: 'gram' }),
      ...stockMovementStatements({
        outletId: outlet.id,
        materialId,
        type: 'purchase',
        quantity: 500,
        userId,
      }),
    ]),
  );
  // The comparison yields 1 or 0, so the purchase of one material is left unsent and that of the
  // other counts as sent.
  await run('UPDATE stock_mutations SET is_dirty = (material_id = ?)', [unsent]);
  const bought = { id: 'beli', material_id: 'kopi', outlet_id: outlet.id, type: 'purchase', quantity: 1000 };
  await runBatch(await lateMovementStatements([{ ...bought, created_at: nowIso() }], nowIso()));
  expect(await query("SELECT quantity FROM outlet_stocks WHERE material_id = 'kopi'")).toEqual([
    { quantity: stock },
  ]);
});

test('a count from elsewhere asks for what still waits here without a look at years', async () => {
  await openTestDatabase({ sample: true });
  const { outlet } = await openCounter();
  const counted = { id: 'hitung', material_id: 'kopi', outlet_id: outlet.id, type: 'opname' };
  const count = { ...counted, quantity: -100, reference_type: 'opname', created_at: nowIso() };
  const plans = await plansOf(() => lateMovementStatements([count], nowIso()));
  const moves = plans.filter((line) => line.startsWith('SEARCH gerak USING'));
  // An empty list would let the next check pass without having looked at a single search.
  expect(moves).not.toEqual([]);
  // Each search must go through this index; the list holds those that don't.
  expect(moves.filter((line) => !line.includes('idx_stock_mutations_kotor'))).toEqual([]);
});
