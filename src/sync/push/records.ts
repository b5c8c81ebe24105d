import { query, runBatch } from '@/db/background';
import type { SqlValue } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import { BATAS_TOLAK, isGivenUp, isGivenUpAsItStands, isOfGivenUpOrder } from '@/db/refused-rows';
import { tablesWith, type TablesWith } from '@/db/tables';
import type { TableName } from '@/db/written-tables';
import {
  bersihkanKotorAkunLokal,
  idAkunBawaanLokal,
  pemilikPengganti,
} from '@/services/accounts/akun-bawaan.service';
import type { SharedTable } from '@/sync/ground/row-parts';
import { versionOf } from '@/sync/rows/told-rows';
import { keyColumnOf, PROPOSAL_TABLES } from '@/sync/ground/synced-tables';
import { materialsKnownSql, parentWasMissing } from '@/services/stock/held-productions';
import { filterPushForLocalAccounts } from './kiriman-akun-bawaan';
import { attachReleasedDiscounts, lampirkanPembayaran, withdrawUncertainReleases } from './order-extras';
import { PushPlace, sendingPace } from './push-place';
import { withDrawer, withLinks, withoutPullOnly, withRefundItems } from './shaping';
import type { PushRecord } from './units';

/** What guests still have to pay, and what others know as it was before: they can't wait for years of older sales. */
const IS_PRESSING = `(baris.${UNPAID_STATUS_SQL} OR baris.synced_at IS NOT NULL)`;

/** Whose changed rows are looked for. What belongs to them goes along. */
type OwnTable = TablesWith<{ sent: 'itself' | 'proposal' }>;

type Rows = PushRecord['data'][];

/** What the central server doesn't have yet, in the order in which it is sent, as far as one portion goes. */
export async function collectPushRecords(outletId: string, place = new PushPlace()): Promise<PushRecord[]> {
  place.begin();
  const changed = await changedTables();
  if (changed.size === 0) return [];
  await bersihkanKotorAkunLokal().catch(() => undefined);
  await forgetMissingParents().catch(() => undefined);
  await markPurchasesSent();
  const own = (table: OwnTable, condition: string, values: SqlValue[] = [], limit?: number) =>
    changed.has(table) ? place.next(table, condition, values, limit) : Promise.resolve([]);
  /** Without what the server has refused too often. */
  const wanted = (table: OwnTable, condition = 'TRUE', values: SqlValue[] = []) =>
    own(table, `${condition} AND NOT ${isGivenUp(table, 'baris', keyColumnOf(table))}`, values);
  const ofOutlet = [outletId];
  const mayLeave = (table: SharedTable) => {
    // A member's row doesn't tell when it was changed.
    const isRefused =
      table === 'loyalty_members' ? isGivenUp(table, 'baris') : isGivenUpAsItStands(table, 'baris');
    return `baris.outlet_id = ? AND ${place.joined === undefined ? '? IS NULL' : HAS_NEWS} AND NOT ${isRefused}`;
  };
  const ofOutletWithNews = [outletId, place.joined ?? null];
  const shared = (table: SharedTable) => own(table, mayLeave(table), ofOutletWithNews);
  const hasSentOrder = `NOT ${isOfGivenUpOrder('baris')}`;

  // However many sales wait: without a menu, the next tablet of the business can sell nothing.
  const masters: PushRecord[] = [];
  for (const table of PROPOSAL_TABLES) masters.push(...(await mastersOf(table, await wanted(table))));
  const reservations = await shared('dining_reservations');
  // A server that answers only for the pre-order would never say that it has dishes which come later.
  const preordered = (await belongingTo('reservasi_barang', 'reservation_id', reservations)).filter(isUnsent);
  const refused = await own(
    'reservasi_barang',
    `EXISTS (SELECT 1 FROM dining_reservations WHERE id = baris.reservation_id AND outlet_id = ? AND is_dirty = 0)`,
    ofOutlet,
  );
  // Their sales name them: a tablet that joins meanwhile would have to fetch all of these once more.
  const members = await shared('loyalty_members');
  const orders = changed.has('orders') ? await nextOrders(outletId, place) : [];
  await attachReleasedDiscounts(orders);
  await lampirkanPembayaran(orders);
  const lines = await belongingTo('order_items', 'order_id', orders);
  const modifiers = await belongingTo('order_item_modifiers', 'order_item_id', lines);
  const components = await belongingTo('order_item_components', 'order_item_id', lines);
  const discounts = await belongingTo('order_discounts', 'order_id', orders);

  const shifts = await wanted('shifts', 'baris.outlet_id = ?', ofOutlet);
  const cash = await wanted(
    'cash_mutations',
    'baris.shift_id IN (SELECT id FROM shifts WHERE outlet_id = ?)',
    ofOutlet,
  );
  const productions = await wanted(
    'productions',
    `baris.outlet_id = ? AND ${materialsKnownSql('baris')}`,
    ofOutlet,
  );
  const stock = [...(await stockOf(productions)), ...(await wanted('stock_mutations', MOVES_BY_ITSELF))];
  const purchases = await wanted('purchase_orders', 'baris.pernah_dikirim = 1');
  const transfers = await wanted('stock_transfers');

  const collected = [
    ...recordsOf('dining_reservations', reservations.map(withoutPullOnly)),
    ...recordsOf('reservasi_barang', [...preordered, ...refused]),
    ...recordsOf('orders', orders.map(withDrawer)),
    ...recordsOf('order_items', lines),
    ...recordsOf('order_item_modifiers', modifiers),
    ...recordsOf('order_item_components', components),
    ...recordsOf('order_discounts', discounts),
    ...recordsOf('shifts', shifts),
    ...recordsOf('cash_mutations', cash),
    ...recordsOf('stock_mutations', stock),
    ...masters,
    ...recordsOf('purchase_orders', purchases),
    ...recordsOf('production_items', await belongingTo('production_items', 'production_id', productions)),
    ...recordsOf('stock_transfer_items', await belongingTo('stock_transfer_items', 'transfer_id', transfers)),
    ...recordsOf('loyalty_members', members),
    ...recordsOf('customers', await shared('customers')),
    ...recordsOf('loyalty_point_logs', await wanted('loyalty_point_logs', hasSentOrder)),
    ...recordsOf('loyalty_birthday_claims', await wanted('loyalty_birthday_claims', hasSentOrder)),
    ...recordsOf(
      'purchase_order_items',
      await belongingTo('purchase_order_items', 'purchase_order_id', purchases),
    ),
    ...recordsOf('voucher_usages', await wanted('voucher_usages', hasSentOrder)),
    ...recordsOf(
      'expenses',
      (await wanted('expenses', 'baris.outlet_id = ?', ofOutlet)).map(
        ({ foto_lokal: _file, foto_url: _url, akun_kas_id: _account, ...expense }) => expense,
      ),
    ),
    ...recordsOf('attendances', await wanted('attendances', 'baris.outlet_id = ?', ofOutlet)),
    ...recordsOf('productions', productions),
    ...recordsOf('stock_transfers', transfers),
    ...recordsOf(
      'refunds',
      await withRefundItems(await wanted('refunds', `baris.outlet_id = ? AND ${hasSentOrder}`, ofOutlet)),
    ),
    ...recordsOf(
      'receivables',
      await wanted('receivables', `baris.outlet_id = ? AND ${hasSentOrder}`, ofOutlet),
    ),
    ...recordsOf(
      'receivable_payments',
      await wanted(
        'receivable_payments',
        `EXISTS (SELECT 1 FROM receivables WHERE id = baris.receivable_id
           AND outlet_id = ? AND NOT ${isOfGivenUpOrder('receivables')})`,
        ofOutlet,
      ),
    ),
    ...recordsOf('supplier_payments', await wanted('supplier_payments', 'baris.outlet_id = ?', ofOutlet)),
    ...recordsOf('audit_log', await wanted('audit_log')),
  ];

  const settled = await withoutOrdersInChange(collected);
  const localIds = new Set(await idAkunBawaanLokal());
  const successor = localIds.size > 0 ? await pemilikPengganti() : null;
  const allowed = filterPushForLocalAccounts(settled, localIds, successor);
  await withdrawUncertainReleases(allowed);
  return allowed;
}

async function nextOrders(outletId: string, place: PushPlace): Promise<Rows> {
  const isSent = `baris.outlet_id = ? AND baris.push_gagal < ${BATAS_TOLAK}`;
  // Each brings its lines along.
  const limit = sendingPace.orders;
  const next = await place.next('orders', isSent, [outletId], limit);
  const pressing = await place.ahead('orders', `${isSent} AND ${IS_PRESSING}`, [outletId], limit);
  const ids = new Set(pressing.map(({ id }) => id));
  return [...pressing, ...next.filter(({ id }) => !ids.has(id))];
}

/** The latest entry of the log that the server has taken: nothing comes of it when it goes once more. */
export async function readKnownRecord(): Promise<PushRecord[]> {
  // Whoever has approved something may be unknown there.
  const entries = await query(
    'SELECT * FROM audit_log WHERE is_dirty = 0 AND approved_by IS NULL ORDER BY created_at DESC LIMIT 1',
  );
  return recordsOf('audit_log', entries);
}

/** Or nobody else can have changed it. */
const HAS_NEWS = `NOT EXISTS (SELECT 1 FROM baris_pusat WHERE baris_id = baris.id
  AND ${versionOf('baris')} NOT IN (SELECT value FROM json_each(?)))`;

/** The reversal of a production is the server's; purchases, opening stock and productions wait for their parents. */
const MOVES_BY_ITSELF = `baris.type <> 'production_void'
  AND NOT EXISTS (SELECT 1 FROM purchase_orders AS beli WHERE beli.id = baris.purchase_order_id
    AND beli.pernah_dikirim = 0 AND beli.synced_at IS NULL)
  AND NOT (baris.type = 'adjustment' AND COALESCE(baris.notes, '') = 'Stok awal' AND EXISTS (
    SELECT 1 FROM inventory_materials WHERE id = baris.material_id AND dikenal_pusat = 0))
  AND NOT (COALESCE(baris.reference_type, '') = 'production' AND EXISTS (
    SELECT 1 FROM productions WHERE id = baris.reference_id AND is_dirty = 1))`;

async function stockOf(productions: Rows): Promise<Rows> {
  const moves = await belongingTo('stock_mutations', 'reference_id', productions);
  return moves.filter(
    (move) => isUnsent(move) && move.reference_type === 'production' && move.type !== 'production_void',
  );
}

async function mastersOf(table: (typeof PROPOSAL_TABLES)[number], rows: Rows): Promise<PushRecord[]> {
  if (table === 'menu_items') return recordsOf(table, await withLinks(rows));
  if (table === 'item_recipes') {
    return recordsOf(
      table,
      rows.map(({ dicabut, ...recipe }) => (dicabut === 1 ? { ...recipe, quantity: 0 } : recipe)),
    );
  }
  return recordsOf(
    table,
    rows.map((row) => ({ ...row, id: row[keyColumnOf(table)] })),
  );
}

async function belongingTo(table: TableName, column: string, heads: Rows): Promise<Rows> {
  if (heads.length === 0) return [];
  return query(`SELECT * FROM ${table} WHERE ${column} IN (SELECT value FROM json_each(?)) ORDER BY rowid`, [
    JSON.stringify(heads.map(({ id }) => id)),
  ]);
}

const isUnsent = ({ is_dirty }: PushRecord['data']) => is_dirty === 1;

function recordsOf(table: TableName, rows: Rows): PushRecord[] {
  return rows.map((data) => ({ table, data }));
}

/** Which tables hold anything to send: most runs have nothing, and learn it with one question. */
async function changedTables(): Promise<ReadonlySet<string>> {
  const rows = await query<{ tabel: string }>(
    tablesWith('sent', 'itself', 'proposal')
      .map((table) => `SELECT '${table}' AS tabel WHERE EXISTS (SELECT 1 FROM ${table} WHERE is_dirty = 1)`)
      .join(' UNION ALL '),
  );
  return new Set(rows.map(({ tabel }) => tabel));
}

/** A production refused for an ingredient that the server knows by now starts again with a clean record. */
async function forgetMissingParents(): Promise<void> {
  const ready = `SELECT produksi.id FROM productions AS produksi
    WHERE produksi.voided_at IS NULL AND ${materialsKnownSql('produksi')}`;
  const waiting = `${ready} AND produksi.is_dirty = 1`;
  const forget = (table: string, rows: string) => ({
    statement: `DELETE FROM tolakan_baris
      WHERE tabel = '${table}' AND ${parentWasMissing('alasan')} AND baris_id IN (${rows})`,
  });
  await runBatch([
    forget('productions', waiting),
    forget('production_items', `SELECT id FROM production_items WHERE production_id IN (${waiting})`),
    forget(
      'stock_mutations',
      `SELECT id FROM stock_mutations
       WHERE is_dirty = 1 AND reference_type = 'production' AND reference_id IN (${ready})`,
    ),
  ]);
}

/** Before anything leaves: an answer that gets lost may still have been accepted. */
async function markPurchasesSent(): Promise<void> {
  await runBatch([
    {
      // By each purchase, not by all movements that wait.
      statement: `UPDATE purchase_orders SET pernah_dikirim = 1 WHERE pernah_dikirim = 0
        AND (is_dirty = 1 OR EXISTS (SELECT 1 FROM stock_mutations
          WHERE purchase_order_id = purchase_orders.id AND +is_dirty = 1))`,
    },
  ]);
}

/** An order that a cashier has changed meanwhile goes next time, with everything that names it. */
async function withoutOrdersInChange(records: PushRecord[]): Promise<PushRecord[]> {
  const orders = records.filter(({ table }) => table === 'orders');
  const now = await query<{ id: string; versi: number }>(
    `SELECT id, versi_lokal AS versi FROM orders
     WHERE id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(orders.map(({ data }) => data.id))],
  );
  const versions = new Map<unknown, number>(now.map(({ id, versi }) => [id, versi]));
  const moved = new Set(
    orders.filter(({ data }) => versions.get(data.id) !== (data.versi_lokal ?? 0)).map(({ data }) => data.id),
  );
  if (moved.size > 0) {
    console.info(`[sync] ${moved.size} nota berubah saat dikumpulkan, dikirim pada putaran berikutnya`);
  }
  const lines = records.filter(({ table }) => table === 'order_items');
  const movedLines = new Set(lines.filter(({ data }) => moved.has(data.order_id)).map(({ data }) => data.id));
  const kept = records.filter(
    ({ table, data }) =>
      !(table === 'orders' && moved.has(data.id)) &&
      !moved.has(data.order_id) &&
      !movedLines.has(data.order_item_id),
  );
  for (const { table, data } of kept) {
    if (table === 'orders')
      data.jumlah_barang = lines.filter((line) => line.data.order_id === data.id).length;
  }
  return kept;
}
