import { formatRupiah } from '@/lib/money/money';
import { parseObject, recordOf, textOf } from '@/lib/parse-object';
import { wibDate } from '@/lib/time';
import { clockAfterMinutes } from './clock';

/** The rules of the outlet's booking page, as the server told them last. */
export interface OnlineReservationSettings {
  aktif: boolean;
  /** How long a table is one party's. */
  lamaMakanMenit: number;
  /** To be kept free before the next. */
  jedaMenit: number;
  toleransiMenit: number;
  kodeTautan: string;
  /** The day in WIB for which they were told. */
  tanggal: string;
}

/** A table that the server keeps for a guest whose deposit nobody at the outlet has found yet. */
export interface DepositHold {
  id: string;
  nama: string;
  hp: string;
  tanggal: string;
  jam: string;
  table_id: string | null;
  table_number: string;
  room_name: string;
  jumlah_orang: number;
  /** The amount to pay: its last digits are no other guest's. */
  dp_nominal: number;
  /** What the QRIS provider has received; null without a word from it, 0 when that couldn't be read. */
  nominal_penyedia: number | null;
  /** Nobody looked in time, and the table was let go. */
  cek_uang: boolean;
  catatan: string;
  status: string;
}

export interface DepositHoldState {
  /** A decision is on its way. */
  sibuk?: boolean;
  /** Why the last one failed. */
  alasan?: string;
}

const DEFAULT_MEAL_MINUTES = 120;
export const DEFAULT_REJECT_REASON = 'DP tidak ditemukan di mutasi';
const PENDING = ['menunggu_bayar', 'menunggu_konfirmasi'];
const WEEKDAYS = ['Minggu', 'Senin', 'Selasa', 'Rabu', 'Kamis', 'Jumat', 'Sabtu'];
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'Mei', 'Jun', 'Jul', 'Agu', 'Sep', 'Okt', 'Nov', 'Des'];

/** What the tablet has kept of them; the usual ones where there is nothing to read. */
export function parseOnlineReservationSettings(stored: string | null): OnlineReservationSettings {
  const kept = parseObject(stored) ?? {};
  const minutes = (value: unknown, least: number, usual: number) =>
    typeof value === 'number' && value >= least ? value : usual;
  return {
    aktif: kept.aktif === true,
    lamaMakanMenit: minutes(kept.lamaMakanMenit, Number.MIN_VALUE, DEFAULT_MEAL_MINUTES),
    jedaMenit: minutes(kept.jedaMenit, 0, 0),
    toleransiMenit: minutes(kept.toleransiMenit, 0, 15),
    kodeTautan: typeof kept.kodeTautan === 'string' ? kept.kodeTautan : '',
    tanggal: typeof kept.tanggal === 'string' ? kept.tanggal : '',
  };
}

export function onlineReservationSettingsFromServer(answer: unknown): OnlineReservationSettings {
  const { setelan, lama_makan_hari_ini: today, jeda_menit: gap, sekarang } = recordOf(answer);
  const rules = recordOf(setelan);
  const now = new Date(textOf(sekarang));
  return {
    aktif: rules.aktif === true,
    lamaMakanMenit: firstMinutes(today, rules.lama_makan_menit) || DEFAULT_MEAL_MINUTES,
    jedaMenit: firstMinutes(gap, rules.jeda_menit) ?? 0,
    toleransiMenit: firstMinutes(rules.toleransi_telat_menit) ?? 15,
    kodeTautan: textOf(rules.kode_tautan),
    tanggal: wibDate(Number.isNaN(now.getTime()) ? new Date() : now),
  };
}

export function depositHoldsOf(list: unknown): DepositHold[] {
  return (Array.isArray(list) ? list : []).map(recordOf).flatMap((row) => {
    const id = textOf(row.id);
    if (!id) return [];
    const received = textOf(row.nominal_penyedia);
    return {
      id,
      nama: textOf(row.nama).trim(),
      hp: textOf(row.hp).trim(),
      tanggal: textOf(row.tanggal),
      jam: textOf(row.jam),
      table_id: textOf(row.table_id) || null,
      table_number: textOf(row.table_number),
      room_name: textOf(row.room_name),
      jumlah_orang: Number(row.jumlah_orang) || 0,
      dp_nominal: Number(row.dp_nominal) || 0,
      nominal_penyedia: received ? Number(received) || 0 : null,
      cek_uang: row.cek_uang === true,
      catatan: textOf(row.catatan).trim(),
      status: textOf(row.status),
    };
  });
}

/** By table, the first guest of today whose deposit is still on its way. */
export function pendingHoldsByTable(today: readonly DepositHold[]): ReadonlyMap<string, DepositHold> {
  const holds = new Map<string, DepositHold>();
  for (const hold of today) {
    if (!hold.table_id || !PENDING.includes(hold.status)) continue;
    const known = holds.get(hold.table_id);
    if (!known || hold.jam < known.jam) holds.set(hold.table_id, hold);
  }
  return holds;
}

/** "Rp 150.1" and "40": the digits by which the money is found among others. */
export function splitUniqueDigits(amount: number): { start: string; unique: string } {
  const whole = Math.max(0, Math.round(amount));
  const text = formatRupiah(whole);
  return whole % 100 === 0
    ? { start: text, unique: '' }
    : { start: text.slice(0, -2), unique: text.slice(-2) };
}

/** "Sabtu 5 Des 19.30" */
export function formatHoldSchedule({ tanggal, jam }: Pick<DepositHold, 'tanggal' | 'jam'>): string {
  const clock = clockAfterMinutes(jam, 0);
  const date = /^\d{4}-\d{2}-\d{2}/.exec(tanggal)?.[0];
  const day = new Date(`${date}T00:00:00Z`);
  if (!date || Number.isNaN(day.getTime())) return clock;
  const words = [WEEKDAYS[day.getUTCDay()], day.getUTCDate(), MONTHS[day.getUTCMonth()], clock];
  return words.filter((word) => word !== '').join(' ');
}

/** What became of a deposit, for whoever stands at the counter. */
export function decidedText(
  { nama, dp_nominal, nominal_penyedia }: DepositHold,
  decision: 'terima' | 'uang-ada' | 'tolak',
  answer: unknown,
): string {
  const { perlu_kembali: mustReturn, pesan } = recordOf(answer);
  if (mustReturn === true && textOf(pesan)) return `DP ${nama}: ${textOf(pesan)}`;
  const received = nominal_penyedia && nominal_penyedia > 0 ? nominal_penyedia : dp_nominal;
  return {
    terima: `DP ${nama} ${formatRupiah(received)} diterima. Reservasi masuk ke daftar.`,
    'uang-ada': `DP ${nama} masuk daftar DP perlu dikembalikan di dashboard.`,
    tolak: `DP ${nama} ditandai tidak ada. Meja dilepas.`,
  }[decision];
}

function firstMinutes(...values: unknown[]): number | undefined {
  return values.find(
    (value): value is number => typeof value === 'number' && Number.isFinite(value) && value >= 0,
  );
}
