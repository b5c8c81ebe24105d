/*
 * Records in one place what the program does with each table, and derives lists of tables from it.
 * `satisfies` checks the record against `TableFacts`, so a table left out or a misspelt fact
 * doesn't compile, while the literal values stay in the type of `TABLES`. Those literals let
 * `TablesWith` choose tables at compile time; at run time `tablesWith` goes through the same
 * entries and asks `factsOf` about each. Both therefore follow an edit of the record without
 * further work, and the run-time lists also follow the order of its entries.
 */
import type { TableName } from './written-tables';

/**
 * Each fact is optional, and leaving it out is how a table says no: `backup` and `ofOutlet` admit
 * no false. The facts don't imply one another, so each has to be stated for itself.
 * `order_payments` is `partOf` an order and yet has no `sent`, `audit_log` is `sent` without being
 * in a backup, and `refunds` is both `ofOutlet` and `partOf` an order.
 */
interface TableFacts {
  /** How people call its rows. */
  label?: string;
  /** Where data that isn't sent yet is counted, some rows have another name. */
  unsentLabel?: string;
  /**
   * Stated by the tables from `app_settings` down to `kot_tercetak`, and by none in the group
   * after them. A new table that needs it belongs above that group, behind the parents that it
   * names.
   */
  backup?: true;
  /**
   * To the central server: by itself, along with the row that it is part of, or as a proposal that the owner decides
   * about.
   */
  sent?: 'itself' | 'along' | 'proposal';
  /** Goes when the outlet that its `outlet_id` names is emptied. */
  ofOutlet?: true;
  /** By this column it belongs to another row: both are one matter, and go together. */
  partOf?: readonly [column: string, parent: TableName];
  /** For tables of which the server sends the changed rows: the rows that they name. */
  refers?: Readonly<Record<string, TableName>>;
  /** A row without these has to wait. Without the others it comes in, and leaves their column empty. */
  needs?: readonly string[];
}

/** Of these, the copy that was changed later counts, on whichever tablet. What belongs to a bill has rules of its own. */
export const LATER_COUNTS = [
  'attendances',
  'customers',
  'dining_reservations',
  'expenses',
  'receivables',
] as const satisfies readonly TableName[];

/**
 * Every table, entered once: backups, the emptying of an outlet and the sync derive from here what they do with it.
 * Parents stand before their children; a backup is filled in this order.
 */
export const TABLES = {
  app_settings: { backup: true },
  outlets: { label: 'outlet', backup: true },
  users: { label: 'akun staf', backup: true, sent: 'proposal' },
  user_permissions: { label: 'hak staf', backup: true, sent: 'proposal' },
  menu_categories: { label: 'kategori menu', backup: true, sent: 'proposal' },
  kitchens: { label: 'stasiun dapur', backup: true, sent: 'proposal' },
  menu_items: { label: 'menu', backup: true, sent: 'proposal' },
  menu_images: { label: 'foto menu', backup: true },
  item_variants: { label: 'varian menu', unsentLabel: 'varian', backup: true, sent: 'proposal' },
  modifiers: { label: 'modifier', backup: true, sent: 'proposal' },
  modifier_options: {
    label: 'pilihan modifier',
    unsentLabel: 'opsi modifier',
    backup: true,
    sent: 'proposal',
  },
  item_modifiers: { label: 'kaitan modifier', backup: true },
  menu_item_components: { label: 'isi paket', backup: true },
  price_levels: { label: 'level harga', backup: true, sent: 'proposal' },
  price_level_prices: { label: 'harga per level', backup: true, sent: 'proposal' },
  promotions: { label: 'promo', backup: true, sent: 'proposal' },
  vouchers: { label: 'voucher', backup: true, sent: 'proposal' },
  voucher_usages: {
    label: 'pemakaian voucher',
    backup: true,
    sent: 'itself',
    partOf: ['order_id', 'orders'],
    refers: { voucher_id: 'vouchers', used_by: 'users' },
  },
  dining_rooms: { label: 'ruangan', backup: true },
  dining_tables: { label: 'meja', backup: true },
  payment_methods: { label: 'metode bayar', backup: true, sent: 'proposal' },
  delivery_partners: { label: 'mitra antar', backup: true, sent: 'proposal' },
  cash_denominations: { label: 'pecahan uang', backup: true, sent: 'proposal' },
  teknisi: { backup: true },
  loyalty_programs: { label: 'program member', backup: true, sent: 'proposal' },
  loyalty_tiers: { label: 'tingkatan member', backup: true, sent: 'proposal' },
  loyalty_members: { label: 'member', backup: true, sent: 'itself' },
  customers: { label: 'pelanggan', backup: true, sent: 'itself', refers: {} },
  shifts: {
    label: 'shift',
    unsentLabel: 'laci',
    backup: true,
    sent: 'itself',
    ofOutlet: true,
    refers: { user_id: 'users' },
  },
  cash_mutations: {
    label: 'mutasi kas',
    unsentLabel: 'kas masuk/keluar',
    backup: true,
    sent: 'itself',
    partOf: ['shift_id', 'shifts'],
    refers: { shift_id: 'shifts', created_by: 'users' },
    needs: ['shift_id'],
  },
  attendances: {
    label: 'absensi',
    backup: true,
    sent: 'itself',
    ofOutlet: true,
    refers: { user_id: 'users' },
    needs: ['user_id'],
  },
  orders: {
    label: 'nota',
    backup: true,
    sent: 'itself',
    ofOutlet: true,
    refers: {
      shift_id: 'shifts',
      user_id: 'users',
      waiter_id: 'users',
      voided_by: 'users',
      table_id: 'dining_tables',
      price_level_id: 'price_levels',
      payment_method_id: 'payment_methods',
      delivery_partner_id: 'delivery_partners',
      loyalty_member_id: 'loyalty_members',
    },
  },
  order_items: {
    label: 'barang nota',
    backup: true,
    sent: 'along',
    partOf: ['order_id', 'orders'],
    refers: { order_id: 'orders', menu_item_id: 'menu_items', variant_id: 'item_variants' },
    needs: ['order_id'],
  },
  order_item_modifiers: {
    label: 'modifier barang nota',
    unsentLabel: 'tambahan barang',
    backup: true,
    sent: 'along',
    partOf: ['order_item_id', 'order_items'],
    refers: { order_item_id: 'order_items', option_id: 'modifier_options' },
    needs: ['order_item_id'],
  },
  order_item_components: {
    label: 'isi paket nota',
    unsentLabel: 'isi paket',
    backup: true,
    sent: 'along',
    partOf: ['order_item_id', 'order_items'],
    refers: { order_item_id: 'order_items', child_item_id: 'menu_items' },
    needs: ['order_item_id'],
  },
  order_discounts: {
    label: 'diskon nota',
    backup: true,
    sent: 'along',
    partOf: ['order_id', 'orders'],
    refers: {
      order_id: 'orders',
      order_item_id: 'order_items',
      promotion_id: 'promotions',
      voucher_id: 'vouchers',
      approved_by: 'users',
    },
    needs: ['order_id', 'order_item_id'],
  },
  order_payments: { label: 'bayar campuran', backup: true, partOf: ['order_id', 'orders'] },
  refunds: {
    label: 'retur',
    backup: true,
    sent: 'itself',
    ofOutlet: true,
    partOf: ['order_id', 'orders'],
    refers: { order_id: 'orders', shift_id: 'shifts', created_by: 'users', approved_by: 'users' },
    needs: ['order_id'],
  },
  refund_items: {
    label: 'barang retur',
    backup: true,
    sent: 'along',
    partOf: ['refund_id', 'refunds'],
    refers: { refund_id: 'refunds' },
    needs: ['refund_id'],
  },
  receivables: {
    label: 'piutang',
    unsentLabel: 'bon',
    backup: true,
    sent: 'itself',
    ofOutlet: true,
    partOf: ['order_id', 'orders'],
    refers: { order_id: 'orders', created_by: 'users' },
  },
  receivable_payments: {
    label: 'pembayaran piutang',
    unsentLabel: 'cicilan bon',
    backup: true,
    sent: 'itself',
    partOf: ['receivable_id', 'receivables'],
    refers: { receivable_id: 'receivables', shift_id: 'shifts', created_by: 'users' },
    needs: ['receivable_id'],
  },
  loyalty_point_logs: {
    label: 'riwayat poin',
    backup: true,
    sent: 'itself',
    partOf: ['order_id', 'orders'],
    refers: { member_id: 'loyalty_members', order_id: 'orders' },
    needs: ['member_id'],
  },
  loyalty_birthday_claims: {
    label: 'klaim ulang tahun',
    backup: true,
    sent: 'itself',
    partOf: ['order_id', 'orders'],
    refers: { member_id: 'loyalty_members', order_id: 'orders' },
    needs: ['member_id'],
  },
  expense_categories: { label: 'kategori biaya', backup: true, sent: 'proposal' },
  expenses: {
    label: 'biaya',
    backup: true,
    sent: 'itself',
    ofOutlet: true,
    refers: { shift_id: 'shifts', category_id: 'expense_categories', created_by: 'users' },
  },
  material_categories: { label: 'kategori bahan', backup: true, sent: 'proposal' },
  material_units: { label: 'daftar satuan', backup: true, sent: 'proposal' },
  inventory_materials: { label: 'bahan', unsentLabel: 'bahan baku', backup: true, sent: 'proposal' },
  satuan_konversi: { label: 'satuan bahan', backup: true },
  item_recipes: { label: 'resep', backup: true, sent: 'proposal' },
  resep_varian: { label: 'resep varian', backup: true },
  resep_tambahan: { label: 'resep tambahan', backup: true },
  outlet_stocks: { label: 'stok bahan', backup: true, ofOutlet: true },
  stock_mutations: {
    label: 'mutasi stok',
    backup: true,
    sent: 'itself',
    ofOutlet: true,
    refers: { material_id: 'inventory_materials', created_by: 'users' },
  },
  inventory_postings: { backup: true, ofOutlet: true },
  productions: {
    label: 'produksi',
    backup: true,
    sent: 'itself',
    ofOutlet: true,
    refers: { output_material_id: 'inventory_materials', created_by: 'users', voided_by: 'users' },
    needs: ['output_material_id'],
  },
  production_items: {
    label: 'bahan produksi',
    backup: true,
    sent: 'along',
    partOf: ['production_id', 'productions'],
    refers: { production_id: 'productions', material_id: 'inventory_materials' },
    needs: ['production_id', 'material_id'],
  },
  stock_transfers: { label: 'transfer stok', backup: true, sent: 'itself', refers: { created_by: 'users' } },
  stock_transfer_items: {
    label: 'barang transfer stok',
    backup: true,
    sent: 'along',
    partOf: ['transfer_id', 'stock_transfers'],
    refers: { transfer_id: 'stock_transfers', material_id: 'inventory_materials' },
    needs: ['transfer_id', 'material_id'],
  },
  suppliers: { label: 'pemasok', backup: true, sent: 'proposal' },
  purchase_orders: {
    label: 'pembelian',
    backup: true,
    sent: 'itself',
    ofOutlet: true,
    refers: { supplier_id: 'suppliers', created_by: 'users' },
  },
  purchase_order_items: {
    label: 'barang pembelian',
    backup: true,
    sent: 'along',
    partOf: ['purchase_order_id', 'purchase_orders'],
    refers: { purchase_order_id: 'purchase_orders', material_id: 'inventory_materials' },
    needs: ['purchase_order_id'],
  },
  supplier_payments: {
    label: 'pembayaran pemasok',
    unsentLabel: 'bayar pemasok',
    backup: true,
    sent: 'itself',
    ofOutlet: true,
    partOf: ['purchase_order_id', 'purchase_orders'],
    refers: {
      supplier_id: 'suppliers',
      purchase_order_id: 'purchase_orders',
      shift_id: 'shifts',
      created_by: 'users',
    },
  },
  dining_reservations: {
    label: 'reservasi atau pesanan ber-DP',
    backup: true,
    sent: 'itself',
    ofOutlet: true,
    refers: { table_id: 'dining_tables', created_by: 'users' },
  },
  reservasi_barang: {
    label: 'barang pesanan',
    backup: true,
    sent: 'itself',
    partOf: ['reservation_id', 'dining_reservations'],
    refers: { reservation_id: 'dining_reservations' },
    needs: ['reservation_id'],
  },
  printer_configs: { backup: true },
  category_printer_map: { backup: true },
  category_label_map: { backup: true },
  kot_nota: { backup: true },
  kot_tercetak: { backup: true },

  // What only this tablet needs, or gets anew by itself.
  arena_kupon_lokal: {},
  arena_kupon_urutan: {},
  audit_log: { label: 'audit log', sent: 'itself' },
  backup_log: {},
  denah_ornamen: {},
  gambar_antrian: {},
  gambar_server: {},
  karantina_kosong: {},
  hitungan_stok: { ofOutlet: true },
  laci_terbuka_pusat: { ofOutlet: true },
  baris_pusat: {},
  nota_pusat: { partOf: ['order_id', 'orders'] },
  meja_lama: { partOf: ['order_id', 'orders'] },
  nota_tamu_lain: { partOf: ['order_id', 'orders'] },
  potongan_dilepas: { partOf: ['order_id', 'orders'] },
  sync_log: { ofOutlet: true },
  tamu_duduk: { partOf: ['reservation_id', 'dining_reservations'] },
  tarikan_datang: {},
  tarikan_tertunda: {},
  tolakan_baris: {},
  usulan_tertunda: {},
} as const satisfies Record<TableName, TableFacts>;

/**
 * The type of the record itself, not `TableFacts`: here `orders` has exactly `sent: 'itself'`,
 * where the interface would say only that `sent` may be one of three values or missing. Without
 * `as const` on the record these literals would widen, and `TablesWith` could no longer tell the
 * tables apart.
 */
type Listed = typeof TABLES;
/** The tables whose row says this, such as `{ backup: true }`. */
export type TablesWith<Facts> = {
  /**
   * Each table maps to its own name where its facts fit and to `never` elsewhere; the index at the
   * end makes a union of these, from which `never` drops out. A table may state more than is
   * asked: `TablesWith<{ sent: 'along' }>` takes in `order_items` despite its other facts, but not
   * `orders`, which says `'itself'`, nor `app_settings`, which has no `sent`. Tuples and lists in
   * the record are readonly, so a type that asks for `partOf` or `needs` must be readonly too.
   */
  [Table in TableName]: Listed[Table] extends Facts ? Table : never;
}[TableName];

/**
 * Takes any string, so a name can be looked up before it is known to be a table. An unlisted one
 * such as `sqlite_sequence` gets an empty record, just like `backup_log`, which is listed without
 * facts; the caller can't tell these two apart. In the wide return type every fact may be
 * undefined and has to be checked for that.
 */
export function factsOf(table: string): TableFacts {
  // The cast lets a plain string index the record, which its exact type would refuse. What comes
  // back is the entry itself, not a copy, so writing to it would change the facts for everybody
  // who asks later.
  return (TABLES as Record<string, TableFacts>)[table] ?? {};
}

/**
 * Without values it gives the tables that state the fact at all, with values those that state one
 * of them. `tablesWith('sent')` includes the proposals, and `tablesWith('sent', 'itself',
 * 'along')` leaves them out. An empty object still counts as stated: `tablesWith('refers')`
 * contains `customers`, which names no other rows but whose changes do come from the server.
 */
export function tablesWith<Fact extends keyof TableFacts>(
  fact: Fact,
  ...values: TableFacts[Fact][]
): TableName[] {
  // `Object.keys` gives the names in the order of their entries and `filter` keeps it, so
  // `order_items` comes out before `order_item_modifiers`. Moving an entry in `TABLES` moves it in
  // these results, too. Each call builds a new array, which the caller may sort or change.
  return (Object.keys(TABLES) as TableName[]).filter((table) => {
    // Read by way of `factsOf` because there every fact exists in the type. The exact type of an
    // entry lacks the facts that it doesn't state, and `fact` couldn't index it.
    const value = factsOf(table)[fact];
    // The number of values decides, so spreading an empty list asks for every table that states
    // the fact, not for none. `includes` compares objects and arrays by identity: a newly written
    // `['order_id', 'orders']` would match no `partOf`, which is why values suit only `sent`, the
    // labels and the facts that are true. An undefined among the values picks the tables that
    // leave the fact out.
    return values.length > 0 ? values.includes(value) : value !== undefined;
  });
}
