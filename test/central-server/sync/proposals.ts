import type { Business } from '#test/central-server/business';
import type { Verdict } from './push';
import { isSameRow, keyOf, type Row, type Sender } from './records';

/** The owner decides on a tablet's changes of these. */
export const PROPOSED_TABLES: readonly string[] = [
  'menu_categories',
  'menu_items',
  'modifiers',
  'modifier_options',
  'item_variants',
  'price_levels',
  'price_level_prices',
  'promotions',
  'vouchers',
  'inventory_materials',
  'kitchens',
  'loyalty_programs',
  'loyalty_tiers',
  'suppliers',
  'payment_methods',
  'cash_denominations',
  'delivery_partners',
  'expense_categories',
  'material_units',
  'material_categories',
  'item_recipes',
  'users',
  'user_permissions',
];

/** Of these there is one in each place: what the owner approves takes it. */
const PLACES: Readonly<Record<string, readonly string[]>> = {
  loyalty_programs: ['outlet_id'],
  loyalty_tiers: ['outlet_id', 'tier_order'],
  item_recipes: ['item_id', 'material_id'],
};

export interface Proposal {
  table: string;
  row: Row;
  device: string;
}

export interface Decision {
  tabel: string;
  baris_id: string;
  status: 'disetujui' | 'ditolak';
  catatan: string;
  /** For whom, and since when by the server's clock. */
  device: string;
  at: string;
}

/** Taken in for the owner to look at. Master data stays as it is. */
export function keepProposal(table: string, row: Row, { sync }: Business, sender: Sender): Verdict {
  const key = keyOf(table, row);
  const stored = sync.records.find(table, key);
  // The count of a voucher's uses is the server's own.
  const isNews = !stored || !isSameRow({ ...row, used_count: stored.data.used_count }, stored.data);
  if (!isNews) return { status: 'ok' };
  sync.proposals.set(`${table}:${key}`, { table, row, device: sender.device });
  // What was said to an earlier one isn't told any more: the tablet would take it for the answer to this one.
  sync.decisions = sync.decisions.filter(
    ({ tabel, baris_id, device }) => tabel !== table || baris_id !== key || device !== sender.device,
  );
  return { status: 'ok' };
}

/** What the owner says to a proposal on the dashboard. */
export function decide({ sync }: Business, key: string, isApproved: boolean, catatan = ''): void {
  const proposal = sync.proposals.get(key);
  if (!proposal) return;
  sync.proposals.delete(key);
  const { table, row, device } = proposal;
  if (isApproved) approve(sync.records, table, row);
  sync.decisions.push({
    tabel: table,
    baris_id: keyOf(table, row),
    status: isApproved ? 'disetujui' : 'ditolak',
    catatan,
    device,
    at: sync.records.now(),
  });
}

function approve(records: Business['sync']['records'], table: string, row: Row): void {
  const { modifier_ids: modifiers, bundle_items: bundle, ...columns } = row;
  makeRoom(records, table, columns);
  if (table === 'item_recipes' && Number(columns.quantity) === 0) records.remove(table, columns.id);
  else records.store(table, columns);
  if (table !== 'menu_items') return;
  for (const link of records.rows('item_modifiers')) {
    if (link.item_id === columns.id) records.remove('item_modifiers', keyOf('item_modifiers', link));
  }
  for (const modifier_id of (modifiers ?? []) as unknown[]) {
    records.store('item_modifiers', { item_id: columns.id, modifier_id });
  }
  for (const part of records.rows('menu_item_components')) {
    if (part.parent_item_id === columns.id) records.remove('menu_item_components', part.id);
  }
  for (const part of (bundle ?? []) as Row[]) {
    records.store('menu_item_components', { id: records.newId(), parent_item_id: columns.id, ...part });
  }
}

/** Two tablets may each have put something there. */
function makeRoom(records: Business['sync']['records'], table: string, row: Row): void {
  const place = PLACES[table];
  if (!place) return;
  for (const other of records.rows(table)) {
    if (other.id !== row.id && place.every((column) => other[column] === row[column])) {
      records.remove(table, other.id);
    }
  }
}
