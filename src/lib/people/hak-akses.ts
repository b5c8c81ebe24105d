/** Who may do what: roles, permission flags, and the predicates that every check goes through. */
const ROLES = ['owner', 'manager', 'cashier', 'waiter'] as const;
export type Role = (typeof ROLES)[number];

export const ROLE_LABELS: Record<Role, string> = {
  owner: 'Owner',
  manager: 'Manajer',
  cashier: 'Kasir',
  waiter: 'Pelayan',
};

export const ROLE_OPTIONS: readonly { value: Role; label: string }[] = [
  { value: 'waiter', label: 'Pelayan (Waiter)' },
  { value: 'cashier', label: 'Kasir (Cashier)' },
  { value: 'manager', label: 'Manajer (Manager)' },
  { value: 'owner', label: 'Owner (Owner)' },
];

type Group = 'Operasional Kasir' | 'Akses Admin';

/** Flag, heading, label, and which roles start with it (o, m, c, w). The order is that of the columns. */
const CATALOGUE = [
  ['can_discount_item', 'Operasional Kasir', 'Beri diskon per item', 'omc'],
  ['can_discount_order', 'Operasional Kasir', 'Beri diskon per transaksi', 'omc'],
  ['can_discount_bypass_approval', 'Operasional Kasir', 'Beri diskon tanpa approval', 'om'],
  ['can_change_price', 'Operasional Kasir', 'Ubah harga item saat transaksi', 'o'],
  ['can_cancel_order', 'Operasional Kasir', 'Cancel order aktif', 'omc'],
  ['can_void_order', 'Operasional Kasir', 'Void order yang sudah paid', 'om'],
  ['can_refund', 'Operasional Kasir', 'Refund ke customer', 'om'],
  ['can_reprint', 'Operasional Kasir', 'Cetak ulang struk', 'omc'],
  ['can_close_shift', 'Operasional Kasir', 'Tutup shift sendiri', 'omc'],
  ['can_view_sales_report', 'Akses Admin', 'Lihat laporan penjualan', 'om'],
  ['can_view_profit_report', 'Akses Admin', 'Lihat laporan profit/HPP', 'om'],
  ['can_export_csv', 'Akses Admin', 'Export data CSV', 'om'],
  ['can_add_edit_menu', 'Akses Admin', 'Tambah/edit menu', 'om'],
  ['can_delete_menu', 'Akses Admin', 'Hapus menu', 'o'],
  ['can_access_outlet_settings', 'Akses Admin', 'Akses pengaturan outlet', 'o'],
  ['can_manage_staff', 'Akses Admin', 'Manajemen staff lain', 'o'],
  ['can_input_stock_mutation', 'Akses Admin', 'Input mutasi stok', 'om'],
  ['can_input_purchase', 'Akses Admin', 'Input pembelian stok', 'om'],
  ['can_delete_local_data', 'Akses Admin', 'Hapus data lokal', 'o'],
  ['can_manage_promo', 'Akses Admin', 'Kelola promo & voucher', 'om'],
  ['can_view_audit_log', 'Akses Admin', 'Lihat log aktivitas (audit)', 'om'],
  ['can_take_order', 'Operasional Kasir', 'Ambil pesanan & simpan ke meja', 'omcw'],
  ['can_settle_payment', 'Operasional Kasir', 'Selesaikan pembayaran', 'omc'],
  ['can_view_own_tips', 'Akses Admin', 'Lihat rekap tip sendiri', 'omw'],
  ['can_pay_supplier', 'Akses Admin', 'Bayar hutang supplier (uang keluar)', 'om'],
] as const satisfies readonly (readonly [string, Group, string, string])[];

export type PermissionFlag = (typeof CATALOGUE)[number][0];
export type FlagValues = Record<PermissionFlag, number>;

export const PERMISSION_FLAGS: readonly PermissionFlag[] = CATALOGUE.map(([flag]) => flag);

export const PERMISSION_GROUPS: readonly {
  title: Group;
  flags: { flag: PermissionFlag; label: string }[];
}[] = (['Operasional Kasir', 'Akses Admin'] as const).map((title) => ({
  title,
  flags: CATALOGUE.filter(([, group]) => group === title).map(([flag, , label]) => ({ flag, label })),
}));

export const ROLE_DEFAULTS: Record<Role, FlagValues> = {
  owner: defaultsOf('o'),
  manager: defaultsOf('m'),
  cashier: defaultsOf('c'),
  waiter: defaultsOf('w'),
};

/** Flags that have no effect on a cashier or waiter. */
export const MANAGER_ONLY_RIGHTS: readonly PermissionFlag[] = [
  'can_delete_menu',
  'can_delete_local_data',
  'can_pay_supplier',
];

export const PESAN_TANPA_HAK_BATAL =
  'Akun ini tidak punya hak membatalkan pesanan. Minta owner atau manajer yang membatalkannya.';
export const PESAN_TANPA_HAK_DISKON =
  'Akun ini tidak punya hak memberi diskon. Minta owner atau manajer yang memberikannya.';
export const PESAN_TANPA_HAK_EKSPOR =
  'Anda tidak berhak mengekspor data. Minta owner memberi hak ekspor data.';
export const PESAN_TANPA_HAK_HAPUS_MENU =
  'Anda tidak berhak menghapus menu. Minta owner atau manajer yang berhak.';
export const PESAN_TANPA_HAK_HAPUS_DATA_LOKAL =
  'Anda tidak berhak menghapus data lokal. Minta owner atau manajer yang berhak.';
export const PESAN_BIAYA_HANYA_BERHAK_LABA =
  'Biaya operasional hanya untuk owner dan manajer yang berhak melihat laporan laba.';
export const PESAN_IMPOR_HANYA_ATASAN = 'Hanya owner dan manajer yang boleh mengimpor data.';
export const PESAN_IMPOR_BELUM_BERHAK =
  'Anda belum punya hak untuk mengimpor data ini. Minta owner membukanya di menu Karyawan.';
export const PESAN_BATAL_BATCH_HANYA_ATASAN =
  'Hanya owner dan manajer yang boleh membatalkan batch produksi.';
export const PESAN_BATAL_BATCH_BELUM_BERHAK =
  'Anda belum punya hak untuk membatalkan batch produksi. Minta owner membukanya di menu Karyawan.';

export interface RightsHolder {
  role: string;
  is_active: number | null;
}
export type HeldFlags = Partial<Record<PermissionFlag, number | null>> | null | undefined;

export function permissionsForRole(role: string, flags: Partial<FlagValues> = {}): FlagValues {
  return { ...(ROLE_DEFAULTS[role as Role] ?? ROLE_DEFAULTS.cashier), ...flags };
}

export function normalizePermissionRow(record: object): FlagValues & { user_id: string } {
  const values = record as Record<string, unknown>;
  const flags = PERMISSION_FLAGS.map((flag) => [flag, values[flag] ? 1 : 0]);
  return {
    user_id: typeof values.user_id === 'string' ? values.user_id : '',
    ...(Object.fromEntries(flags) as FlagValues),
  };
}

export function grantedPermissionKeys(flags?: Record<string, unknown> | null): string[] {
  return Object.entries(flags ?? {}).flatMap(([flag, value]) => (value === 1 ? [flag] : []));
}

export function isActiveUser(user: RightsHolder | null | undefined): user is RightsHolder {
  return Number(user?.is_active) === 1;
}

export function isActiveOwner(user: RightsHolder | null | undefined): boolean {
  return isActiveUser(user) && user.role === 'owner';
}

export function isOwnerOrManager(role: string | null | undefined): boolean {
  return role === 'owner' || role === 'manager';
}

/** The roles that sign in with a PIN alone. */
export function isPinLoginRole(role: string): boolean {
  return role === 'cashier' || role === 'waiter';
}

/** The owner, or anybody who holds the flag. */
export function holdsPermission(
  user: RightsHolder | null | undefined,
  flags: HeldFlags,
  flag: PermissionFlag,
): boolean {
  return isActiveUser(user) && (user.role === 'owner' || flags?.[flag] === 1);
}

/** The owner, or a manager who holds the flag; says which of the two is missing. */
export function permissionRefusal(
  user: RightsHolder | null | undefined,
  flags: HeldFlags,
  flag: PermissionFlag,
): 'peran' | 'hak' | null {
  if (!isActiveUser(user) || !isOwnerOrManager(user.role)) return 'peran';
  return user.role === 'owner' || flags?.[flag] === 1 ? null : 'hak';
}

/** Whether somebody may do something: asked alike by screens, of whoever is signed in, and by services. */
export type Right = (user: RightsHolder | null | undefined, flags: HeldFlags) => boolean;

export const holderOf =
  (flag: PermissionFlag): Right =>
  (user, flags) =>
    holdsPermission(user, flags, flag);
export const superiorWith =
  (flag: PermissionFlag): Right =>
  (user, flags) =>
    permissionRefusal(user, flags, flag) === null;
/** The role alone decides. */
export const isSuperior: Right = (user) => isActiveUser(user) && isOwnerOrManager(user.role);

export const canExportData = holderOf('can_export_csv');
export const canDeleteMenu = superiorWith('can_delete_menu');
export const canDeleteLocalData = superiorWith('can_delete_local_data');
export const canViewProfitReport = superiorWith('can_view_profit_report');
export const canCancelOrders = superiorWith('can_cancel_order');
export const canVoidOrders = superiorWith('can_void_order');
export const canRefundOrders = superiorWith('can_refund');
export const mayPostOpname = superiorWith('can_input_stock_mutation');
export const canPaySupplier = superiorWith('can_pay_supplier');

export const menuEditRefusal = (user: RightsHolder | null | undefined, flags: HeldFlags) =>
  permissionRefusal(user, flags, 'can_add_edit_menu');
export const stockInputRefusal = (user: RightsHolder | null | undefined, flags: HeldFlags) =>
  permissionRefusal(user, flags, 'can_input_stock_mutation');
export const batchCancelRefusal = stockInputRefusal;

function defaultsOf(role: string): FlagValues {
  return Object.fromEntries(
    CATALOGUE.map(([flag, , , roles]) => [flag, roles.includes(role) ? 1 : 0]),
  ) as FlagValues;
}
