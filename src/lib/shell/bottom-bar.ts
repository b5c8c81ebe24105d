/*
 * Chooses the bottom bar's items from the role's menu and the arena switch, and decides from the
 * route whether the bar shows and which item is active. Every path comes from pathOf, so items and
 * routes can be compared as text.
 */
import type { RoleMenu } from './menu-model';
import { pathOf, type ScreenId } from './screens';

export const BAR_SCREENS = {
  beranda: 'home',
  kasir: 'cashier',
  arena: 'arena',
  meja: 'floorPlan',
  open_bill: 'openBills',
  cuci: 'carWash',
  antrean: 'kitchenQueue',
  dapur: 'kitchen',
  produksi: 'production',
  absensi: 'attendance',
  semua: 'allMenus',
} as const satisfies Record<string, ScreenId>;
export type BarItemId = keyof typeof BAR_SCREENS;

export interface BarItem {
  id: BarItemId;
  jalur: string;
}

const WITHOUT_BAR = [pathOf('connectTablet'), pathOf('login'), pathOf('defaultCredentials')];

export function bottomBarItems({ menu, arena }: { menu: RoleMenu | null; arena: boolean }): BarItem[] {
  if (!menu) return [];
  // A cashier with the queue gets that instead of the kitchen screen; likewise the arena takes the
  // place of the tables.
  const queue = menu.pos && menu.antrean;
  const shown: [boolean, BarItemId][] = menu.stasiunDapur
    ? [
        [menu.layarDapur, 'dapur'],
        [menu.produksi, 'produksi'],
        [menu.absensi, 'absensi'],
        [true, 'semua'],
      ]
    : [
        [true, 'beranda'],
        [menu.pos, 'kasir'],
        [arena && menu.pos, 'arena'],
        [!(arena && menu.pos) && menu.denah, 'meja'],
        [menu.pos, 'open_bill'],
        [menu.cuci, 'cuci'],
        [queue, 'antrean'],
        [!queue && menu.layarDapur, 'dapur'],
        [true, 'semua'],
      ];
  return shown.flatMap(([visible, id]) => (visible ? [{ id, jalur: pathOf(BAR_SCREENS[id]) }] : []));
}

export function shouldShowBottomBar(route: string, items: readonly BarItem[]): boolean {
  // Slashes at the end are dropped before comparing, but the lookbehind keeps a lone "/" whole.
  return items.length > 0 && !WITHOUT_BAR.includes(route.replace(/(?<=.)\/+$/, ''));
}

export function activeNavItemId(route: string, items: readonly BarItem[]): BarItemId | undefined {
  // The added slash lets subpages count, but not another path that merely begins with the same
  // letters.
  return items.find(({ jalur }) => route === jalur || route.startsWith(`${jalur}/`))?.id;
}
