/*
 * Picks the home screen's tiles from the menu model and lays them into a fixed number of places.
 * Candidates stand in order of priority, each with its own test; the loop takes those that pass
 * while places remain, and pathOf turns the chosen screen into an address. Whoever came through
 * the kitchen door gets no tiles.
 */
import { isOwnerOrManager, type Role } from '@/lib/people/hak-akses';
import type { RoleMenu } from './menu-model';
import { pathOf, type ScreenId } from './screens';

export type HomeTileId =
  | 'arena'
  | 'cuci'
  | 'kasir'
  | 'tagihan'
  | 'meja'
  | 'pesanan'
  | 'antrean'
  | 'hari_ini'
  | 'stok'
  | 'menu'
  | 'karyawan'
  | 'absensi'
  | 'riwayat'
  | 'shift'
  | 'kelola_usaha';

export interface HomeTile {
  id: HomeTileId;
  screen: ScreenId;
  jalur: string;
  /** Takes two places. */
  lebar: boolean;
}

/**
 * Counted in places, not tiles: a wide tile uses up two.
 */
export const HOME_TILE_SLOTS = 8;

/** The areas that this person uses most, as many as the screen holds. */
export function buildHomeTiles({
  menu,
  role,
  arena,
  shiftTerbuka,
}: {
  menu: RoleMenu;
  role: Role | null;
  arena: boolean;
  shiftTerbuka: boolean;
}): HomeTile[] {
  if (menu.stasiunDapur) return [];
  const superior = isOwnerOrManager(role);
  // Order is priority, since early rows claim places first. The fourth value marks a wide tile:
  // arena is wide whenever it shows, and cuci is wide only without arena.
  const candidates: [boolean, HomeTileId, ScreenId, boolean?][] = [
    [arena && menu.pos, 'arena', 'arena', true],
    [menu.cuci, 'cuci', 'carWash', !arena],
    [menu.pos, 'kasir', 'cashier'],
    [menu.pos, 'tagihan', 'openBills'],
    [menu.denah && !arena, 'meja', 'floorPlan'],
    [menu.layarDapur, 'pesanan', 'kitchen'],
    [menu.antrean && menu.pos, 'antrean', 'kitchenQueue'],
    ...((superior
      ? [
          [menu.dashboard, 'hari_ini', 'dashboard'],
          [menu.inventori, 'stok', 'stock'],
          [menu.kelolaMenu, 'menu', 'products'],
          [menu.staf, 'karyawan', 'staff'],
          [menu.absensi && !menu.staf, 'absensi', 'attendance'],
        ]
      : [
          [menu.riwayat, 'riwayat', 'orderHistory'],
          [menu.shift, 'shift', shiftTerbuka ? 'closeShift' : 'openShift'],
          [menu.absensi, 'absensi', 'attendance'],
          [menu.inventori, 'stok', 'stock'],
          [menu.kelolaMenu, 'menu', 'products'],
        ]) as [boolean, HomeTileId, ScreenId][]),
  ];
  const manages = superior && menu.dashboard;
  // Superiors have one place held back for kelola_usaha, which is added last. With 8 slots, a wide
  // cuci, kasir, tagihan, meja, pesanan and hari_ini fill the other 7, so stok is left out.
  let free = manages ? HOME_TILE_SLOTS - 1 : HOME_TILE_SLOTS;
  const tiles: HomeTile[] = [];
  for (const [shown, id, screen, lebar = false] of candidates) {
    const places = lebar ? 2 : 1;
    // One that doesn't fit is passed over: a smaller one may still take the last place.
    if (!shown || places > free) continue;
    free -= places;
    tiles.push({ id, screen, jalur: pathOf(screen), lebar });
  }
  if (manages) {
    const screen = 'businessDashboard';
    tiles.push({ id: 'kelola_usaha', screen, jalur: pathOf(screen), lebar: false });
  }
  return tiles;
}
