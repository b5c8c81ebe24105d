import type { DrawingName } from '@/components/ui/Drawing';
import type { TagState } from '@/components/ui/StateTag';
import type { NavBadges } from '@/components/use-nav-badges';
import type { BusinessLabels } from '@/lib/shell/business-labels';
import type { HomeTileId } from '@/lib/shell/home-tiles';
import type { HomeCounters } from '@/reports/home-counters';

export interface TileText {
  title: string;
  description: string;
  drawing: DrawingName;
  badge?: { text: string; state: TagState };
}

export interface TileFacts {
  labels: BusinessLabels;
  arenaTitle: string;
  counters?: HomeCounters;
  waiting: NavBadges;
  menuHasShift: boolean;
  shiftOpen: boolean;
  lowStock: { label: string; hasEmpty: boolean };
}

/** What each tile says now. */
export function tileText(id: HomeTileId, facts: TileFacts): TileText {
  const { labels, counters, waiting, shiftOpen, lowStock } = facts;
  const count = (n: number | undefined, word: string, state: TagState = 'info') =>
    n ? { text: `${n} ${word}`, state } : undefined;
  switch (id) {
    case 'arena':
      return {
        title: facts.arenaTitle,
        description:
          facts.arenaTitle === 'Layar Meja'
            ? 'Meja main, timer dan antrean'
            : 'Unit dipakai, timer dan antrean',
        drawing: 'arena',
      };
    case 'cuci':
      return { title: 'Car Wash', description: 'Antrean cuci, kendaraan masuk dan ambil', drawing: 'cuci' };
    case 'kasir':
      return {
        title: 'Kasir',
        description: 'Mulai jualan',
        drawing: 'cappuccino',
        badge: facts.menuHasShift
          ? shiftOpen
            ? { text: 'Shift buka', state: 'baik' }
            : { text: 'Shift tutup', state: 'awas' }
          : undefined,
      };
    case 'tagihan':
      return {
        title: 'Open Bill',
        description: 'Bill yang dibayar nanti',
        drawing: 'bill',
        badge: count(waiting.open_bill, 'bill'),
      };
    case 'meja':
      return {
        title: `Denah ${labels.table}`,
        description: `${labels.table} tetap dan tagihannya`,
        drawing: 'meja',
        badge: count(counters?.mejaTerisi, 'terisi'),
      };
    case 'pesanan':
      return {
        title: `Pesanan dan ${labels.kitchen.toLowerCase()}`,
        description: 'Nota belum lunas',
        drawing: 'dapur',
        badge: count(counters?.notaTerbuka, 'terbuka'),
      };
    case 'antrean':
      return {
        title: 'Antrean',
        description: 'Pesanan masuk yang belum dibuat',
        drawing: 'antrean',
        badge: count(waiting.antrean, 'menu', 'awas'),
      };
    case 'hari_ini':
      return { title: 'Dashboard', description: 'Penjualan dan laporan', drawing: 'dashboard' };
    case 'stok':
      return {
        title: 'Stok',
        description: 'Bahan, belanja dan opname',
        drawing: 'stok',
        badge: lowStock.label
          ? { text: `${lowStock.label} menipis`, state: lowStock.hasEmpty ? 'bahaya' : 'awas' }
          : undefined,
      };
    case 'menu':
      return { title: labels.manageProducts, description: 'Produk, kategori dan harga', drawing: 'menu' };
    case 'karyawan':
      return { title: 'Karyawan', description: 'Akun dan hak akses', drawing: 'karyawan' };
    case 'absensi':
      return { title: 'Absensi', description: 'Masuk dan pulang kerja', drawing: 'absensi' };
    case 'riwayat':
      return { title: 'Riwayat Transaksi', description: 'Cetak ulang dan retur', drawing: 'riwayat' };
    case 'shift':
      return {
        title: shiftOpen ? 'Tutup shift' : 'Buka shift',
        description: 'Laci kas dan setoran',
        drawing: 'laci',
      };
    case 'kelola_usaha':
      return {
        title: 'Kelola usaha',
        description: 'Pengaturan dan laporan lengkap di web',
        drawing: 'usaha',
      };
  }
}
