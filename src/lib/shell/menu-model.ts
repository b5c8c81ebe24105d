/*
 * Works out from role, permissions, shop features and the door used which areas a person is
 * offered. buildMenuModel gives one of two results: a short menu for the kitchen station, or the
 * ordinary one, in which the areas have their own conditions. backRouteForScreen then reads such a
 * result, and mayUseCarWash is exported so that the car wash rule can be asked for by itself.
 */
import { isKitchenStationEntry } from './business-types';
import { isOwnerOrManager, type PermissionFlag } from '@/lib/people/hak-akses';
import { pathOf } from '@/lib/shell/screens';

export type PermissionTest = (flag: PermissionFlag) => boolean;

/** Which areas of the app a signed-in person may reach. */
export interface RoleMenu {
  /**
   * True only in the kitchen door's menu, and the flag by which tiles, catalogue and back arrow
   * recognise it.
   */
  stasiunDapur: boolean;
  pos: boolean;
  riwayat: boolean;
  denah: boolean;
  reservasi: boolean;
  layarDapur: boolean;
  antrean: boolean;
  cuci: boolean;
  shift: boolean;
  dashboard: boolean;
  laporan: boolean;
  laporanLanjutan: boolean;
  kelolaMenu: boolean;
  priceLevel: boolean;
  promo: boolean;
  biaya: boolean;
  piutang: boolean;
  labelPiutang: string;
  mitraPengantaran: boolean;
  inventori: boolean;
  absensi: boolean;
  produksi: boolean;
  staf: boolean;
  loyalty: boolean;
  reservasiAdmin: boolean;
  /**
   * Opens on the audit permission alone, so rows about settings need further tests of their own.
   */
  pengaturan: boolean;
}

export interface MenuFeatures {
  table: boolean;
  reservation: boolean;
  kitchen: boolean;
  cuci: boolean;
  priceLevel: boolean;
  promo: boolean;
  materialInventory: boolean;
  /** Some product is goods, which are counted whatever kind of business this is. */
  countsGoods: boolean;
}

/**
 * The kitchen station's menu is spread over this, so an area added to RoleMenu stays closed there
 * until it is opened by name.
 */
const NOTHING: RoleMenu = {
  stasiunDapur: false,
  pos: false,
  riwayat: false,
  denah: false,
  reservasi: false,
  layarDapur: false,
  antrean: false,
  cuci: false,
  shift: false,
  dashboard: false,
  laporan: false,
  laporanLanjutan: false,
  kelolaMenu: false,
  priceLevel: false,
  promo: false,
  biaya: false,
  piutang: false,
  labelPiutang: 'Piutang Pelanggan',
  mitraPengantaran: false,
  inventori: false,
  absensi: false,
  produksi: false,
  staf: false,
  loyalty: false,
  reservasiAdmin: false,
  pengaturan: false,
};

export function buildMenuModel(
  role: string,
  holds: PermissionTest,
  entry: string | null,
  features: MenuFeatures,
): RoleMenu {
  // Production needs tracked materials, while the stock area also opens for goods: with
  // materialInventory off and countsGoods on, inventori is true and produksi false.
  const mayStock = holds('can_input_stock_mutation');
  const stocks = mayStock && features.materialInventory;
  // Comes before any role is looked at, so an owner at this door gets the same short menu. With
  // the kitchen feature off, the tests expect the ordinary menu even for this entry.
  if (isKitchenStationEntry(entry, features.kitchen)) {
    return { ...NOTHING, stasiunDapur: true, layarDapur: true, absensi: true, produksi: stocks };
  }
  const superior = isOwnerOrManager(role);
  const waiter = role === 'waiter';
  return {
    stasiunDapur: false,
    pos: true,
    riwayat: !waiter || holds('can_settle_payment') || holds('can_reprint'),
    denah: features.table,
    reservasi: features.reservation,
    layarDapur: features.kitchen,
    antrean: !features.kitchen,
    cuci: features.cuci && mayUseCarWash(role, holds),
    shift: !waiter || holds('can_settle_payment') || holds('can_close_shift'),
    dashboard: superior,
    laporan: holds('can_view_sales_report'),
    laporanLanjutan: superior && holds('can_view_sales_report'),
    kelolaMenu: holds('can_add_edit_menu'),
    priceLevel: holds('can_add_edit_menu') && features.priceLevel,
    promo: holds('can_manage_promo') && features.promo,
    biaya: superior && holds('can_view_profit_report'),
    piutang: superior || role === 'cashier',
    labelPiutang: superior ? 'Piutang & Hutang' : 'Piutang Pelanggan',
    mitraPengantaran: superior,
    inventori: stocks || (mayStock && features.countsGoods),
    absensi: true,
    produksi: stocks && superior,
    staf: holds('can_manage_staff'),
    loyalty: superior,
    reservasiAdmin: superior && features.reservation && holds('can_view_sales_report'),
    pengaturan: superior || holds('can_access_outlet_settings') || holds('can_view_audit_log'),
  };
}

/** Where the arrow of an admin screen leads: home, seen from who came in how. */
export function backRouteForScreen(screen: 'absensi' | 'lain', menu: RoleMenu): string {
  // The kitchen comes first, since its menu has neither cashier nor dashboard. After that,
  // attendance leads superiors back to the dashboard, and other screens lead to stock if the
  // person has it.
  if (menu.stasiunDapur) return pathOf('kitchen');
  if (screen === 'absensi') return menu.dashboard ? pathOf('dashboard') : pathOf('cashier');
  return menu.inventori ? pathOf('stock') : pathOf('cashier');
}

export function mayUseCarWash(role: string, holds: PermissionTest): boolean {
  // A manager isn't let in by role here, only by one of the two permissions.
  return role === 'owner' || holds('can_take_order') || holds('can_settle_payment');
}
