import { parseObject, recordOf, textOf } from '@/lib/parse-object';
import { wibDayBounds } from '@/lib/time';

/** The draws of the outlet's tournaments, whose coupons guests earn by what they buy. */
export interface ArenaRaffleConfig {
  aktif: boolean;
  usaha: string;
  kode_perangkat: string;
  /** Dishes that never earn any. */
  kecuali_menu: string[];
  undian: ArenaDraw[];
}

export interface ArenaDraw {
  id: string;
  nama: string;
  turnamen_id: string | null;
  /** Whether all that is bought counts, or only what the draw names. */
  syarat_penonton: 'bebas' | 'barang';
  /** One coupon for each sale, for each piece or for each `kelipatan_rp` spent. */
  aturan_penonton: string;
  kelipatan_rp: number;
  minimal_belanja: number;
  pemicu_menu: string[];
  pemicu_kategori: string[];
  /** The highest number that the server knows. */
  urutan_terakhir: number;
  berlaku_mulai?: string;
  berlaku_sampai?: string;
  /** The day of the event. */
  tanggal?: string;
  jadwal_undi?: string;
}

export interface SoldLine {
  menu_item_id: string | null;
  category_id: string | null;
  quantity: number;
  subtotal: number;
}

export const COUPONS_PER_DRAW_LIMIT = 50;

export function normaliseArenaConfig(value: unknown): ArenaRaffleConfig {
  const { aktif, usaha, kode_perangkat, kecuali_menu, undian } = recordOf(value);
  return {
    aktif: aktif === true,
    usaha: textOf(usaha),
    kode_perangkat: textOf(kode_perangkat),
    kecuali_menu: listOf(kecuali_menu).map(textOf),
    undian: listOf(undian).map((draw) => normaliseDraw(recordOf(draw))),
  };
}

/** As it was stored; null when the server has told nothing yet. */
export function parseArenaConfig(text: string | null): ArenaRaffleConfig | null {
  const stored = parseObject(text);
  return stored && normaliseArenaConfig(stored);
}

/** How many coupons a sale earns in a draw. */
export function couponsEarned(
  draw: ArenaDraw,
  lines: readonly SoldLine[],
  excluded: readonly string[],
): number {
  const counted = lines.filter((line) => qualifies(line, draw, excluded));
  const sumOf = (column: 'quantity' | 'subtotal') =>
    counted.reduce((sum, line) => sum + (Number(line[column]) || 0), 0);
  const spent = sumOf('subtotal');
  if (counted.length === 0 || spent < draw.minimal_belanja) return 0;
  const { aturan_penonton: rule, kelipatan_rp: step } = draw;
  const earned = {
    transaksi: 1,
    // Fractions that make a whole must not fall short of it by their last digit.
    barang: Math.floor(sumOf('quantity') + 1e-9),
    kelipatan: step > 0 ? Math.floor(spent / step) : 0,
  }[rule];
  return Math.min(earned ?? 0, COUPONS_PER_DRAW_LIMIT);
}

/** A draw ends with the day of its event. */
export function isDrawValidAt({ berlaku_mulai, berlaku_sampai, tanggal }: ArenaDraw, time: string): boolean {
  const at = Date.parse(time);
  if (berlaku_mulai && at < Date.parse(berlaku_mulai)) return false;
  if (berlaku_sampai && at > Date.parse(berlaku_sampai)) return false;
  return !/^\d{4}-\d{2}-\d{2}$/.test(tanggal ?? '') || at < Date.parse(wibDayBounds(tanggal!)[1]);
}

/** "K1-0007" */
export function formatCouponNumber(deviceCode: string, sequence: number): string {
  return `${deviceCode.toUpperCase()}-${String(sequence).padStart(4, '0')}`;
}

function normaliseDraw(draw: Record<string, unknown>): ArenaDraw {
  return {
    ...draw,
    id: textOf(draw.id),
    nama: textOf(draw.nama) || textOf(draw.turnamen_nama),
    turnamen_id: textOf(draw.turnamen_id) || null,
    syarat_penonton: draw.syarat_penonton === 'bebas' ? 'bebas' : 'barang',
    aturan_penonton: textOf(draw.aturan_penonton),
    kelipatan_rp: Number(draw.kelipatan_rp) || 0,
    minimal_belanja: Number(draw.minimal_belanja) || 0,
    pemicu_menu: listOf(draw.pemicu_menu).map(textOf),
    pemicu_kategori: listOf(draw.pemicu_kategori).map(textOf),
    urutan_terakhir: Number(draw.urutan_terakhir) || 0,
  };
}

function qualifies(
  { menu_item_id: item, category_id: category }: SoldLine,
  { syarat_penonton, pemicu_menu, pemicu_kategori }: ArenaDraw,
  excluded: readonly string[],
): boolean {
  if (item && excluded.includes(item)) return false;
  if (syarat_penonton === 'bebas') return true;
  return (
    (item !== null && pemicu_menu.includes(item)) || (category !== null && pemicu_kategori.includes(category))
  );
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}
