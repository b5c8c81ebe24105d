/*
 * Answers a tablet's pull with one body: the master lists in full, what concerns this tablet
 * alone, the transaction rows changed after its cursor, and the server's time. The cursor arrives
 * as since, is brought into the form of the stored times, and then decides by plain text
 * comparison what is new. Orders bring their children along, chosen by a separate time at which
 * their content changed. Master lists are kept for each outlet and built again only once the
 * records have changed.
 */
import type { Business, ServerDevice } from '#test/central-server/business';
import type { Habits } from '#test/central-server/habits';
import type { Routes } from '#test/central-server/server';
import { asTablet } from '#test/central-server/tablets';
import { childrenOf } from './orders';
import { isForOutlet, outletIdOf } from './outlets';
import { resetCounterOf } from './push';
import type { Records, Row, StoredRow } from './records';
import { notePendingMoney } from './settings';
import { spelledRow, spelledTime, timeOf } from './spelling';
import { shown } from './stamps';

/** Each sent whole, so that tablets see what is gone. */
export const MASTER_TABLES = [
  'kitchens',
  'menu_categories',
  'menu_items',
  'menu_item_components',
  'modifiers',
  'modifier_options',
  'item_variants',
  'item_modifiers',
  'price_levels',
  'price_level_prices',
  'loyalty_programs',
  'loyalty_tiers',
  'loyalty_members',
  'promotions',
  'vouchers',
  'dining_rooms',
  'dining_tables',
  'denah_ornamen',
  'suppliers',
  'material_categories',
  'material_units',
  'payment_methods',
  'delivery_partners',
  'expense_categories',
  'cash_denominations',
  'teknisi',
  'inventory_materials',
  'outlet_stocks',
  'satuan_konversi',
  'resep_tambahan',
  'resep_varian',
  'menu_images',
  'item_recipes',
  'users',
  'user_permissions',
] as const;

/** Sent when they have changed; parents first. */
export const TRANSACTION_TABLES = [
  'shifts',
  'orders',
  'cash_mutations',
  'stock_mutations',
  'refunds',
  'refund_items',
  'expenses',
  'purchase_orders',
  'purchase_order_items',
  'productions',
  'production_items',
  'attendances',
  'customers',
  'receivables',
  'receivable_payments',
  'supplier_payments',
  'stock_transfers',
  'stock_transfer_items',
  'loyalty_point_logs',
  'loyalty_birthday_claims',
  'voucher_usages',
  'dining_reservations',
  'reservasi_barang',
] as const;
/**
 * Another name in the query gets a 400 before pending money or the cursor is noted, so a new
 * parameter has to be added here first.
 */
const KNOWN_QUERIES: readonly string[] = ['outlet_id', 'since'];
/**
 * Not among the transaction tables, because a child's own time isn't looked at: the order decides
 * whether these are sent.
 */
const WITH_ORDERS = [
  'order_items',
  'order_item_modifiers',
  'order_item_components',
  'order_discounts',
] as const;

export const pullRoutes: Routes = {
  'GET /api/v1/mobile/sync/pull': asTablet((call, business, device) => {
    const { sync } = business;
    const unknown = [...call.query.keys()].find((name) => !KNOWN_QUERIES.includes(name));
    if (unknown) return { status: 400, body: { error: `Parameter ${unknown} tidak dikenal.` } };
    notePendingMoney(call, business, device);
    // The clock first: what changes while the rows are read comes again.
    const server_time = sync.records.now();
    const place = call.query.get('since') ?? '';
    // Stored times are UTC text from toISOString, so the cursor must have that same form for > to
    // follow the clock. A missing cursor stays '', which is less than any time, and so everything
    // is sent.
    const since = place && new Date(timeOf(place)).toISOString();
    sync.seen.set(device.id, since);
    const outletId = outletIdOf(business, device);
    return {
      body: {
        ...masters(business, outletId),
        ...notices(business, device, since),
        ...changes(business, outletId, since),
        server_time: clockText(server_time, business.habits),
      },
    };
  }),
};

/** With its zone: else no tablet would know that its own clock is wrong. */
function clockText(now: string, habits: Habits): string {
  // Only 'without zone' is swapped, and in a copy: the business keeps its habits for all other
  // times.
  const way = habits.writesTimes === 'without zone' ? 'with its zone' : habits.writesTimes;
  return spelledTime(now, { ...habits, writesTimes: way });
}

/** An order comes with everything that belongs to it as soon as some of that has changed, else alone. */
function changes(business: Business, outletId: string, since: string): Record<string, Row[]> {
  const { habits, sync } = business;
  const { records } = sync;
  // With 5 repeated minutes, a cursor of 10:00 becomes 09:55, and a row changed at 09:57 comes a
  // second time. Notices go by the cursor itself.
  const after = habits.repeatedMinutes > 0 ? earlier(since, habits.repeatedMinutes) : since;
  const contentChangedAt = ({ data }: StoredRow) => records.contentChangedAt(data.id);
  const changed = (table: string, isNews: (row: StoredRow) => boolean) =>
    [...records.table(table).values()].filter(
      (row) => isNews(row) && isForOutlet(records, table, row.data, outletId),
    );
  // An order whose children were never touched has '' here, which is not greater even than an
  // empty cursor.
  const hasNewContent = (order: StoredRow) => contentChangedAt(order) > after;
  const rows = TRANSACTION_TABLES.map((table) => {
    // Storing a line doesn't touch the order's own time. With the order changed at 10:00, a line
    // at 10:05 and a cursor of 10:02, only the second condition sends the order.
    const isNews = (row: StoredRow) => row.changedAt > after || (table === 'orders' && hasNewContent(row));
    return [table, changed(table, isNews).map(({ data }) => shown(business, table, data))];
  });
  return {
    ...(Object.fromEntries(rows) as Record<string, Row[]>),
    ...contentsOf(
      business,
      changed('orders', (row) => hasNewContent(row) || (!habits.sendsOrdersAlone && row.changedAt > after)),
    ),
  };
}

function earlier(time: string, minutes: number): string {
  // An empty cursor has to stay empty: Date.parse('') is NaN, and toISOString would throw.
  return time && new Date(Date.parse(time) - minutes * 60_000).toISOString();
}

/**
 * Takes the children as they stand now, changed or not. A removed one leaves no row to send, so a
 * tablet can notice it only by its absence from the order's full set.
 */
function contentsOf(business: Business, orders: readonly StoredRow[]): Record<string, Row[]> {
  const { records } = business.sync;
  return Object.fromEntries(
    WITH_ORDERS.map((table) => [
      table,
      orders.flatMap(({ data }) =>
        childrenOf(records, table, data.id).map((child) => shown(business, table, child.data)),
      ),
    ]),
  );
}

function masters(business: Business, outletId: string): Record<string, unknown> {
  const { habits, sync } = business;
  const { records, isRestored: dipulihkan } = sync;
  // The photos always go out as gambar_menu, and under their table's name too unless the habit is
  // to send them once. An outlet without a stored row still gets its counter and the restored
  // flag; the counter is what a push is later measured against.
  const { menu_images: photos, ...others } = masterLists(business, outletId);
  return {
    ...others,
    ...(habits.sendsPhotosOnce ? {} : { menu_images: photos }),
    gambar_menu: photos,
    outlet: {
      ...shown(business, 'outlets', records.find('outlets', outletId)?.data ?? {}),
      kosong_ke: resetCounterOf(business, outletId),
      dipulihkan,
    },
  };
}

interface Listed {
  changes: number;
  lists: Record<string, Row[]>;
}

/** Each tablet asks each minute, and nearly always they are the same as before. */
const listed = new WeakMap<Records, Map<string, Listed>>();

/**
 * The counter covers every table, so even a stored order makes the lists be built anew, while a
 * pull with no change in between gets the same objects back. Callers must not alter them; masters
 * only spreads them into a new object.
 */
function masterLists(business: Business, outletId: string): Record<string, Row[]> {
  const { records } = business.sync;
  const ofOutlets = listed.get(records) ?? new Map<string, Listed>();
  listed.set(records, ofOutlets);
  const known = ofOutlets.get(outletId);
  if (known?.changes === records.changes) return known.lists;
  const lists = Object.fromEntries(
    MASTER_TABLES.map((table) => {
      const rows = records.rows(table).filter((row) => isForOutlet(records, table, row, outletId));
      return [table, rows.map((row) => shown(business, table, row))];
    }),
  );
  ofOutlets.set(outletId, { changes: records.changes, lists });
  return lists;
}

/** What concerns this tablet alone, until a later cursor shows that it has arrived. */
function notices(business: Business, device: ServerDevice, since: string) {
  const { sync, devices } = business;
  const outletId = outletIdOf(business, device);
  // Notices aren't deleted on sending. One noted at 10:01 is repeated on each pull until the
  // cursor is 10:01 or later; device and time serve only to select and are cut off.
  const newsOf = (list: readonly { device: string; at: string }[]) =>
    list
      .filter((notice) => notice.device === device.id && notice.at > since)
      .map(({ device: _device, at: _at, ...notice }) => notice);
  const drawers = [...sync.records.table('shifts').values()].filter(
    ({ data }) => data.status === 'open' && isForOutlet(sync.records, 'shifts', data, outletId),
  );
  return {
    usulan_keputusan: newsOf(sync.decisions),
    kirim_ulang: newsOf(sync.wantedAgain),
    keputusan_tertahan: newsOf(sync.settledByOwner),
    laci_terbuka: drawers.map(({ data: { id, outlet_id, opened_at, user_id }, sender }) => {
      // A shift that no tablet sent has a null sender: the drawer is still listed, but without a
      // device.
      const holder = devices.find((known) => known.id === sender?.device);
      const drawer = { id, outlet_id, opened_at, user_id, device_id: holder?.id, device_name: holder?.name };
      return spelledRow(drawer, business.habits);
    }),
    perangkat_tertunda: devices.flatMap((other) => {
      const { id, name, code } = other;
      const report = sync.pendingMoney.get(id);
      // Leaves out the asking tablet, those with nothing pending and those of other outlets; the
      // empty array makes flatMap skip them.
      if (id === device.id || !report?.count || outletIdOf(business, other) !== outletId) return [];
      return [
        {
          id,
          nama: name,
          kode: code,
          terakhir_sinkron: report.at,
          shift_terbuka: drawers.some(({ sender }) => sender?.device === id),
          uang_tertunda: report.count,
          uang_tertunda_sejak: report.since || null,
        },
      ];
    }),
  };
}
