/*
 * Maps each screen id to its address, title, access needs and menu rows, and answers questions
 * about that table. Rows mix plain data with small functions of ScreenFacts, so one table gives
 * different labels and rows for different people, shops and link states. The id and icon types are
 * derived from the table itself, as is pathOf's knowledge of which addresses take a row id.
 * screenAt goes the other way, from address to id, while titleOf and menuTextOf choose the
 * wording, the latter through wordsOf.
 */
import { isOwnerOrManager, type PermissionFlag, type Role } from '@/lib/people/hak-akses';
import type { PermissionTest, RoleMenu } from './menu-model';

/** What decides which screens a person is offered, and how they are called here. */
export interface ScreenFacts {
  /**
   * Already combines role, permissions, features and the door used, so a row's test can often do
   * with this alone.
   */
  menu: RoleMenu;
  /**
   * With null, the tests for the owner role come out false.
   */
  role: Role | null;
  /**
   * For rows that hang on a permission which the menu model only holds mixed with others, such as
   * can_access_outlet_settings within pengaturan.
   */
  holds: PermissionTest;
  /** Linked to the central server, whose dashboard then owns most settings. */
  tersambung: boolean;
  /**
   * Lets in the rows for tournaments, scores and arena settings. The row of the arena screen
   * itself goes by layarMeja instead.
   */
  arena: boolean;
  layarMeja: boolean;
  /**
   * Read for the row that manages tables; the floor plan's row goes by menu.denah.
   */
  fiturMeja: boolean;
  /**
   * The shop's own words for its things. With table 'Meja', the floor plan is titled 'Denah Meja'
   * and the table settings 'Kelola Meja'.
   */
  labels: { kitchen: string; table: string; products: string; material: string; arena: string };
}

/**
 * The function form is for wording that depends on the shop, the person or the link.
 */
type Words = string | ((facts: ScreenFacts) => string);

/** The screens to which people are led who may not see another one. */
type Refuge = 'cashier' | 'dashboard' | 'cashierReservations' | 'arena';

/** What a person needs; without any, being signed in is enough. */
export interface ScreenRight {
  roles?: readonly Role[];
  permission?: PermissionFlag;
  /** Where those are led who lack the role or the permission; the cashier, if nothing is said. */
  otherwise?: Refuge;
  /**
   * Screens such as kitchenQueue repeat their menu row's test here, so the two have to be changed
   * together.
   */
  menu?: (menu: RoleMenu) => boolean;
  /**
   * Typed as true, not boolean: a screen that needs no open shift leaves the field out.
   */
  openShift?: true;
}

/** A line of "Semua menu". */
export interface ScreenEntry {
  /**
   * Separate from the key in SCREENS: kitchen has the row id 'dapur'. The catalogue picks the
   * kitchen door's rows by comparing these strings, so renaming 'dapur', 'produksi' or 'absensi'
   * here alone would drop that row there without a type error.
   */
  id: string;
  group: MenuGroupId;
  /** Only where the menu calls the screen otherwise than the screen itself. */
  label?: Words;
  detail: Words;
  /** Other words that people look for it by. */
  words?: readonly string[];
  /**
   * Decides whether the menu lists the row. Access is described apart from it, in right, so the
   * two have to be kept in step.
   */
  shown: (facts: ScreenFacts) => boolean;
  /** Only where it differs from the screen's own. */
  icon?: string;
  /** A page of the dashboard, for the screen that opens it. */
  query?: string;
}

export type ScreenDefinition = {
  /**
   * A part that begins with a colon stands for a row id: pathOf fills it in, and screenAt accepts
   * any text in its place.
   */
  path: string;
  title: Words;
  /**
   * An empty object still asks for a sign-in, whereas 'anybody' also covers people who haven't
   * signed in yet, as the login screen must.
   */
  right: ScreenRight | 'anybody';
  feature?: 'promo' | 'reservation' | 'kitchen' | 'priceLevel';
  /** Where one is led while the feature is off; the dashboard, if nothing is said. */
  withoutFeature?: Refuge;
  /** What messages say that send people here; see `way-on`. */
  signposts?: readonly string[];
  /** Of its tabs, those that such messages name, with what its address then says. */
  tabs?: Readonly<Record<string, string>>;
} & (
  | {
      /** By its name in the icon set; `components/screen-icons` has the drawing. */
      icon: string;
      /**
       * A screen with menu rows has to name an icon, since a row without its own falls back on it.
       * The other branch frees screens without rows from that.
       */
      menu: ScreenEntry | readonly ScreenEntry[];
    }
  // Screens that are opened from others only.
  | { icon?: string; menu?: undefined }
);

/**
 * Key order is the order of the areas in the menu, and the titles are searched along with the
 * rows. buildMenuCatalogue names 'pengaturan' and 'perangkat' literally, so these keys can't be
 * renamed here alone.
 */
export const MENU_GROUPS = {
  jualan: 'Jualan',
  menu_stok: 'Menu dan stok',
  uang: 'Uang dan laporan',
  orang: 'Orang',
  pengaturan: 'Pengaturan usaha',
  perangkat: 'Perangkat ini',
} as const;
export type MenuGroupId = keyof typeof MENU_GROUPS;

/**
 * The const assertion keeps the role names as literals, which the roles of a ScreenRight accept; a
 * plain string array wouldn't fit.
 */
const SUPERIORS = ['owner', 'manager'] as const;
/**
 * Those who deal with debts and customers. Waiters are left out, as they are from menu.piutang.
 */
const TILL_ROLES = ['owner', 'manager', 'cashier'] as const;

/**
 * Every screen, entered once: routes, menus, tiles, the bottom bar and links derive from here. The menu lists
 * them in this order. What each shows is said in `app/pages`.
 */
export const SCREENS = {
  home: { path: '/beranda', title: 'Beranda', icon: 'House', right: { menu: (menu) => !menu.stasiunDapur } },
  allMenus: { path: '/semua-menu', title: 'Semua menu', icon: 'LayoutGrid', right: {} },

  login: { path: '/login', title: 'Masuk', right: 'anybody' },
  connectTablet: { path: '/activate', title: 'Hubungkan tablet', right: 'anybody' },
  defaultCredentials: {
    path: '/ganti-kredensial',
    title: 'Ganti sandi dan PIN bawaan',
    right: 'anybody',
  },

  cashier: {
    path: '/pos',
    title: 'Kasir',
    icon: 'Calculator',
    signposts: [
      'buka layar kasir',
      'buat bill baru supaya',
      'masukkan lagi supaya ikut ditagih',
      'dicatat dari keranjang kasir',
    ],
    right: { openShift: true },
    menu: {
      id: 'kasir',
      group: 'jualan',
      detail: 'Mulai jualan',
      words: ['kasir pos', 'pos', 'jual'],
      // buildMenuModel makes pos false only at the kitchen door, so everybody who came in
      // otherwise gets this row, waiters included.
      shown: ({ menu }) => menu.pos,
    },
  },
  checkout: {
    path: '/pos/checkout',
    title: 'Pembayaran',
    right: { permission: 'can_settle_payment', openShift: true },
  },
  kitchen: {
    path: '/kasir/kds',
    title: 'Layar Dapur',
    icon: 'ChefHat',
    right: {},
    feature: 'kitchen',
    withoutFeature: 'cashier',
    menu: {
      id: 'dapur',
      group: 'jualan',
      // The menu uses the shop's own word for its kitchen, while the title above the screen stays
      // 'Layar Dapur'.
      label: ({ labels }) => labels.kitchen,
      detail: 'Pesanan yang harus dibuat',
      words: ['dapur display', 'kds'],
      // True at the kitchen door, and for others when the shop has the kitchen feature.
      shown: ({ menu }) => menu.layarDapur,
    },
  },
  kitchenQueue: {
    path: '/kasir/antrean',
    title: 'Antrean',
    icon: 'ListOrdered',
    signposts: ['dari antrean'],
    right: { menu: (menu) => menu.pos && menu.antrean },
    menu: {
      id: 'antrean',
      group: 'jualan',
      detail: 'Pesanan masuk yang belum dibuat',
      // At the ordinary door antrean is the reverse of the kitchen feature, so a person there sees
      // either this row or the kitchen's, not both.
      shown: ({ menu }) => menu.antrean && menu.pos,
    },
  },
  openBills: {
    path: '/kasir/open-bill',
    title: 'Open Bill',
    icon: 'ReceiptText',
    signposts: ['dari open bill', 'ada di open bill', 'muat ulang open bill', 'atau pesanan tersimpan'],
    right: { menu: (menu) => menu.pos },
    menu: {
      id: 'open_bill',
      group: 'jualan',
      detail: 'Bill yang dibayar nanti',
      words: ['tagihan', 'bayar nanti'],
      shown: ({ menu }) => menu.pos,
    },
  },
  floorPlan: {
    path: '/kasir/tables',
    title: ({ labels }) => `Denah ${labels.table}`,
    icon: 'Armchair',
    right: { openShift: true },
    menu: {
      id: 'denah',
      group: 'jualan',
      detail: ({ labels }) => `${labels.table} tetap dan tagihannya`,
      shown: ({ menu }) => menu.denah,
    },
  },
  arena: {
    path: '/kasir/arena',
    // The whole title is the shop's word, so without facts titleOf has nothing to show but an
    // empty string.
    title: ({ labels }) => labels.arena,
    icon: 'Gamepad2',
    right: { menu: (menu) => menu.pos },
    menu: {
      id: 'layar_meja',
      group: 'jualan',
      detail: 'Timer, tarif dan antrean main',
      words: ['layar meja arena', 'arena', 'billiard'],
      shown: ({ menu, layarMeja }) => menu.pos && layarMeja,
    },
  },
  carWash: {
    path: '/kasir/cuci',
    title: 'Antrean Cuci',
    icon: 'Car',
    right: { menu: (menu) => menu.cuci },
    menu: {
      id: 'cuci',
      group: 'jualan',
      label: 'Car Wash',
      detail: 'Antrean cuci, kendaraan masuk dan ambil',
      words: ['cuci', 'kendaraan'],
      // cuci needs both the shop's car wash feature and mayUseCarWash. The right tests the same
      // value, so row and screen agree.
      shown: ({ menu }) => menu.cuci,
    },
  },
  businessDashboard: {
    path: '/kelola-usaha',
    title: 'Kelola usaha',
    icon: 'Store',
    signposts: [
      'di dashboard',
      'dari dashboard',
      'di kelola usaha',
      'di pengaturan outlet',
      'kelola meja',
      'pengaturan meja',
    ],
    right: { roles: SUPERIORS, menu: (menu) => menu.dashboard },
    menu: [
      {
        id: 'turnamen',
        group: 'jualan',
        label: 'Turnamen',
        detail: 'Dibuka di dashboard',
        words: ['bagan'],
        // Needs a superior, since menu.dashboard is theirs alone, as well as the link and the
        // arena. The query below makes the address '/kelola-usaha?ke=%2Fapp%2Farena%2Fturnamen',
        // with the slashes encoded inside one value.
        shown: ({ menu, tersambung, arena }) => menu.dashboard && tersambung && arena,
        icon: 'Trophy',
        query: 'ke=%2Fapp%2Farena%2Fturnamen',
      },
      {
        id: 'skor_meja',
        group: 'jualan',
        label: 'Skor Meja',
        detail: 'Dibuka di dashboard',
        words: ['skor'],
        shown: ({ menu, tersambung, arena }) => menu.dashboard && tersambung && arena,
        icon: 'Target',
        query: 'ke=%2Fapp%2Farena%2Fskor',
      },
      {
        id: 'kelola_usaha',
        group: 'pengaturan',
        detail: 'Outlet, pajak, struk, meja dan Arena. Dibuka di dashboard tanpa login lagi.',
        words: [
          'pengaturan outlet',
          'pajak',
          'service',
          'struk',
          'metode bayar',
          'qris',
          'langganan',
          'jenis usaha',
          'fitur',
        ],
        // The one row of this screen without a query, so menuTextOf takes its wording for the
        // screen as a whole. Without the link it is absent, and an owner gets the rows tested by
        // isOwnerAlone instead.
        shown: ({ menu, tersambung }) => menu.dashboard && tersambung,
      },
    ],
  },
  cashierReservations: {
    path: '/kasir/reservations',
    title: 'Reservasi',
    icon: 'CalendarClock',
    signposts: ['menu reservasi'],
    tabs: { 'tab pesanan dp': 'pesanan' },
    right: { menu: (menu) => menu.reservasi },
    feature: 'reservation',
    withoutFeature: 'cashier',
    menu: {
      id: 'reservasi',
      group: 'jualan',
      detail: 'Pesan tempat dan DP',
      words: ['booking'],
      // At the ordinary door this follows the shop's feature alone, so waiters see it as well as
      // superiors.
      shown: ({ menu }) => menu.reservasi,
    },
  },
  allReservations: {
    path: '/admin/reservations',
    title: 'Reservasi',
    icon: 'CalendarClock',
    right: { roles: SUPERIORS, permission: 'can_view_sales_report', otherwise: 'cashierReservations' },
    feature: 'reservation',
    menu: {
      id: 'reservasi_admin',
      group: 'jualan',
      detail: 'Semua reservasi',
      words: ['booking'],
      shown: ({ menu }) => menu.reservasiAdmin && !menu.reservasi,
    },
  },
  orderHistory: {
    path: '/kasir/history',
    title: 'Riwayat Order',
    icon: 'History',
    signposts: ['lewat retur sebagian'],
    right: { menu: (menu) => menu.riwayat },
    menu: {
      id: 'riwayat',
      group: 'jualan',
      label: 'Riwayat Transaksi',
      detail: 'Cetak ulang dan retur',
      words: ['nota', 'struk', 'retur', 'riwayat nota'],
      // False for a waiter who may neither settle payments nor reprint; at the ordinary door other
      // roles have it without any permission.
      shown: ({ menu }) => menu.riwayat,
    },
  },
  shift: {
    path: '/shift',
    title: 'Shift dan Kas',
    icon: 'Wallet',
    right: { menu: (menu) => menu.shift },
    menu: {
      id: 'shift',
      group: 'jualan',
      detail: 'Buka shift, catat kas, tutup shift',
      words: ['buka shift', 'tutup shift', 'mutasi kas', 'kas masuk', 'kas keluar', 'laci', 'setoran'],
      // False for a waiter who may neither settle payments nor close shifts. The screens for
      // opening, closing and cash movements test the same value but have no rows, so the words of
      // this one answer searches such as 'tutup shift'.
      shown: ({ menu }) => menu.shift,
    },
  },
  openShift: {
    path: '/shift/open',
    title: 'Buka Shift',
    signposts: ['buka shift dulu', 'buka shift baru sebelum', 'buka shift di outlet ini', 'buka laci dulu'],
    right: { menu: (menu) => menu.shift },
  },
  closeShift: { path: '/shift/close', title: 'Tutup Shift', right: { menu: (menu) => menu.shift } },
  cashMovements: {
    path: '/shift/cash',
    title: 'Mutasi Kas',
    signposts: ['lewat mutasi kas'],
    right: { menu: (menu) => menu.shift },
  },
  shiftSummary: {
    path: '/shift/summary/:shiftId',
    title: 'Ringkasan Shift',
    right: { menu: (menu) => menu.shift || menu.laporan },
  },

  products: {
    path: '/admin/menu',
    title: 'Manajemen Menu',
    icon: 'BookOpen',
    signposts: ['menu menu', 'lewat menu → produk'],
    right: { permission: 'can_add_edit_menu' },
    menu: {
      id: 'menu',
      group: 'menu_stok',
      // Replaces 'Manajemen Menu' in the menu with the shop's own word for its products; 'kelola
      // produk' and the other words below still find the row.
      label: ({ labels }) => labels.products,
      detail: 'Produk, kategori dan harga',
      words: ['kelola menu', 'kelola produk', 'kategori', 'harga', 'habis'],
      shown: ({ menu }) => menu.kelolaMenu,
    },
  },
  priceLevels: {
    path: '/admin/price-levels',
    title: 'Harga Khusus',
    icon: 'Tag',
    right: { permission: 'can_add_edit_menu' },
    feature: 'priceLevel',
    menu: {
      id: 'harga_khusus',
      group: 'menu_stok',
      detail: 'Harga member, grosir dan mitra',
      words: ['price level', 'level harga'],
      // Permission and feature are both folded into this value; right and feature above state them
      // apart.
      shown: ({ menu }) => menu.priceLevel,
    },
  },
  priceLevel: {
    path: '/admin/price-levels/:id',
    title: 'Harga Khusus',
    right: { permission: 'can_add_edit_menu' },
    feature: 'priceLevel',
  },
  promotions: {
    path: '/admin/promo',
    title: 'Admin Promo & Voucher',
    icon: 'BadgePercent',
    right: { permission: 'can_manage_promo' },
    feature: 'promo',
    menu: {
      id: 'promo',
      group: 'menu_stok',
      label: 'Promo',
      detail: 'Diskon dan voucher',
      words: ['voucher', 'diskon'],
      shown: ({ menu }) => menu.promo,
    },
  },
  stock: {
    path: '/admin/inventory',
    title: 'Inventori',
    icon: 'Package',
    signposts: ['lewat inventori', 'halaman inventori', 'dulu di inventori'],
    right: { permission: 'can_input_stock_mutation' },
    menu: {
      id: 'stok',
      group: 'menu_stok',
      label: 'Stok',
      // With material 'Bahan' this reads 'Bahan, pembelian dan opname', so a search for the shop's
      // own word finds the row.
      detail: ({ labels }) => `${labels.material}, pembelian dan opname`,
      words: ['inventori', 'bahan baku', 'opname', 'pembelian'],
      // True for those who may enter stock changes, as long as the shop tracks materials or has
      // goods that are counted.
      shown: ({ menu }) => menu.inventori,
    },
  },
  stockPostings: {
    path: '/admin/inventory/postings',
    title: 'Rekonsiliasi Stok',
    right: { permission: 'can_input_stock_mutation' },
  },
  newPurchase: {
    path: '/admin/inventory/purchase/new',
    title: 'Pembelian Stok',
    right: { permission: 'can_input_purchase' },
  },
  production: {
    path: '/admin/production',
    title: 'Produksi',
    icon: 'Factory',
    right: { permission: 'can_input_stock_mutation', menu: (menu) => menu.produksi },
    menu: {
      id: 'produksi',
      group: 'menu_stok',
      detail: 'Catat hasil produksi',
      // At the kitchen door the stock permission and tracked materials suffice; at the ordinary
      // one the person must be a superior too.
      shown: ({ menu }) => menu.produksi,
    },
  },
  outlets: {
    path: '/admin/outlets',
    title: 'Outlet & Transfer',
    icon: 'ArrowLeftRight',
    signposts: ['outlet & transfer', 'kelola outlet'],
    right: { permission: 'can_access_outlet_settings' },
    menu: {
      id: 'outlet_transfer',
      group: 'menu_stok',
      label: 'Outlet dan Transfer Stok',
      detail: 'Kirim stok antar outlet',
      words: ['transfer', 'cabang'],
      shown: mayChangeOutlet,
    },
  },

  dashboard: {
    path: '/admin/dashboard',
    title: 'Dashboard',
    icon: 'ChartColumn',
    right: { roles: SUPERIORS },
    menu: {
      id: 'dashboard',
      group: 'uang',
      detail: 'Ringkasan penjualan di tablet ini',
      words: ['omzet', 'hari ini', 'ringkasan'],
      shown: ({ menu }) => menu.dashboard,
    },
  },
  reports: {
    path: '/admin/reports',
    title: 'Laporan',
    icon: 'ChartNoAxesCombined',
    right: { permission: 'can_view_sales_report' },
    menu: {
      id: 'laporan',
      group: 'uang',
      detail: 'Penjualan, laba, shift dan pajak',
      words: ['laporan shift', 'audit log', 'laba'],
      // When this row shows, the audit log's own row gives way to it, and 'audit log' among the
      // words above leads here.
      shown: ({ menu }) => menu.laporan,
    },
  },
  advancedReports: {
    path: '/admin/reports-advanced',
    title: 'Laporan Lanjutan',
    icon: 'ChartNoAxesCombined',
    right: { roles: SUPERIORS, permission: 'can_view_sales_report' },
    menu: {
      id: 'laporan_lanjutan',
      group: 'uang',
      detail: 'Analisis penjualan',
      shown: ({ menu }) => menu.laporanLanjutan && !menu.laporan,
    },
  },
  expenses: {
    path: '/admin/expenses',
    title: 'Belanja',
    icon: 'ShoppingBasket',
    signposts: ['menu biaya'],
    right: { roles: SUPERIORS, permission: 'can_view_profit_report', otherwise: 'dashboard' },
    menu: {
      id: 'belanja',
      group: 'uang',
      detail: 'Biaya harian, masuk ke Buku Kas di dashboard',
      words: ['biaya operasional', 'biaya', 'pengeluaran', 'sewa', 'gaji', 'listrik'],
      // The same two needs as in the right above: a superior who may also view the profit report.
      shown: ({ menu }) => menu.biaya,
    },
  },
  debts: {
    path: '/admin/receivables',
    // Superiors read 'Piutang & Hutang' here and cashiers 'Piutang Pelanggan', since
    // buildMenuModel picks the label by role.
    title: ({ menu }) => menu.labelPiutang,
    icon: 'HandCoins',
    right: { roles: TILL_ROLES },
    signposts: ['di piutang'],
    tabs: { 'hutang supplier': 'hutang' },
    menu: {
      id: 'piutang',
      group: 'uang',
      // Compares with the exact text that buildMenuModel gives superiors. If that label is
      // reworded, this has to change too, or superiors get the shorter detail meant for cashiers.
      detail: ({ menu }) =>
        menu.labelPiutang === 'Piutang & Hutang' ? 'Bon pelanggan dan hutang pemasok' : 'Bon pelanggan',
      words: ['bon', 'kasbon', 'hutang'],
      shown: ({ menu }) => menu.piutang,
    },
  },
  auditLog: {
    path: '/admin/audit-log',
    title: 'Audit Log',
    icon: 'ScrollText',
    right: { permission: 'can_view_audit_log' },
    menu: {
      id: 'audit_log',
      group: 'uang',
      detail: 'Jejak perubahan',
      // For those who may view the log but not the sales report. A cashier with only
      // can_view_audit_log gets it, because that permission alone makes menu.pengaturan true at
      // the ordinary door.
      shown: ({ menu, holds }) => menu.pengaturan && holds('can_view_audit_log') && !menu.laporan,
    },
  },

  customers: {
    path: '/admin/customers',
    title: 'Pelanggan',
    icon: 'UsersRound',
    right: { roles: TILL_ROLES },
    menu: {
      id: 'pelanggan',
      group: 'orang',
      detail: 'Kode pribadi, nomor HP dan bon',
      words: ['customer'],
      // Borrows the flag of the debts screen, which covers the same people: superiors and
      // cashiers.
      shown: ({ menu }) => menu.piutang,
    },
  },
  members: {
    path: '/admin/loyalty/members',
    title: 'Data Member',
    icon: 'Medal',
    signposts: ['menu member & poin'],
    right: { roles: SUPERIORS, otherwise: 'dashboard' },
    menu: {
      id: 'member_poin',
      group: 'orang',
      label: 'Member & Poin',
      detail: 'Poin dan tingkat member',
      words: ['loyalty', 'program loyalty', 'member'],
      shown: ({ menu }) => menu.loyalty,
    },
  },
  loyaltySettings: {
    path: '/admin/loyalty/settings',
    title: 'Member & Poin',
    right: { roles: SUPERIORS, otherwise: 'dashboard' },
  },
  staff: {
    path: '/admin/staff',
    title: 'Karyawan',
    icon: 'Users',
    right: { permission: 'can_manage_staff' },
    menu: {
      id: 'karyawan',
      group: 'orang',
      detail: 'Akun dan hak akses',
      words: ['staf', 'staff', 'manajemen staf', 'pin', 'hak akses'],
      // Hangs on the permission, not on the role, so a cashier who may manage staff sees it.
      shown: ({ menu }) => menu.staf,
    },
  },
  staffMember: {
    path: '/admin/staff/:id',
    title: 'Karyawan',
    right: { permission: 'can_manage_staff' },
  },
  attendance: {
    path: '/admin/attendance',
    title: 'Absensi Staf',
    icon: 'Clock',
    right: {},
    menu: {
      id: 'absensi',
      group: 'orang',
      label: 'Absensi',
      detail: 'Masuk dan pulang kerja',
      // True at both doors; at the kitchen's it is one of the rows gathered into the station's
      // group.
      shown: ({ menu }) => menu.absensi,
    },
  },
  deliveryPartners: {
    path: '/admin/delivery-partners',
    title: 'Mitra Pengantaran',
    icon: 'Bike',
    right: { roles: SUPERIORS, otherwise: 'dashboard' },
    menu: {
      id: 'mitra',
      group: 'orang',
      detail: 'GoFood, GrabFood dan kurir',
      words: ['gofood', 'grabfood', 'shopeefood', 'ojol'],
      shown: ({ menu }) => menu.mitraPengantaran,
    },
  },

  outletSettings: {
    path: '/admin/outlet-settings',
    title: 'Pengaturan Outlet',
    icon: 'Store',
    signposts: ['di pengaturan outlet'],
    right: { roles: ['owner'], otherwise: 'dashboard' },
    menu: {
      id: 'pengaturan_outlet',
      group: 'pengaturan',
      detail: 'Nama, pajak, service dan pembulatan',
      words: ['pajak', 'service', 'struk', 'metode bayar', 'qris'],
      shown: isOwnerAlone,
    },
  },
  businessFeatures: {
    path: '/admin/business-features',
    title: 'Jenis Usaha & Fitur',
    icon: 'SlidersHorizontal',
    signposts: ['jenis usaha & fitur', 'halaman fitur usaha'],
    right: { roles: ['owner'], otherwise: 'dashboard' },
    menu: {
      id: 'jenis_usaha',
      group: 'pengaturan',
      detail: 'Fitur yang dipakai usaha ini',
      words: ['fitur', 'dapur', 'meja', 'resep'],
      shown: isOwnerAlone,
    },
  },
  deviceSettings: {
    path: '/admin/operational-mode',
    // The name follows the link. Neither row below has a label, so whichever is shown bears this
    // title: 'Mode Operasional' unlinked, 'Pengaturan Perangkat' linked.
    title: ({ tersambung }) => (tersambung ? 'Pengaturan Perangkat' : 'Mode Operasional'),
    icon: 'Settings',
    right: { roles: ['owner'], otherwise: 'dashboard' },
    menu: [
      {
        id: 'mode_operasional',
        group: 'pengaturan',
        detail: 'Mode pesanan, aturan kasir dan kunci otomatis',
        words: ['mode pesanan', 'dine in', 'takeaway', 'kunci otomatis'],
        shown: isOwnerAlone,
      },
      {
        id: 'pengaturan_perangkat',
        group: 'perangkat',
        detail: 'Nama perangkat, mode bawaan, kunci otomatis',
        words: ['tablet ini', 'mode operasional', 'kunci otomatis'],
        // Takes the place of mode_operasional once the business is linked. Unlike that row it sits
        // in the device group, which the kitchen door shows too, so menu.pengaturan is tested to
        // keep it away from an owner there.
        shown: ({ menu, role, tersambung }) => menu.pengaturan && role === 'owner' && tersambung,
        icon: 'TabletSmartphone',
      },
    ],
  },
  tables: {
    path: '/admin/tables',
    title: ({ labels }) => `Kelola ${labels.table}`,
    icon: 'Armchair',
    signposts: ['kelola meja', 'pengaturan meja'],
    right: { permission: 'can_access_outlet_settings' },
    menu: {
      id: 'kelola_meja',
      group: 'pengaturan',
      // Lower case because the word stands within a phrase: 'Meja' gives 'Tambah dan atur meja'.
      detail: ({ labels }) => `Tambah dan atur ${labels.table.toLowerCase()}`,
      words: ['denah'],
      // Needs the outlet permission, tables in use and no link. In a linked business the row
      // kelola_usaha names tables in its detail instead.
      shown: (facts) => mayChangeOutlet(facts) && facts.fiturMeja && !facts.tersambung,
    },
  },
  arenaSettings: {
    path: '/admin/arena-pengaturan',
    title: 'Pengaturan Arena',
    icon: 'Gamepad2',
    right: { roles: ['owner'], otherwise: 'arena' },
    menu: {
      id: 'pengaturan_arena',
      group: 'pengaturan',
      detail: 'Tarif, paket dan meja main. Dibuka di dashboard.',
      words: ['tarif', 'paket', 'arena'],
      // Unlike the owner's other rows in this group, this one needs the link, as its settings open
      // in the dashboard. It can do without a menu test, since the kitchen door leaves the
      // settings group out.
      shown: ({ role, arena, tersambung }) => role === 'owner' && arena && tersambung,
    },
  },
  masterData: {
    path: '/admin/master-data',
    title: 'Master Data',
    icon: 'Database',
    right: { permission: 'can_access_outlet_settings' },
    menu: {
      id: 'master_data',
      group: 'pengaturan',
      detail: 'Metode bayar, pecahan uang dan stasiun dapur',
      words: ['metode bayar', 'pecahan', 'stasiun'],
      shown: mayChangeOutlet,
    },
  },

  printers: {
    path: '/settings/printers',
    title: 'Printer dan Struk',
    icon: 'Printer',
    signposts: [
      'pengaturan printer',
      'printer dan struk',
      'menu printer',
      'printer kasir belum',
      'belum diatur di perangkat ini',
    ],
    right: { permission: 'can_access_outlet_settings' },
    menu: {
      id: 'printer',
      group: 'perangkat',
      detail: 'Sambung printer dan uji cetak',
      words: ['printer', 'struk', 'cetak', 'bluetooth'],
      shown: mayChangeOutlet,
    },
  },
  receiptLook: {
    path: '/settings/receipt-branding',
    title: 'Tampilan Struk',
    right: { permission: 'can_access_outlet_settings' },
  },
  connection: {
    path: '/settings/connection',
    title: 'Koneksi Server',
    icon: 'RefreshCw',
    signposts: [
      'koneksi sync',
      'koneksi server',
      'belum tersambung ke pusat',
      'belum terhubung ke pusat',
      'belum didaftarkan ke pusat',
    ],
    right: { roles: SUPERIORS },
    menu: {
      id: 'koneksi_sync',
      group: 'perangkat',
      label: 'Koneksi Sync',
      detail: 'Sambungan ke pusat dan sinkron',
      words: ['sinkron', 'sync', 'internet', 'server', 'offline'],
      // menu.pengaturan alone would also let in a cashier who has the audit permission, so the
      // role is tested too.
      shown: ({ menu, role }) => menu.pengaturan && isOwnerOrManager(role),
    },
  },
  backup: {
    path: '/admin/backup',
    title: 'Backup & Restore',
    icon: 'DatabaseBackup',
    signposts: ['menu backup & restore', 'sandi cadangan belum disetel'],
    right: { permission: 'can_access_outlet_settings' },
    menu: {
      id: 'backup',
      group: 'perangkat',
      detail: 'Cadangan data di tablet',
      words: ['cadangan', 'pulihkan'],
      shown: mayChangeOutlet,
    },
  },
  account: {
    path: '/settings/account',
    title: 'Akun Saya',
    icon: 'CircleUserRound',
    right: {},
    menu: {
      id: 'akun',
      group: 'perangkat',
      detail: 'Nama, sandi dan PIN',
      words: ['pin', 'password', 'sandi', 'ganti pin'],
      // Follows the flag of the settings, so it is absent at the kitchen door and for a cashier
      // with neither the outlet nor the audit permission.
      shown: ({ menu }) => menu.pengaturan,
    },
  },
  about: {
    path: '/settings/tentang',
    title: 'Tentang & Pembaruan',
    icon: 'Info',
    right: 'anybody',
    menu: {
      id: 'tentang',
      group: 'perangkat',
      detail: 'Versi aplikasi dan cek pembaruan',
      words: ['versi', 'update', 'perbarui'],
      // Asks nothing of the person, so the device group has at least this row at either door and
      // buildMenuCatalogue doesn't drop it as empty.
      shown: () => true,
    },
  },
} as const satisfies Record<string, ScreenDefinition>;

/**
 * Taken from the table's keys, so a new screen joins the type by being entered. satisfies checks
 * the rows without widening their literal types, on which the types below depend.
 */
export type ScreenId = keyof typeof SCREENS;

/**
 * The union of all rows of the table; Entered is then that of their menus, whether single or in
 * lists.
 */
type Listed = (typeof SCREENS)[ScreenId];
type Entered = Extract<Listed, { menu: unknown }>['menu'];
/**
 * Gathers the icon names of screens, of single menu rows and of rows in lists. An icon used in the
 * table for the first time thereby enters the union by itself.
 */
export type ScreenIcon = Extract<
  Listed | Exclude<Entered, readonly unknown[]> | Extract<Entered, readonly unknown[]>[number],
  { icon: string }
>['icon'];

/** The row that an address names, such as the opened price level. */
type RowOf<Path extends string> = Path extends `${string}/:${string}` ? [rowId: string] : [];

/**
 * For a screen named literally, the compiler wants the row id where the path has a placeholder and
 * refuses one elsewhere. For an id of the general type ScreenId it may be left out, and the
 * placeholder then stays in the result.
 */
export function pathOf<Id extends ScreenId>(
  screen: Id,
  ...[rowId]: RowOf<(typeof SCREENS)[Id]['path']>
): string {
  const { path } = SCREENS[screen];
  // Encoding keeps a row id within one part of the address: 'vip / 2' becomes 'vip%20%2F%202'. It
  // also turns a dollar sign, which replace could read as a pattern, into '%24'.
  return rowId === undefined ? path : path.replace(/:\w+/, encodeURIComponent(rowId));
}

/** The screen at an address, whatever row that names. */
export function screenAt(path: string): ScreenId | undefined {
  // Trailing slashes don't count. A query would stay attached to the last part and spoil the
  // comparison, so the path has to come without one.
  const parts = path.replace(/\/+$/, '').split('/');
  // The first match in table order wins. A fixed address with as many parts as a pattern has to be
  // entered above it, as '/admin/staff/new' would before '/admin/staff/:id'.
  return (Object.keys(SCREENS) as ScreenId[]).find((id) => {
    // '/admin/staff/12' splits into four parts, the first one empty, and fits '/admin/staff/:id';
    // '/admin/staff' has three and can't.
    const pattern = SCREENS[id].path.split('/');
    return (
      pattern.length === parts.length &&
      pattern.every((part, place) => part === parts[place] || part.startsWith(':'))
    );
  });
}

/** What stands above the screen. Those that open before anybody signs in have fixed titles. */
export function titleOf(screen: ScreenId, facts: ScreenFacts | null): string {
  // A title that is a function can't be worked out before there are facts, and an empty string is
  // given then.
  const { title } = SCREENS[screen];
  if (typeof title === 'string') return title;
  return facts ? title(facts) : '';
}

/** How menus call the screen, and what one does there. */
export function menuTextOf(screen: ScreenId, facts: ScreenFacts): { label: string; detail: string } {
  // The annotation widens the row to the general shape, so that menu can be read, and defaulted,
  // on screens that have none.
  const { menu = [] }: ScreenDefinition = SCREENS[screen];
  // One with a query opens a page beyond the screen, and is called after that.
  const entry = [menu].flat().find(({ query }) => !query);
  // For businessDashboard the search above passes over the two rows with a query and finds
  // kelola_usaha, which has no label and so falls back on the title. A screen without rows, such
  // as openShift, gives its title and an empty detail.
  return {
    label: entry?.label ? wordsOf(entry.label, facts) : titleOf(screen, facts),
    detail: entry ? wordsOf(entry.detail, facts) : '',
  };
}

/**
 * Functions are run at each call, so the wording follows a changed link or label without the table
 * being touched.
 */
export function wordsOf(words: Words, facts: ScreenFacts): string {
  return typeof words === 'string' ? words : words(facts);
}

/**
 * pengaturan is true for superiors even without the outlet permission, so that is tested as well:
 * a manager who lacks it sees no printer row. The menu flag in turn keeps these rows from the
 * kitchen door.
 */
function mayChangeOutlet({ menu, holds }: ScreenFacts): boolean {
  return menu.pengaturan && holds('can_access_outlet_settings');
}

/** The owner of a business that no dashboard looks after. */
function isOwnerAlone({ role, tersambung }: ScreenFacts): boolean {
  // An owner whose business is linked gets kelola_usaha in place of these rows. The kitchen door
  // needs no test here, as the rows that use this are in the settings group, which isn't shown
  // there.
  return role === 'owner' && !tersambung;
}
