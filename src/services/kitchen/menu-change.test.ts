import { afterEach, beforeEach, expect, test } from 'vitest';
import { connectTablet } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer, Trouble } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import { run } from '@/db/database';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import {
  listMenuChanges,
  loadReplacementMenu,
  MenuChangeError,
  refusalIdOf,
  rejectPaidItem,
} from './menu-change';

const LIST = '/api/v1/mobile/sync/ganti-menu';
const REQUEST = {
  id: 'tolak-1',
  order_id: 'nota',
  order_item_id: 'baris',
  jumlah: 1,
  alasan: 'Menu habis',
  user_id: 'kasir',
};

let server: CentralServer;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  server = await reachCentralServer();
});
afterEach(() => server.close());

test.each<[string, Trouble, string]>([
  ['with its reason', { status: 409, body: { error: 'Sudah dibuat.' } }, 'Sudah dibuat.'],
  ['in other words', { status: 422, body: { message: 'Nota lama.' } }, 'Nota lama.'],
  ['without any', { status: 500 }, 'Pusat menolak (kode 500).'],
  ['by breaking off', 'cut off', 'Butuh internet. Periksa koneksi lalu coba lagi.'],
])('the server refuses %s', async (_how, trouble, message) => {
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  void server.disturb(`${LIST}/tolak`, trouble);
  await expect(rejectPaidItem(REQUEST)).rejects.toEqual(new MenuChangeError(message));
  expect(server.calls[0]!.body).toEqual(REQUEST);
});

test('only of a dish that is refused in part the server hears how many', async () => {
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  await run(`INSERT INTO orders (id, local_order_number, order_type) VALUES ('nota', '1', 'takeaway')`);
  await run(`INSERT INTO order_items (id, order_id, name, unit_price, quantity, subtotal)
    VALUES ('baris', 'nota', 'Soto', 1, 3, 3)`);
  const sent = async (jumlah: number) => {
    void server.disturb(`${LIST}/tolak`, { body: { data: { nilai: 1 } } });
    await rejectPaidItem({ ...REQUEST, jumlah });
    return (server.calls.at(-1)!.body as { jumlah?: number }).jumlah;
  };
  expect([await sent(2), await sent(3)]).toEqual([2, undefined]);
});

test('what may have been refused already is refused again under the same id, and the next dish under another', async () => {
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  void server.disturb(`${LIST}/tolak`, 'cut off');
  await expect(rejectPaidItem(REQUEST)).rejects.toThrow('Butuh internet.');
  expect(refusalIdOf('baris')).toBe(REQUEST.id);
  void server.disturb(`${LIST}/tolak`, { body: { data: { nilai: 1 } } });
  await rejectPaidItem(REQUEST);
  expect(refusalIdOf('baris')).not.toBe(REQUEST.id);
});

test('a tablet without a server asks nobody', async () => {
  await expect(listMenuChanges()).rejects.toThrow('Tablet belum tersambung ke pusat.');
  expect(server.calls).toEqual([]);
});

test('only what needs no further question can replace a dish', async () => {
  const names = async () => (await loadReplacementMenu()).items.map(({ id }) => id);
  const [first, second] = await names();
  await run(`INSERT INTO modifiers (id, name, is_required) VALUES ('pedas', 'Pedas', 1)`);
  await run(`INSERT INTO item_modifiers (item_id, modifier_id) VALUES (?, 'pedas')`, [first!]);
  await run(`UPDATE menu_items SET jenis_item = 'jasa' WHERE id = ?`, [second!]);
  const left = await names();
  expect(left.length).toBeGreaterThan(0);
  expect(left).not.toContain(first);
  expect(left).not.toContain(second);
});
