import type { Business, ServerDevice } from '#test/central-server/business';
import type { Routes } from '#test/central-server/server';
import { asTablet } from '#test/central-server/tablets';
import { childrenOf } from './orders';
import { isForOutlet, outletIdOf } from './outlets';
import { resetCounterOf } from './push';
import type { Row, StoredRow } from './records';
import { notePendingMoney } from './settings';
import { derived, SUMMED_FROM } from './sums';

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
const WITH_ORDERS = [
  'order_items',
  'order_item_modifiers',
  'order_item_components',
  'order_discounts',
] as const;

/**
 * How far a tablet has come: everything up to `until`, but of the tables from this one on only what had changed
 * by `since`. The text is the tablet's next cursor, which it hands back unread.
 */
interface Place {
  since: string;
  until: string;
  table: number;
  /** Of this table, everything up to here. */
  reached: string;
}

export const pullRoutes: Routes = {
  'GET /api/v1/mobile/sync/pull': asTablet((call, business, device) => {
    const { sync } = business;
    notePendingMoney(call, business, device);
    const cursor = call.query.get('since') ?? '';
    // The clock first: what changes while the rows are read comes again.
    const place = placeOf(cursor, sync.records.now());
    const isFirstPage = !cursor.includes('~');
    if (isFirstPage) sync.seen.set(device.id, place.since);
    const told = notices(business, device, place.since);
    // Without the whole lists, the tablet couldn't undo what the owner has refused.
    const wantsAll = call.query.get('utuh') === '1' || told.usulan_keputusan.length > 0;
    const outletId = outletIdOf(business, device);
    const { rows, next } = changes(business, outletId, place);
    return {
      body: {
        ...(isFirstPage ? { ...masters(business, outletId, wantsAll ? '' : place.since), ...told } : {}),
        ...rows,
        server_time: next ?? place.until,
        ...(next ? { masih_ada: true } : {}),
      },
    };
  }),
};

function placeOf(cursor: string, now: string): Place {
  const [since, until, table, reached] = cursor.split('~');
  if (until === undefined) return { since: since!, until: now, table: 0, reached: since! };
  return { since: since!, until, table: Number(table), reached: reached! };
}

/** As many changed rows as one answer holds. An order comes with everything that belongs to it. */
function changes(
  { sync }: Business,
  outletId: string,
  { since, until, ...place }: Place,
): { rows: Record<string, Row[]>; next?: string } {
  const rows: Record<string, Row[]> = {};
  let room = sync.pageSize;
  // One that goes on changing would be passed over, and the tablet seem to have left out what others ordered for it.
  const isInList = (table: string, { changedAt, arrivedAt }: StoredRow) =>
    (table === 'orders' ? arrivedAt : changedAt) <= until;
  for (let table = place.table; table < TRANSACTION_TABLES.length; table += 1) {
    const name = TRANSACTION_TABLES[table]!;
    const reached = table === place.table ? place.reached : since;
    const changed = [...sync.records.table(name).values()].filter(
      (row) =>
        row.changedAt > reached && isInList(name, row) && isForOutlet(sync.records, name, row.data, outletId),
    );
    const page = changed.slice(0, room);
    room -= page.length;
    rows[name] = page.map((row) => derived(sync.records, name, row.data));
    if (name === 'orders') Object.assign(rows, contentsOf(sync.records, page));
    if (page.length < changed.length) {
      return { rows, next: [since, until, table, page.at(-1)?.changedAt ?? reached].join('~') };
    }
  }
  return { rows };
}

function contentsOf(
  records: Business['sync']['records'],
  orders: readonly StoredRow[],
): Record<string, Row[]> {
  return Object.fromEntries(
    WITH_ORDERS.map((table) => [
      table,
      orders.flatMap(({ data }) => childrenOf(records, table, data.id).map((child) => child.data)),
    ]),
  );
}

/** A list that hasn't changed is left out; one that refers to others comes with them. */
function masters(business: Business, outletId: string, since: string): Record<string, unknown> {
  const { records, isRestored: dipulihkan } = business.sync;
  const isNews = (table: string) => records.touchedAt(table) > since || since === '';
  const isAnyNews = MASTER_TABLES.some((table) => !(table in SUMMED_FROM) && isNews(table));
  const lists = MASTER_TABLES.filter(
    (table) => isAnyNews || [table, ...(SUMMED_FROM[table] ?? [])].some(isNews),
  ).map((table): [string, Row[]] => {
    const rows = records.rows(table).filter((row) => isForOutlet(records, table, row, outletId));
    return [table, rows.map((row) => derived(records, table, row))];
  });
  return {
    ...Object.fromEntries(lists),
    ...(isAnyNews ? { gambar_menu: records.rows('menu_images') } : {}),
    outlet: {
      ...records.find('outlets', outletId)?.data,
      kosong_ke: resetCounterOf(business, outletId),
      dipulihkan,
    },
  };
}

/** What concerns this tablet alone, until a later cursor shows that it has arrived. */
function notices(business: Business, device: ServerDevice, since: string) {
  const { sync, devices } = business;
  const outletId = outletIdOf(business, device);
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
      const holder = devices.find((known) => known.id === sender?.device);
      return { id, outlet_id, opened_at, user_id, device_id: holder?.id, device_name: holder?.name };
    }),
    perangkat_tertunda: devices.flatMap((other) => {
      const { id, name, code } = other;
      const report = sync.pendingMoney.get(id);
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
