import { query } from '@/db/background';
import type { ChildReferenceMap, ForeignKey } from '@/db/foreign-keys';
import { settingUpsertStatement } from '@/db/settings';
import { textOf } from '@/lib/parse-object';
import type { ReleasedEmail } from '@/services/accounts/email-akun';
import { agreedMarkStatement, markedDishes } from '@/services/menu/marked-dishes';
import type { PulledColumns } from '@/sync/ground/pulled-columns';
import { storedValueOf } from '@/sync/ground/server-values';
import type { SyncProgress } from '@/sync/push/push.service';
import { areSettingsSent, outletRowOf, serverSettingsStatements } from '@/sync/ground/tablet-settings';
import { isProposalTable, keyColumnOf, PROPOSAL_TABLES } from '@/sync/ground/synced-tables';
import { accountStatements } from './accounts';
import { buildFloorOrnamentReplace } from './floor';
import { loyaltyStatements, withTiersOfHere } from './loyalty';
import { checkPulledMasterParents, type CheckedMasters } from './master-parents';
import { newsAmong } from './news';
import {
  tagPullStatement,
  type PulledRow,
  type PulledTables,
  type PullStatement,
} from '@/sync/ground/statement';
import {
  knownMaterialsStatements,
  materialChildStatements,
  menuPhotoStatements,
  outletStockStatements,
  recipeStatements,
} from './stock';
import { buildUpsert, ifClean, type UpsertOptions } from '@/sync/ground/upsert';
import { releasedValuesStatements } from './released-values';

/** Parents first. */
const CHECKED_TABLES = [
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
  'suppliers',
  'material_categories',
  'material_units',
  'payment_methods',
  'delivery_partners',
  'expense_categories',
  'cash_denominations',
  'inventory_materials',
  'users',
  'user_permissions',
] as const;
type CheckedTable = (typeof CHECKED_TABLES)[number];

/** What hangs on materials, with its name in the progress. */
const MATERIAL_CHILDREN = [
  ['satuan_konversi', 'Satuan Bahan'],
  ['resep_tambahan', 'Resep Tambahan'],
  ['resep_varian', 'Resep Varian'],
] as const;

export interface MasterFacts {
  outletId: string;
  columns: PulledColumns;
  foreignKeys: readonly ForeignKey[];
  references: ChildReferenceMap;
  /** Rows that will be gone when the rest of the pull is written, by table. */
  toBeDeleted: Map<string, Set<string>>;
  /** When the figures of the stock came: those that are written bear this very time. */
  figuresCame: string;
}

export interface PulledMasters {
  statements: PullStatement[];
  checked: CheckedMasters;
  dilepas: ReleasedEmail[];
}

/** Everything of the answer that comes whole: the outlet, the menu, the floor, materials, members and accounts. */
export async function masterStatements(
  answer: PulledTables,
  outlet: PulledRow | undefined,
  facts: MasterFacts,
  onProgress?: SyncProgress,
): Promise<PulledMasters> {
  const { outletId, columns } = facts;
  const outletIds = [...new Set([outletId, textOf(outlet?.id)])].filter(Boolean);
  const checked = await checkPulledMasterParents(
    CHECKED_TABLES.map((table) => [table, answer[table] ?? []]),
    facts.foreignKeys,
    new Map([['outlets', new Set(outletIds)]]),
    facts.toBeDeleted,
  );
  const dirty = Object.keys(answer).some(isProposalTable) ? await loadDirtyMasterKeys() : new Set<string>();
  const isDirty = (table: string, row: PulledRow) => isDirtyMasterRow(dirty, table, row);
  const dishes = await dishesAsMarked(answer.menu_items ?? []);
  const news = new Map<string, PulledRow[]>();
  for (const [table, accepted] of checked.diterima) {
    let rows: readonly PulledRow[] = accepted;
    if (table === 'loyalty_members') rows = await withTiersOfHere(accepted, outletId, facts.toBeDeleted);
    if (table === 'menu_items') rows = accepted.map(dishes.asMarked);
    news.set(table, await newsAmong(columns, table, rows));
  }
  const rowsOf = (table: CheckedTable) => news.get(table) ?? [];
  const upserts = (...tables: CheckedTable[]) =>
    tables.flatMap((table) =>
      rowsOf(table)
        .filter((row) => !isDirty(table, row))
        .map((row) => tagPullStatement(buildUpsert(columns, table, row, guardOf(table, row)), table, row)),
    );
  const received = (...tables: string[]) =>
    tables.reduce((sum, table) => sum + (answer[table]?.length ?? 0), 0);
  const idsOf = (table: string) => new Set((answer[table] ?? []).map(({ id }) => textOf(id)));

  const menu = upserts(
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
  );
  onProgress?.('kitchens', 'Stasiun dapur', received('kitchens'));
  onProgress?.('menu_categories', 'Kategori menu', received('menu_categories'));
  onProgress?.('menu_items', 'Produk', received('menu_items'));
  onProgress?.('menu_item_components', 'Isi paket', received('menu_item_components'));
  onProgress?.(
    'modifiers',
    'Modifier & Varian',
    received('modifiers', 'modifier_options', 'item_variants', 'item_modifiers'),
  );
  onProgress?.('pricing', 'Level harga', received('price_levels', 'price_level_prices'));
  const loyalty = [
    ...upserts('loyalty_programs'),
    ...(await loyaltyStatements(columns, 'loyalty_tiers', rowsOf('loyalty_tiers'), facts)),
    ...(await loyaltyStatements(columns, 'loyalty_members', rowsOf('loyalty_members'), facts)),
  ];
  onProgress?.('loyalty', 'Member & tingkatan', received('loyalty_members', 'loyalty_tiers'));
  onProgress?.('promos', 'Promo & Voucher', received('promotions', 'vouchers'));
  onProgress?.('dining', 'Ruangan & Meja', received('dining_rooms', 'dining_tables'));

  const materials = idsOf('inventory_materials');
  const { outlet_stocks: figures = [], stock_mutations: moves = [] } = answer;
  const stocks = await outletStockStatements(columns, outletId, figures, materials, moves, facts.figuresCame);
  onProgress?.('outlet_stocks', 'Stok Bahan Baku', stocks.length);
  const tellIfAny = (step: string, label: string, { length }: PullStatement[]) =>
    length > 0 && onProgress?.(step, label, length);
  const ofMaterials: PullStatement[] = [];
  for (const [table, label] of MATERIAL_CHILDREN) {
    const rows = await materialChildStatements(columns, table, answer[table] ?? [], idsOf);
    tellIfAny(table, label, rows);
    ofMaterials.push(...rows);
  }
  const photos = await menuPhotoStatements(columns, answer.gambar_menu ?? [], idsOf('menu_items'));
  tellIfAny('gambar_menu', 'Foto Menu', photos);
  const recipes = await recipeStatements(columns, outletId, answer, isDirty);
  onProgress?.('item_recipes', 'Resep', recipes.length);
  // Who keeps which e-mail is decided among all of them.
  const users = checked.diterima.get('users') ?? [];
  const accounts = await accountStatements(columns, users, rowsOf('user_permissions'), isDirty);
  onProgress?.('staff', 'Akun Staff', received('users', 'user_permissions'));
  onProgress?.('outlet', 'Data Outlet', outlet ? 1 : 0);

  return {
    statements: [
      ...(await outletStatements(columns, outlet)),
      ...menu,
      ...dishes.agreed,
      ...loyalty,
      ...(await releasedValuesStatements('vouchers', rowsOf('vouchers'))),
      ...upserts('promotions', 'vouchers', 'dining_rooms', 'dining_tables'),
      ...buildFloorOrnamentReplace(outletIds, answer.denah_ornamen),
      ...upserts(
        'suppliers',
        'material_categories',
        'material_units',
        'payment_methods',
        'delivery_partners',
        'expense_categories',
        'cash_denominations',
      ),
      ...(answer.teknisi ?? []).map((row) =>
        tagPullStatement(buildUpsert(columns, 'teknisi', row), 'teknisi', row),
      ),
      ...upserts('inventory_materials'),
      ...knownMaterialsStatements(answer.inventory_materials),
      ...stocks,
      ...ofMaterials,
      ...photos,
      ...recipes,
      ...accounts.statements,
    ],
    checked,
    dilepas: accounts.dilepas,
  };
}

/** What is sold out here isn't offered again because the owner hasn't decided yet. */
async function dishesAsMarked(items: readonly PulledRow[]) {
  const marked = await markedDishes(query);
  const markOf = (item: PulledRow) => marked.get(textOf(item.id));
  return {
    asMarked: (item: PulledRow): PulledRow => {
      const mark = markOf(item);
      return mark === undefined ? item : { ...item, is_available: mark };
    },
    agreed: items.flatMap((item) => {
      const mark = markOf(item);
      const isAgreed = storedValueOf('menu_items', 'is_available', item.is_available) === mark;
      return mark !== undefined && isAgreed ? [agreedMarkStatement(textOf(item.id), mark)] : [];
    }),
  };
}

async function outletStatements(
  columns: PulledColumns,
  outlet: PulledRow | undefined,
): Promise<PullStatement[]> {
  if (!outlet) return [];
  const settings = (await areSettingsSent()) ? serverSettingsStatements(outlet) : [];
  if (!outlet.id) return settings;
  const news = await newsAmong(columns, 'outlets', [outletRowOf(outlet)]);
  return [
    ...news.map((row) => tagPullStatement(buildUpsert(columns, 'outlets', row), 'outlets', row)),
    settingUpsertStatement('outlet_pusat_id', textOf(outlet.id)),
    ...settings,
  ];
}

const ITEM_OF: Partial<Record<CheckedTable, string>> = {
  item_modifiers: 'item_id',
  menu_item_components: 'parent_item_id',
};

/** What is being changed here isn't written over, and an item's links come and go with the item itself. */
function guardOf(table: CheckedTable, row: PulledRow): UpsertOptions {
  const item = ITEM_OF[table];
  if (item) {
    return {
      insertCondition: {
        syarat: 'NOT EXISTS (SELECT 1 FROM menu_items WHERE id = ? AND is_dirty = 1)',
        nilai: [textOf(row[item])],
      },
    };
  }
  return isProposalTable(table) ? { updateCondition: ifClean(table) } : {};
}

/** The keys of master rows that wait here to be sent, by table. */
export async function loadDirtyMasterKeys(): Promise<ReadonlySet<string>> {
  const rows = await query<{ kunci: string }>(
    PROPOSAL_TABLES.map(
      (table) => `SELECT '${table}:' || ${keyColumnOf(table)} AS kunci FROM ${table} WHERE is_dirty = 1`,
    ).join(' UNION ALL '),
  );
  return new Set(rows.map(({ kunci }) => kunci));
}

export function isDirtyMasterRow(dirty: ReadonlySet<string>, table: string, row: PulledRow): boolean {
  return dirty.has(`${table}:${textOf(row[keyColumnOf(table)])}`);
}
