const TABLE_WORDS: Readonly<Record<string, string>> = {
  dining_rooms: 'ruangan',
  dining_tables: 'meja',
  menu_items: 'menu',
  menu_item_components: 'isi paket',
  modifier_options: 'pilihan modifier',
  item_variants: 'varian menu',
  item_modifiers: 'kaitan modifier',
  price_levels: 'level harga',
  price_level_prices: 'harga per level',
  vouchers: 'voucher',
  inventory_materials: 'bahan',
  users: 'akun staf',
  user_permissions: 'hak staf',
  menu_categories: 'kategori menu',
  modifiers: 'modifier',
  promotions: 'promo',
  item_recipes: 'resep',
  resep_varian: 'resep varian',
  resep_tambahan: 'resep tambahan',
  satuan_konversi: 'satuan bahan',
  outlet_stocks: 'stok bahan',
  menu_images: 'foto menu',
  loyalty_programs: 'program member',
  loyalty_tiers: 'tingkatan member',
  loyalty_members: 'member',
  suppliers: 'pemasok',
  payment_methods: 'metode bayar',
  kitchens: 'stasiun dapur',
  delivery_partners: 'mitra antar',
  expense_categories: 'kategori biaya',
  material_categories: 'kategori bahan',
  material_units: 'daftar satuan',
  cash_denominations: 'pecahan uang',
  outlets: 'outlet',
  lainnya: 'data lain',
  orders: 'nota',
  order_items: 'barang nota',
  order_item_modifiers: 'modifier barang nota',
  order_item_components: 'isi paket nota',
  order_discounts: 'diskon nota',
  shifts: 'shift',
  cash_mutations: 'mutasi kas',
  stock_mutations: 'mutasi stok',
  refunds: 'retur',
  refund_items: 'barang retur',
  expenses: 'biaya',
  purchase_orders: 'pembelian',
  purchase_order_items: 'barang pembelian',
  productions: 'produksi',
  production_items: 'bahan produksi',
  attendances: 'absensi',
  audit_log: 'audit log',
  customers: 'pelanggan',
  receivables: 'piutang',
  receivable_payments: 'pembayaran piutang',
  supplier_payments: 'pembayaran pemasok',
  stock_transfers: 'transfer stok',
  stock_transfer_items: 'barang transfer stok',
  loyalty_point_logs: 'riwayat poin',
  loyalty_birthday_claims: 'klaim ulang tahun',
  voucher_usages: 'pemakaian voucher',
  dining_reservations: 'reservasi atau pesanan ber-DP',
  reservasi_barang: 'barang pesanan',
};

const REASONS: readonly (readonly [message: RegExp, reason: string])[] = [
  [/unique constraint failed/i, 'isinya sama dengan data lain yang sudah ada di perangkat ini'],
  [/foreign key constraint failed/i, 'merujuk data lain yang tidak ada di perangkat ini'],
  [/not null constraint failed/i, 'ada isian wajib yang kosong'],
  [/check constraint failed/i, 'nilainya di luar yang diterima perangkat ini'],
];

/** Why the database here has refused a row from the server, in the words of whoever runs the business. */
export function explainLocalRejection(message: string, unit = ''): string {
  if (unit.startsWith('sapu:'))
    return 'sudah dihapus di pusat tetapi masih dipakai data lain di perangkat ini';
  const known = REASONS.find(([pattern]) => pattern.test(message));
  return known?.[1] ?? 'ditolak basis data perangkat ini';
}

export function tableLabel(table: string): string {
  return TABLE_WORDS[table] ?? table.replaceAll('_', ' ');
}

export function sumCounts(counts: Readonly<Record<string, unknown>> | undefined): number {
  return Object.values(counts ?? {}).reduce<number>((sum, count) => sum + (Number(count) || 0), 0);
}

/** "meja 5, nota 2" */
export function describeTableCounts(counts: Readonly<Record<string, number>>): string {
  return Object.entries(counts)
    .filter(([, count]) => count > 0)
    .toSorted(([, one], [, other]) => other - one)
    .map(([table, count]) => `${tableLabel(table)} ${count.toLocaleString('id-ID')}`)
    .join(', ');
}

export function heldRowsSummaryText(count: number): string {
  return `${count} baris dari pusat ditahan dan belum masuk ke perangkat ini. Data lain tetap masuk. Rinciannya ada di Koneksi Sync.`;
}
