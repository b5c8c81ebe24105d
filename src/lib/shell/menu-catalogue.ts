import { isOwnerOrManager, type Role } from '@/lib/people/hak-akses';
import type { PermissionTest, RoleMenu } from './menu-model';

export interface MenuEntry {
  id: string;
  label: string;
  ket: string;
  jalur: string;
  /** Other words that people look for it by. */
  kata: string[];
}

export interface MenuGroup {
  id: string;
  judul: string;
  butir: MenuEntry[];
}

export interface CatalogueInput {
  menu: RoleMenu;
  role: Role | null;
  holds: PermissionTest;
  /** Linked to the central server, whose dashboard then owns most settings. */
  tersambung: boolean;
  arena: boolean;
  layarMeja: boolean;
  fiturMeja: boolean;
  labels: { kitchen: string; table: string; products: string; material: string; arena: string };
}

type Row = [shown: boolean, id: string, label: string, ket: string, jalur: string, ...kata: string[]];

/** Every screen that the person may open, by area. */
export function buildMenuCatalogue(input: CatalogueInput): MenuGroup[] {
  const { menu } = input;
  const about: Row = [
    true,
    'tentang',
    'Tentang & Pembaruan',
    'Versi aplikasi dan cek pembaruan',
    '/settings/tentang',
    'versi',
    'update',
    'perbarui',
  ];
  if (menu.stasiunDapur) {
    return groups([
      ['dapur', 'Dapur', [kitchenRow(input), productionRow(menu), attendanceRow(menu)]],
      ['perangkat', 'Perangkat ini', [about]],
    ]);
  }
  return groups([
    ['jualan', 'Jualan', sellingRows(input)],
    ['menu_stok', 'Menu dan stok', stockRows(input)],
    ['uang', 'Uang dan laporan', moneyRows(input)],
    ['orang', 'Orang', peopleRows(input)],
    ['pengaturan', 'Pengaturan usaha', menu.pengaturan ? businessRows(input) : []],
    ['perangkat', 'Perangkat ini', [...deviceRows(input), about]],
  ]);
}

/** Entries in which every word of the search occurs, whatever its accents and letter case. */
export function filterMenuCatalogue(catalogue: MenuGroup[], search: string): MenuGroup[] {
  const words = plain(search).split(' ').filter(Boolean);
  if (words.length === 0) return catalogue;
  return catalogue
    .map((group) => ({
      ...group,
      butir: group.butir.filter((entry) => {
        const text = plain([entry.label, entry.ket, group.judul, ...entry.kata].join(' '));
        return words.every((word) => text.includes(word));
      }),
    }))
    .filter((group) => group.butir.length > 0);
}

function sellingRows(input: CatalogueInput): Row[] {
  const { menu, tersambung, arena, layarMeja, labels } = input;
  const web = menu.dashboard && tersambung && arena;
  return [
    [menu.pos, 'kasir', 'Kasir', 'Mulai jualan', '/pos', 'kasir pos', 'pos', 'jual'],
    kitchenRow(input),
    [menu.antrean && menu.pos, 'antrean', 'Antrean', 'Pesanan masuk yang belum dibuat', '/kasir/antrean'],
    [
      menu.pos,
      'open_bill',
      'Open Bill',
      'Bill yang dibayar nanti',
      '/kasir/open-bill',
      'tagihan',
      'bayar nanti',
    ],
    [menu.denah, 'denah', `Denah ${labels.table}`, `${labels.table} tetap dan tagihannya`, '/kasir/tables'],
    [
      menu.pos && layarMeja,
      'layar_meja',
      labels.arena,
      'Timer, tarif dan antrean main',
      '/kasir/arena',
      'layar meja arena',
      'arena',
      'billiard',
    ],
    [
      menu.cuci,
      'cuci',
      'Car Wash',
      'Antrean cuci, kendaraan masuk dan ambil',
      '/kasir/cuci',
      'cuci',
      'kendaraan',
    ],
    [
      web,
      'turnamen',
      'Turnamen',
      'Dibuka di dashboard',
      '/kelola-usaha?ke=%2Fapp%2Farena%2Fturnamen',
      'bagan',
    ],
    [web, 'skor_meja', 'Skor Meja', 'Dibuka di dashboard', '/kelola-usaha?ke=%2Fapp%2Farena%2Fskor', 'skor'],
    [menu.reservasi, 'reservasi', 'Reservasi', 'Pesan tempat dan DP', '/kasir/reservations', 'booking'],
    [
      menu.reservasiAdmin && !menu.reservasi,
      'reservasi_admin',
      'Reservasi',
      'Semua reservasi',
      '/admin/reservations',
      'booking',
    ],
    [
      menu.riwayat,
      'riwayat',
      'Riwayat Transaksi',
      'Cetak ulang dan retur',
      '/kasir/history',
      'nota',
      'struk',
      'retur',
      'riwayat nota',
    ],
    [
      menu.shift,
      'shift',
      'Shift dan Kas',
      'Buka shift, catat kas, tutup shift',
      '/shift',
      'buka shift',
      'tutup shift',
      'mutasi kas',
      'kas masuk',
      'kas keluar',
      'laci',
      'setoran',
    ],
  ];
}

function stockRows({ menu, holds, labels }: CatalogueInput): Row[] {
  return [
    [
      menu.kelolaMenu,
      'menu',
      labels.products,
      'Produk, kategori dan harga',
      '/admin/menu',
      'kelola menu',
      'kelola produk',
      'kategori',
      'harga',
      'habis',
    ],
    [
      menu.priceLevel,
      'harga_khusus',
      'Harga Khusus',
      'Harga member, grosir dan mitra',
      '/admin/price-levels',
      'price level',
      'level harga',
    ],
    [menu.promo, 'promo', 'Promo', 'Diskon dan voucher', '/admin/promo', 'voucher', 'diskon'],
    [
      menu.inventori,
      'stok',
      'Stok',
      `${labels.material}, pembelian dan opname`,
      '/admin/inventory',
      'inventori',
      'bahan baku',
      'opname',
      'pembelian',
    ],
    productionRow(menu),
    [
      menu.pengaturan && holds('can_access_outlet_settings'),
      'outlet_transfer',
      'Outlet dan Transfer Stok',
      'Kirim stok antar outlet',
      '/admin/outlets',
      'transfer',
      'cabang',
    ],
  ];
}

function moneyRows({ menu, holds }: CatalogueInput): Row[] {
  const both = menu.labelPiutang === 'Piutang & Hutang';
  return [
    [
      menu.dashboard,
      'dashboard',
      'Dashboard',
      'Ringkasan penjualan di tablet ini',
      '/admin/dashboard',
      'omzet',
      'hari ini',
      'ringkasan',
    ],
    [
      menu.laporan,
      'laporan',
      'Laporan',
      'Penjualan, laba, shift dan pajak',
      '/admin/reports',
      'laporan shift',
      'audit log',
      'laba',
    ],
    [
      menu.laporanLanjutan && !menu.laporan,
      'laporan_lanjutan',
      'Laporan Lanjutan',
      'Analisis penjualan',
      '/admin/reports-advanced',
    ],
    [
      menu.biaya,
      'belanja',
      'Belanja',
      'Biaya harian, masuk ke Buku Kas di dashboard',
      '/admin/expenses',
      'biaya operasional',
      'biaya',
      'pengeluaran',
      'sewa',
      'gaji',
      'listrik',
    ],
    [
      menu.piutang,
      'piutang',
      menu.labelPiutang,
      both ? 'Bon pelanggan dan hutang pemasok' : 'Bon pelanggan',
      '/admin/receivables',
      'bon',
      'kasbon',
      'hutang',
    ],
    [
      menu.pengaturan && holds('can_view_audit_log') && !menu.laporan,
      'audit_log',
      'Audit Log',
      'Jejak perubahan',
      '/admin/audit-log',
    ],
  ];
}

function peopleRows({ menu }: CatalogueInput): Row[] {
  return [
    [
      menu.piutang,
      'pelanggan',
      'Pelanggan',
      'Kode pribadi, nomor HP dan bon',
      '/admin/customers',
      'customer',
    ],
    [
      menu.loyalty,
      'member_poin',
      'Member & Poin',
      'Poin dan tingkat member',
      '/admin/loyalty/members',
      'loyalty',
      'program loyalty',
      'member',
    ],
    [
      menu.staf,
      'karyawan',
      'Karyawan',
      'Akun dan hak akses',
      '/admin/staff',
      'staf',
      'staff',
      'manajemen staf',
      'pin',
      'hak akses',
    ],
    attendanceRow(menu),
    [
      menu.mitraPengantaran,
      'mitra',
      'Mitra Pengantaran',
      'GoFood, GrabFood dan kurir',
      '/admin/delivery-partners',
      'gofood',
      'grabfood',
      'shopeefood',
      'ojol',
    ],
  ];
}

function businessRows({ menu, role, holds, tersambung, arena, fiturMeja, labels }: CatalogueInput): Row[] {
  const own = role === 'owner' && !tersambung;
  const table = labels.table;
  return [
    [
      menu.dashboard && tersambung,
      'kelola_usaha',
      'Kelola usaha',
      'Outlet, pajak, struk, meja dan Arena. Dibuka di dashboard tanpa login lagi.',
      '/kelola-usaha',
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
    [
      own,
      'pengaturan_outlet',
      'Pengaturan Outlet',
      'Nama, pajak, service dan pembulatan',
      '/admin/outlet-settings',
      'pajak',
      'service',
      'struk',
      'metode bayar',
      'qris',
    ],
    [
      own,
      'jenis_usaha',
      'Jenis Usaha & Fitur',
      'Fitur yang dipakai usaha ini',
      '/admin/business-features',
      'fitur',
      'dapur',
      'meja',
      'resep',
    ],
    [
      own,
      'mode_operasional',
      'Mode Operasional',
      'Mode pesanan, aturan kasir dan kunci otomatis',
      '/admin/operational-mode',
      'mode pesanan',
      'dine in',
      'takeaway',
      'kunci otomatis',
    ],
    [
      holds('can_access_outlet_settings') && fiturMeja && !tersambung,
      'kelola_meja',
      `Kelola ${table}`,
      `Tambah dan atur ${table.toLowerCase()}`,
      '/admin/tables',
      'denah',
    ],
    [
      role === 'owner' && arena && tersambung,
      'pengaturan_arena',
      'Pengaturan Arena',
      'Tarif, paket dan meja main. Dibuka di dashboard.',
      '/admin/arena-pengaturan',
      'tarif',
      'paket',
      'arena',
    ],
    [
      holds('can_access_outlet_settings'),
      'master_data',
      'Master Data',
      'Metode bayar, pecahan uang dan stasiun dapur',
      '/admin/master-data',
      'metode bayar',
      'pecahan',
      'stasiun',
    ],
  ];
}

function deviceRows({ menu, role, holds, tersambung }: CatalogueInput): Row[] {
  const settings = menu.pengaturan;
  const outlet = settings && holds('can_access_outlet_settings');
  return [
    [
      settings && role === 'owner' && tersambung,
      'pengaturan_perangkat',
      'Pengaturan Perangkat',
      'Nama perangkat, mode bawaan, kunci otomatis',
      '/admin/operational-mode',
      'tablet ini',
      'mode operasional',
      'kunci otomatis',
    ],
    [
      outlet,
      'printer',
      'Printer dan Struk',
      'Sambung printer dan uji cetak',
      '/settings/printers',
      'printer',
      'struk',
      'cetak',
      'bluetooth',
    ],
    [
      settings && isOwnerOrManager(role),
      'koneksi_sync',
      'Koneksi Sync',
      'Sambungan ke pusat dan sinkron',
      '/settings/connection',
      'sinkron',
      'sync',
      'internet',
      'server',
      'offline',
    ],
    [
      outlet,
      'backup',
      'Backup & Restore',
      'Cadangan data di tablet',
      '/admin/backup',
      'cadangan',
      'pulihkan',
    ],
    [
      settings,
      'akun',
      'Akun Saya',
      'Nama, sandi dan PIN',
      '/settings/account',
      'pin',
      'password',
      'sandi',
      'ganti pin',
    ],
  ];
}

function kitchenRow({ menu, labels }: CatalogueInput): Row {
  return [
    menu.layarDapur,
    'dapur',
    labels.kitchen,
    'Pesanan yang harus dibuat',
    '/kasir/kds',
    'dapur display',
    'kds',
  ];
}

function productionRow(menu: RoleMenu): Row {
  return [menu.produksi, 'produksi', 'Produksi', 'Catat hasil produksi', '/admin/production'];
}

function attendanceRow(menu: RoleMenu): Row {
  return [menu.absensi, 'absensi', 'Absensi', 'Masuk dan pulang kerja', '/admin/attendance'];
}

function groups(all: [id: string, judul: string, rows: Row[]][]): MenuGroup[] {
  return all
    .map(([id, judul, rows]) => ({
      id,
      judul,
      butir: rows.flatMap(([shown, entryId, label, ket, jalur, ...kata]) =>
        shown ? [{ id: entryId, label, ket, jalur, kata }] : [],
      ),
    }))
    .filter((group) => group.butir.length > 0);
}

function plain(text: string): string {
  return text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();
}
