import { databaseImage } from '#test/database';
import { newBusiness, type Business, type ServerDevice } from '#test/central-server/business';
import type { Habits } from '#test/central-server/habits';
import { MASTER_TABLES } from '#test/central-server/sync/pull';
import { Records } from '#test/central-server/sync/records';
import { newSyncState } from '#test/central-server/sync/state';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { textOf } from '@/lib/parse-object';
import { seededRandom } from '#test/random';
import { BRANCH_ID, prepareBranch, type Branch } from './branch';
import type { Program } from './program';
import { Tablet } from './tablet';
import { VirtualTime } from './virtual-time';

export const MORNING = Date.parse('2026-03-02T01:00:00Z');

/** Master data that tablets and server share from the start, always the same. */
export interface SharedStart {
  image: Uint8Array;
  /** By table. */
  rows: Map<string, Record<string, unknown>[]>;
  branch: Branch;
  /** Of a tablet that no server knows yet. */
  newShop: Uint8Array;
}

/** A business that has been connected for a while: the sample one, with stock, recipes and members. */
export async function prepareStart(program: Program): Promise<SharedStart> {
  const tablet = await openSample(program, 4711);
  const { database } = tablet;
  const tables = ['outlets', ...MASTER_TABLES];
  const now = new Date(MORNING).toISOString();
  database.exec(`
    DELETE FROM dining_reservations;
    UPDATE promotions SET active_hours_start = '08:04', active_hours_end = '08:12' WHERE type = 'time_promo';
    UPDATE promotions SET active_hours_start = '08:00', active_hours_end = '08:09', get_discount_pct = 100,
      item_id = (SELECT id FROM menu_items WHERE name = 'Nasi Goreng Spesial') WHERE type = 'buy_x_get_y';
    UPDATE users SET email = 'pusat.' || email, dikenal_pusat = 1;
    INSERT INTO inventory_materials (id, name, unit, cost) VALUES ('kopi', 'Kopi', 'gram', 200), ('sirup', 'Sirup', 'liter', 0);
    INSERT INTO outlet_stocks (id, material_id, quantity, outlet_id)
      SELECT 'stok-kopi', 'kopi', 100000, id FROM outlets UNION ALL SELECT 'stok-sirup', 'sirup', 10, id FROM outlets;
    INSERT INTO item_recipes (id, item_id, material_id, quantity, unit, outlet_id)
      SELECT SUBSTR(menu_items.id, 1, 24) || '0123456789ab', menu_items.id, 'kopi', 15, 'gram', outlets.id
      FROM menu_items, outlets WHERE is_bundle = 0;
    UPDATE inventory_materials SET dikenal_pusat = 1;
    INSERT INTO suppliers (id, name) VALUES ('pemasok', 'Toko Kopi');
    UPDATE outlets SET payment_credit = 1, payment_edc = 1, payment_transfer = 1, tagih_hanya_dibuat = 0,
      kasir_kelola_reservasi = 1;
    INSERT INTO delivery_partners (id, outlet_id, name, commission_pct) SELECT 'mitra', id, 'Antar', 20 FROM outlets;
    UPDATE app_settings SET value = '1' WHERE key = 'feature_recipe_enabled';
    INSERT INTO vouchers (id, code, max_uses, promotion_id) SELECT 'voucher', 'HEMAT', 1000, id FROM promotions LIMIT 1;
    INSERT INTO vouchers (id, code, max_uses, promotion_id) SELECT 'sekali', 'SEKALI', 1, id FROM promotions LIMIT 1;
    INSERT INTO loyalty_programs (id, outlet_id, points_per_rupiah, created_at, updated_at)
      SELECT 'program', id, 0.001, '', '' FROM outlets;
    INSERT INTO loyalty_tiers (id, outlet_id, tier_order, name, min_points, created_at, updated_at)
      SELECT 'perunggu', id, 1, 'Perunggu', 0, '', '' FROM outlets
      UNION ALL SELECT 'perak', id, 2, 'Perak', 100, '', '' FROM outlets;
    WITH nomor (n) AS (VALUES (0), (1), (2))
    INSERT INTO loyalty_members (id, outlet_id, tier_id, name, phone, joined_at)
      SELECT 'anggota-' || n, id, 'perunggu', 'Anggota ' || n, '081234567' || n, '' FROM outlets, nomor;
    INSERT INTO app_settings (key, value) SELECT 'outlet_pusat_id', id FROM outlets
      UNION ALL SELECT 'kosong_ke:' || id, '0' FROM outlets;
    INSERT OR REPLACE INTO app_settings (key, value) VALUES ('sync_server_ready', '1'), ('mode', 'online'),
      ('server_url', '${ALAMAT_SERVER_BAWAAN}');
    INSERT INTO outlets (id, name) VALUES ('${BRANCH_ID}', 'Cabang');
  `);
  const rows = new Map(
    tables.map((table) => {
      const columns = database.selectValues(`SELECT name FROM pragma_table_info('${table}')`);
      if (columns.includes('synced_at')) database.exec(`UPDATE ${table} SET synced_at = '${now}'`);
      if (columns.includes('is_dirty')) database.exec(`UPDATE ${table} SET is_dirty = 0`);
      const all = database.selectObjects(`SELECT * FROM ${table}`) as Record<string, unknown>[];
      return [table, all.filter(({ id }) => id !== BRANCH_ID)];
    }),
  );
  const image = databaseImage(database);
  tablet.close();
  const sample = await openSample(program, 4712);
  const newShop = databaseImage(sample.database);
  sample.close();
  return { image, rows, newShop, branch: prepareBranch(image, textOf(rows.get('outlets')![0]!.id)) };
}

/** A tablet's own business, as the app brings it along. PINs would only take long to check. */
async function openSample(program: Program, seed: number): Promise<Tablet> {
  const time = new VirtualTime(MORNING);
  const tablet = new Tablet({ time, program, random: seededRandom(seed), schema: new Map() }, () =>
    Promise.reject(new TypeError()),
  );
  await time.play(
    (async () => {
      const { seedSampleData } = await tablet.start();
      await seedSampleData();
    })(),
  );
  tablet.database.exec('UPDATE users SET pin_hash = NULL, password_hash = NULL');
  return tablet;
}

/** The server as it stands on the morning of the day, with three tablets. */
export function openBusiness(
  { rows }: SharedStart,
  habits: Habits,
  time: VirtualTime,
  newId: () => string,
): Business {
  const records = new Records(() => time.now, newId);
  const business = { ...newBusiness(), habits, sync: newSyncState(Object.fromEntries(rows), records) };
  business.outlets = [{ id: textOf(rows.get('outlets')![0]!.id), name: 'Pusat' }];
  const owner = rows.get('users')!.find(({ role }) => role === 'owner')!;
  Object.assign(business.accounts[0]!, { id: owner.id, email: owner.email });
  business.devices = [1, 2, 3].map(deviceOf);
  return business;
}

/** The business has a second outlet. */
export function openBranch({ branch }: SharedStart, business: Business): void {
  for (const [table, rows] of branch.rows) for (const row of rows) business.sync.records.store(table, row);
  business.outlets!.push({ id: BRANCH_ID, name: 'Cabang' });
}

export function deviceOf(number: number): ServerDevice {
  return { id: `perangkat-${number}`, code: `K${number}`, token: `token-${number}`, name: `Kasir ${number}` };
}
