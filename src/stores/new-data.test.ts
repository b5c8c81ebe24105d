import { expect, test } from 'vitest';
import { getFirst, runBatch } from '@/db/database';
import { insertQuietly } from '@/db/statements';
import { openTestDatabase } from '#test/database';
import { cartOf } from '#test/sale';
import { useCartStore } from './cart.store';
import { enterOutlet } from './new-data';

test('a sale that was begun in one outlet takes neither its table nor its deposit into another', async () => {
  await openTestDatabase({ sample: true });
  await runBatch([insertQuietly('outlets', { id: 'cabang', name: 'Cabang' })]);
  const table = await getFirst<{ id: string }>('SELECT id FROM dining_tables');
  const { setTable, setReservationId } = useCartStore.getState();
  // Dishes that are ordered already keep a deposit at any other table.
  useCartStore.setState({ items: await cartOf(1) });
  setTable(table!.id);
  setReservationId('reservasi');
  await enterOutlet('cabang');
  expect(useCartStore.getState()).toMatchObject({ tableId: null, reservationId: null });
});
