import { isOwnerOrManager, type Role } from '@/lib/people/hak-akses';
import type { RoleMenu } from './menu-model';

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
  jalur: string;
  /** Takes two places. */
  lebar: boolean;
}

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
  const candidates: [boolean, HomeTileId, string, boolean?][] = [
    [arena && menu.pos, 'arena', '/kasir/arena', true],
    [menu.cuci, 'cuci', '/kasir/cuci', !arena],
    [menu.pos, 'kasir', '/pos'],
    [menu.pos, 'tagihan', '/kasir/open-bill'],
    [menu.denah && !arena, 'meja', '/kasir/tables'],
    [menu.layarDapur, 'pesanan', '/kasir/kds'],
    [menu.antrean && menu.pos, 'antrean', '/kasir/antrean'],
    ...((superior
      ? [
          [menu.dashboard, 'hari_ini', '/admin/dashboard'],
          [menu.inventori, 'stok', '/admin/inventory'],
          [menu.kelolaMenu, 'menu', '/admin/menu'],
          [menu.staf, 'karyawan', '/admin/staff'],
          [menu.absensi && !menu.staf, 'absensi', '/admin/attendance'],
        ]
      : [
          [menu.riwayat, 'riwayat', '/kasir/history'],
          [menu.shift, 'shift', shiftTerbuka ? '/shift/close' : '/shift/open'],
          [menu.absensi, 'absensi', '/admin/attendance'],
          [menu.inventori, 'stok', '/admin/inventory'],
          [menu.kelolaMenu, 'menu', '/admin/menu'],
        ]) as [boolean, HomeTileId, string][]),
  ];
  const manages = superior && menu.dashboard;
  let free = manages ? HOME_TILE_SLOTS - 1 : HOME_TILE_SLOTS;
  const tiles: HomeTile[] = [];
  for (const [shown, id, jalur, lebar = false] of candidates) {
    const places = lebar ? 2 : 1;
    // One that doesn't fit is passed over: a smaller one may still take the last place.
    if (!shown || places > free) continue;
    free -= places;
    tiles.push({ id, jalur, lebar });
  }
  if (manages) tiles.push({ id: 'kelola_usaha', jalur: '/kelola-usaha', lebar: false });
  return tiles;
}
