/** What the central server tells of the games. Whatever doesn't apply is absent; times are ISO texts. */

export interface ArenaAnswer {
  peta: ArenaMap;
  /** What guests have chosen with the code on a table. */
  qr: QrStartEntry[];
}

export interface ArenaMap {
  unit: ArenaUnit[];
  jenis?: string;
  /** What the outlet calls one of them: "Meja". */
  sebutan_unit?: string;
  outlet_nama?: string;
  arena_aktif?: boolean;
  /** Rent by time. */
  sewa_aktif?: boolean;
  /** The tariff of this time of day; the base tariff has no name. */
  nama_tarif?: string;
  /** Rupiah an hour. */
  tarif_saat_ini: number;
  /** In which unit rates are shown. */
  satuan_tarif?: RateUnit;
  aturan?: { minimum_menit?: number };
  /** How long before its end a package is flagged. */
  peringatan_menit?: number;
  qr_pesan_menu?: boolean;
  /** When packages are paid: before the game, after it, or as the guest likes. */
  bayar_sewa?: 'keduanya' | 'depan' | 'nanti';
  paket: ArenaPackage[];
  antrean: ArenaQueueEntry[];
  hari?: ArenaDayTotals;
  /** The server's clock. */
  sekarang: string;
}

export type RateUnit = 'jam' | 'menit' | 'detik';

export interface ArenaUnit {
  unit: { id: string; nama: string; kelas?: string };
  kode_qr?: string;
  /** With it, guests order to the running session. */
  kode_akses?: string;
  sesi?: ArenaSession | null;
  laga?: ArenaMatch | null;
  menunggu_bayar?: AwaitingPaymentBill | null;
}

export interface ArenaSession {
  id: string;
  status: string;
  order_id?: string | null;
  /** Free time counts up and is billed at the end; a package counts down. */
  cara: 'menit' | 'paket';
  mulai: string;
  dijeda?: boolean;
  jeda_mulai?: string | null;
  paket_nama?: string;
  paket_menit?: number;
  paket_harga?: number;
  /** Without one, the server charges overtime by the minute. */
  lewat_per_detik?: number;
  biaya_sewa: number;
  tamu_nama?: string;
  unit_nama: string;
  tagihan_tamu_id?: string | null;
  rincian?: ArenaRentBreakdown | null;
}

export interface ArenaRentBreakdown {
  /** All of it, in rupiah; of a package only the overtime. */
  per_menit: number;
  /** The oldest first. */
  bagian: RentSegment[];
  menit_main: number;
  menit_tagih: number;
  /** Above 0 only where seconds are billed. */
  detik_tagih?: number;
  per_detik?: number;
  detik_lewat?: number;
}

export interface RentSegment {
  mulai: string;
  menit: number;
  detik?: number;
  nama?: string;
  per_jam: number;
  biaya: number;
}

export interface ArenaPackage {
  id: string;
  nama: string;
  harga: number;
  menit: number;
  /** As long as one likes within its hours, at most `menit`. */
  sepuasnya?: boolean;
  jam_mulai?: string;
  jam_selesai?: string;
}

export interface ArenaQueueEntry {
  id: string;
  nama: string;
  hp?: string;
  jumlah_orang: number;
  /** Empty: any will do. */
  unit_id?: string;
  dibuat_pada: string;
}

export interface QrStartEntry {
  id: string;
  jenis: string;
  /** `siap`: paid, may begin. `bentrok`: paid, but somebody plays there. */
  status: string;
  /** It will be paid at the counter, and nobody else gets the table until then. */
  menahan_unit?: boolean;
  unit_id: string;
  unit_nama: string;
  order_id?: string | null;
  nota_nomor?: string;
  metode?: string;
  lunas_pada?: string | null;
  pilihan_nama: string;
  total: number;
  dibuat_pada: string;
}

export interface AwaitingPaymentBill {
  order_id: string;
  menit_main: number;
  tamu_nama?: string;
  selesai_pada: string;
  biaya_sewa: number;
}

export interface ArenaMatch {
  turnamen: string;
  pemain_a: string;
  pemain_b: string;
  skor_a: number;
  skor_b: number;
  mulai_pada?: string;
}

export interface ArenaDayTotals {
  pendapatan_sewa: number;
  pendapatan_lain: number;
  menit_terpakai: number;
}
