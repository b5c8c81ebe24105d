/*
 * Turns the facts about the shop into what a home tile shows: title, description, drawing and, for
 * some tiles, a badge. The screen's own menu words form the base, and a switch on the tile id
 * returns just the fields that differ. Those are spread last, so they win over the base. The
 * caller gathers the facts beforehand; the functions here keep no state between calls.
 */
import type { DrawingName } from '@/components/ui/drawing-pictures';
import type { TagState } from '@/components/ui/StateTag';
import type { NavBadgeCounts } from '@/components/use-nav-badge-counts';
import type { HomeTile, HomeTileId } from '@/lib/shell/home-tiles';
import { menuTextOf, type ScreenFacts } from '@/lib/shell/screens';
import type { HomeCounters } from '@/reports/home-counters';
import type { TileBadge } from './use-hall-badges';

export interface TileText {
  title: string;
  description: string;
  drawing: DrawingName;
  badge?: TileBadge;
}

export interface TileFacts {
  screens: ScreenFacts;
  counters?: HomeCounters;
  waiting: NavBadgeCounts;
  hall: { arena?: TileBadge; cuci?: TileBadge };
  shiftOpen: boolean;
  lowStock: { label: string; hasEmpty: boolean };
}

/**
 * Keyed by the full id type, so a new tile id won't compile until it has a drawing here.
 */
const DRAWINGS: Record<HomeTileId, DrawingName> = {
  arena: 'arena',
  cuci: 'cuci',
  kasir: 'cappuccino',
  tagihan: 'bill',
  meja: 'meja',
  pesanan: 'dapur',
  antrean: 'antrean',
  hari_ini: 'dashboard',
  stok: 'stok',
  menu: 'menu',
  karyawan: 'karyawan',
  absensi: 'absensi',
  riwayat: 'riwayat',
  shift: 'laci',
  kelola_usaha: 'usaha',
};

/** What a tile says now: the screen's own words, unless it has more to tell here. */
export function tileText({ id, screen }: HomeTile, facts: TileFacts): TileText {
  const { label, detail } = menuTextOf(screen, facts.screens);
  return {
    title: label,
    description: detail,
    drawing: DRAWINGS[id],
    ...ownWords(id, facts),
  };
}

/**
 * Leave a title or description out rather than returning it as undefined: the spread in tileText
 * would copy the undefined over the screen's words. An undefined badge does no harm, because the
 * base has none.
 */
function ownWords(id: HomeTileId, facts: TileFacts): Partial<TileText> {
  const { screens, counters, waiting, hall, shiftOpen, lowStock } = facts;
  const { labels, menu } = screens;
  // Zero and a count not yet known both give no badge. With n = 3 and the word 'bill' the badge
  // reads "3 bill"; with n = 0 it is undefined.
  const count = (n: number | undefined, word: string, state: TagState = 'info') =>
    n ? { text: `${n} ${word}`, state } : undefined;
  switch (id) {
    case 'arena':
      return {
        badge: hall.arena,
        description:
          labels.arena === 'Layar Meja' ? 'Meja main, timer dan antrean' : 'Unit dipakai, timer dan antrean',
      };
    case 'cuci':
      return { badge: hall.cuci };
    case 'kasir':
      // Where the menu has no shift, the tile keeps the plain words of its screen and says nothing
      // of a shift being open or closed.
      if (!menu.shift) return {};
      return {
        badge: shiftOpen ? { text: 'Shift buka', state: 'baik' } : { text: 'Shift tutup', state: 'awas' },
      };
    case 'tagihan':
      return { badge: count(waiting.open_bill, 'bill') };
    case 'meja':
      return { badge: count(counters?.mejaTerisi, 'terisi') };
    case 'pesanan':
      return {
        title: `Pesanan dan ${labels.kitchen.toLowerCase()}`,
        description: 'Nota belum lunas',
        badge: count(counters?.notaTerbuka, 'terbuka'),
      };
    case 'antrean':
      return { badge: count(waiting.antrean, 'menu', 'awas') };
    case 'hari_ini':
      return { description: 'Penjualan dan laporan' };
    case 'stok':
      // The label decides whether there is a badge, hasEmpty only its state. Label "4" without
      // empty stock gives "4 menipis" in 'awas'; with empty stock the same words come in 'bahaya'.
      return {
        description: 'Bahan, belanja dan opname',
        badge: lowStock.label
          ? { text: `${lowStock.label} menipis`, state: lowStock.hasEmpty ? 'bahaya' : 'awas' }
          : undefined,
      };
    case 'shift':
      return { title: shiftOpen ? 'Tutup shift' : 'Buka shift', description: 'Laci kas dan setoran' };
    case 'kelola_usaha':
      return { description: 'Pengaturan dan laporan lengkap di web' };
    default:
      return {};
  }
}
