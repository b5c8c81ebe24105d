/*
 * Checks the menu model together with what is built from it: home tiles, bottom bar, menu search,
 * addresses and the links in messages. The tables describe a person, whom menuOf turns into a
 * permission test and a menu; factsOf adds what the screen table asks for beyond that. Results are
 * often joined into strings of ids, so order counts as much as presence.
 */
import { expect, test } from 'vitest';
import { bottomBarItems } from './bottom-bar';
import type { PermissionFlag, Role } from '@/lib/people/hak-akses';
import { buildHomeTiles } from './home-tiles';
import { buildMenuCatalogue, filterMenuCatalogue } from './menu-catalogue';
import { buildMenuModel, type MenuFeatures } from './menu-model';
import { menuTextOf, pathOf, screenAt, SCREENS, type ScreenId } from './screens';
import { mayOpen, pathNamedIn, screensNamedIn } from './way-on';

/**
 * A shop with tables and a kitchen but no car wash. A person's features are spread over these, so
 * a case names only what differs.
 */
const FEATURES: MenuFeatures = {
  table: true,
  reservation: true,
  kitchen: true,
  cuci: false,
  priceLevel: true,
  promo: true,
  materialInventory: true,
  countsGoods: false,
};

interface Person {
  role: Role;
  flags?: PermissionFlag[];
  entry?: 'dapur' | 'kasir';
  /**
   * Reaches the tiles and the bottom bar only; factsOf sets arena to true whatever is given here.
   */
  arena?: boolean;
  features?: Partial<MenuFeatures>;
}

function menuOf({ role, flags = [], entry = 'kasir', features }: Person) {
  // The owner passes every permission; others hold just the flags listed.
  const holds = (flag: PermissionFlag) => role === 'owner' || flags.includes(flag);
  return { holds, menu: buildMenuModel(role, holds, entry, { ...FEATURES, ...features }) };
}

// The first two cases fill all eight places: there ARENA or CUCI counts double and leaves no room
// for stok. The kitchen door gives no tiles at all, but with the kitchen feature off the same door
// gives the ordinary menu.
test.each<[string, Person, string, string]>([
  [
    'an owner with a billiard hall and a car wash',
    { role: 'owner', arena: true, features: { cuci: true } },
    'ARENA cuci kasir tagihan pesanan hari_ini kelola_usaha',
    'beranda kasir arena open_bill cuci dapur semua',
  ],
  [
    'an owner with a car wash and tables',
    { role: 'owner', features: { cuci: true } },
    'CUCI kasir tagihan meja pesanan hari_ini kelola_usaha',
    'beranda kasir meja open_bill cuci dapur semua',
  ],
  [
    'a cashier without a kitchen screen',
    { role: 'cashier', features: { kitchen: false } },
    'kasir tagihan meja antrean riwayat shift absensi',
    'beranda kasir meja open_bill antrean semua',
  ],
  [
    'a waiter who takes no money',
    { role: 'waiter' },
    'kasir tagihan meja pesanan absensi',
    'beranda kasir meja open_bill dapur semua',
  ],
  [
    'whoever came through the kitchen door',
    { role: 'cashier', entry: 'dapur', flags: ['can_input_stock_mutation'] },
    '',
    'dapur produksi absensi semua',
  ],
  [
    'the kitchen door of a shop that has no kitchen',
    { role: 'waiter', entry: 'dapur', features: { kitchen: false, table: false } },
    'kasir tagihan antrean absensi',
    'beranda kasir open_bill antrean semua',
  ],
])('%s sees these tiles, wide ones in capitals, and this bar', (_, person, tiles, bar) => {
  const { menu } = menuOf(person);
  const { role, arena = false } = person;
  const shown = buildHomeTiles({ menu, role, arena, shiftTerbuka: false });
  // Capitals stand for lebar, so one string checks choice, order and width.
  expect(shown.map(({ id, lebar }) => (lebar ? id.toUpperCase() : id)).join(' ')).toBe(tiles);
  expect(
    bottomBarItems({ menu, arena })
      .map(({ id }) => id)
      .join(' '),
  ).toBe(bar);
});

/**
 * Arena and table facts are on for everybody here, so a row that is missing is missing because of
 * the person, the features or the link.
 */
const factsOf = (person: Person, tersambung: boolean) => {
  const { menu, holds } = menuOf(person);
  const labels = {
    kitchen: 'Dapur',
    table: 'Meja',
    products: 'Menu',
    material: 'Bahan',
    arena: 'Layar Meja',
  };
  const role = person.role;
  return { menu, holds, role, tersambung, arena: true, layarMeja: true, fiturMeja: true, labels };
};

const found = (person: Person, search: string, tersambung = false) => {
  const groups = filterMenuCatalogue(buildMenuCatalogue(factsOf(person, tersambung)), search);
  return groups.flatMap(({ butir }) => butir.map(({ id }) => id)).join(' ');
};

// 'Shift' also finds laporan, whose detail mentions it. A manager finds no printer without the
// outlet permission, and 'opname' needs a shop that tracks materials or counts goods. Linking
// moves the settings: 'mode operasional' then leads to pengaturan_perangkat through its extra
// words.
test.each<[search: string, person: Person, linked: boolean, entries: string]>([
  ['Shift', { role: 'owner' }, false, 'shift laporan'],
  ['  PRÍNTER!', { role: 'owner' }, false, 'printer'],
  ['printer', { role: 'manager' }, false, ''],
  [
    'pengaturan usaha',
    { role: 'owner' },
    false,
    'pengaturan_outlet jenis_usaha mode_operasional kelola_meja master_data',
  ],
  ['pengaturan usaha', { role: 'owner' }, true, 'kelola_usaha pengaturan_arena master_data'],
  ['opname', { role: 'owner', features: { materialInventory: false } }, false, ''],
  ['opname', { role: 'owner', features: { materialInventory: false, countsGoods: true } }, false, 'stok'],
  ['mode operasional', { role: 'owner' }, true, 'pengaturan_perangkat'],
  ['audit log', { role: 'cashier', flags: ['can_view_audit_log'] }, false, 'audit_log'],
])('"%s" finds what the person may open', (search, person, linked, entries) => {
  expect(found(person, search, linked)).toBe(entries);
});

test('every screen is found at its own address, whatever row that names', () => {
  const screens = Object.keys(SCREENS) as ScreenId[];
  // pathOf leaves the placeholder in place when no row is given, and the 7 takes its position.
  // Comparing whole lists shows that no address is claimed by an earlier screen.
  expect(screens.map((id) => screenAt(pathOf(id).replace(/:\w+/, '7')))).toEqual(screens);
  // The slash within the row id is encoded and the trailing one ignored, so the address keeps the
  // number of parts that the pattern has.
  expect(screenAt(`${pathOf('priceLevel', 'vip / 2')}/`)).toBe('priceLevel');
  expect(screenAt('/tidak-ada')).toBeUndefined();
});

test('tiles and the bottom bar call a screen as the menu does', () => {
  // Both states matter, because deviceSettings changes its title with the link.
  for (const linked of [true, false]) {
    const facts = factsOf({ role: 'owner', features: { cuci: true } }, linked);
    const entries = buildMenuCatalogue(facts).flatMap(({ butir }) => butir);
    // Rows with a query name a page beyond the screen, so their label isn't the screen's.
    const called = entries
      .filter(({ jalur }) => !jalur.includes('?'))
      .map(({ label, jalur }) => [jalur, label]);
    expect(called.map(([path]) => [path, menuTextOf(screenAt(path!)!, facts).label])).toEqual(called);
  }
});

test('whoever is sent to one of several tabs finds it open', () => {
  const message = 'Buat nota baru atau batalkan dari menu Reservasi, tab Pesanan DP.';
  // The tabs entry 'tab pesanan dp' gives 'pesanan'; without such words in the message the address
  // stays bare.
  expect(pathNamedIn(message, 'cashierReservations')).toBe('/kasir/reservations?tab=pesanan');
  expect(pathNamedIn('Lihat di menu Reservasi.', 'cashierReservations')).toBe('/kasir/reservations');
});

test.each<[message: string, person: Person, linked: boolean, screen?: ScreenId]>([
  [
    'Perangkat ini ditolak pusat. Sambungkan ulang lewat menu Koneksi Sync.',
    { role: 'owner' },
    true,
    'connection',
  ],
  ['Printer kasir belum diatur. Atur dulu di Pengaturan Printer.', { role: 'owner' }, false, 'printers'],
  ['Printer kasir belum diatur. Atur dulu di Pengaturan Printer.', { role: 'cashier' }, false],
  ['Mengembalikan DP tunai butuh shift. Buka shift dulu.', { role: 'cashier' }, false, 'openShift'],
  [
    '1× Teh untuk Ratna ditambah di sini. Masukkan lagi supaya ikut ditagih.',
    { role: 'cashier' },
    false,
    'cashier',
  ],
  // Where the business is looked after decides which of two places has it.
  [
    'Aktifkan di dashboard menu Pengaturan atau di halaman Fitur Usaha.',
    { role: 'owner' },
    true,
    'businessDashboard',
  ],
  [
    'Aktifkan di dashboard menu Pengaturan atau di halaman Fitur Usaha.',
    { role: 'owner' },
    false,
    'businessFeatures',
  ],
  ['Sandi dashboard salah.', { role: 'owner' }, true],
])('"%s" leads on', (message, person, linked, screen) => {
  // Of the screens that a message names, the first that the person may open counts. A cashier gets
  // no link to the printers, and 'Sandi dashboard' must not match the signpost 'di dashboard',
  // though its letters contain it.
  const facts = factsOf(person, linked);
  expect(screensNamedIn(message).find((id) => mayOpen(id, facts))).toBe(screen);
});
