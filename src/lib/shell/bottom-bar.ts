import type { RoleMenu } from './menu-model';

export type BarItemId =
  | 'beranda'
  | 'kasir'
  | 'arena'
  | 'meja'
  | 'open_bill'
  | 'cuci'
  | 'antrean'
  | 'dapur'
  | 'produksi'
  | 'absensi'
  | 'semua';

export interface BarItem {
  id: BarItemId;
  jalur: string;
}

const ROUTES: Record<BarItemId, string> = {
  beranda: '/beranda',
  kasir: '/pos',
  arena: '/kasir/arena',
  meja: '/kasir/tables',
  open_bill: '/kasir/open-bill',
  cuci: '/kasir/cuci',
  antrean: '/kasir/antrean',
  dapur: '/kasir/kds',
  produksi: '/admin/production',
  absensi: '/admin/attendance',
  semua: '/semua-menu',
};

const WITHOUT_BAR = ['/activate', '/login', '/ganti-kredensial'];

export function bottomBarItems({ menu, arena }: { menu: RoleMenu | null; arena: boolean }): BarItem[] {
  if (!menu) return [];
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
  return shown.flatMap(([visible, id]) => (visible ? [{ id, jalur: ROUTES[id] }] : []));
}

export function shouldShowBottomBar(route: string, items: readonly BarItem[]): boolean {
  return items.length > 0 && !WITHOUT_BAR.includes(route.replace(/(?<=.)\/+$/, ''));
}

export function activeNavItemId(route: string, items: readonly BarItem[]): BarItemId | undefined {
  return items.find(({ jalur }) => route === jalur || route.startsWith(`${jalur}/`))?.id;
}
