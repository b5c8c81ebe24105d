import { parseStoredTime, wibDate, wibDayStart } from '@/lib/time';
import {
  clockAfterMinutes,
  clockTextMinutes,
  formatClockText,
  minutesUntilClock,
  wibClockText,
} from './clock';

/** What a table is to somebody who looks for one. */
export type TableStatus = 'available' | 'occupied' | 'reserved';

/** What the floor plan shows of a table. */
export type FloorStatusCode =
  | 'kosong'
  | 'nanti'
  | 'dipesan'
  | 'telat'
  | 'terisi'
  | 'menunggu_bayar'
  | 'menunggu_dp';

export interface FloorTableStatus {
  kode: FloorStatusCode;
  /** Drawn with the table; may be empty. */
  label: string;
  /** A later booking of a free table: its time, on a ribbon. */
  pita?: string;
}

interface NextGuests {
  arrival_time: string;
  customer_name: string;
  party_size: number;
  grace_period_minutes: number;
}

/** What the plan reads of a table. */
export interface PlanTable {
  status: TableStatus;
  /** As the central server reports it: a guest pays from the phone, or a deposit is on its way. */
  status_denah: string | null;
  reservasi_berikut: NextGuests | null;
  /** Them and all who come after them today: nobody may have noted yet that the first won't come. */
  reservasi_menunggu: readonly NextGuests[];
  open_order: { created_at: string | null } | null;
}

export interface MealTimes {
  lamaMakanMenit: number;
  jedaMenit: number;
}

export interface SeatedGuestWarning {
  /** `lewat`: the guests have had their time. */
  level: 'segera' | 'lewat';
  message: string;
}

export const FLOOR_STATUS_LABELS = {
  kosong: 'Kosong',
  nanti: 'Kosong, ada reservasi nanti',
  dipesan: 'Dipesan',
  telat: 'Telat',
  terisi: 'Terisi',
  menunggu_bayar: 'Menunggu bayar',
  menunggu_dp: 'Menunggu DP',
} as const satisfies Record<FloorStatusCode, string>;

/** What a table's state is called where its hour stands beside it. */
export function tableStateWord(code: FloorStatusCode): string {
  return FLOOR_STATUS_LABELS[code === 'nanti' ? 'kosong' : code];
}

/** The state in words, for whoever doesn't see the colour: "Terisi" and "45m", or "Telat 20m". */
export function tableStateTexts({ kode, label, pita }: FloorTableStatus): string[] {
  const word = tableStateWord(kode);
  const detail = pita ? `reservasi ${pita}` : label;
  return detail.startsWith(word) ? [detail] : [word, detail].filter(Boolean);
}

/** `nanti` looks like `kosong`. */
export const FLOOR_LEGEND_ORDER = [
  'kosong',
  'dipesan',
  'menunggu_dp',
  'terisi',
  'menunggu_bayar',
  'telat',
] as const satisfies readonly FloorStatusCode[];

interface TableStateStyle {
  garis: string;
  isi: string;
  putus: boolean;
}

const style = (garis: string, isi: string, putus = false): TableStateStyle => ({
  garis: `var(--color-${garis})`,
  isi: `var(--color-${isi})`,
  putus,
});

/** Line, fill and whether the outline is dashed. */
export const TABLE_STATE_STYLES = {
  kosong: style('baik', 'kertas'),
  nanti: style('baik', 'kertas'),
  dipesan: style('info', 'info-muda'),
  telat: style('bahaya', 'bahaya-muda', true),
  terisi: style('terisi', 'terisi-muda'),
  menunggu_bayar: style('awas', 'awas-muda'),
  menunggu_dp: style('dp', 'dp-muda', true),
} as const satisfies Record<FloorStatusCode, TableStateStyle>;

const MINUTE_MS = 60_000;
const FLOOR_RESERVATION_FAR_MINUTES = 60;
const SEATED_WARNING_WINDOW_MINUTES = 60;

/** The table's colour and word now. `hold` is a deposit that an online guest is still paying for it. */
export function floorTableStatusOf(
  table: PlanTable,
  now: number,
  hold?: { jam: string } | null,
): FloorTableStatus {
  if (table.status === 'occupied') {
    return { kode: 'terisi', label: elapsedLabel(table.open_order?.created_at, now) };
  }
  if (table.status_denah === 'menunggu_bayar') return { kode: 'menunggu_bayar', label: 'Bayar di HP' };
  const deposit = depositStatus(table, hold);
  const next = table.reservasi_berikut;
  const ahead = minutesUntilClock(next?.arrival_time, now);
  if (next && ahead !== null) {
    if (ahead > FLOOR_RESERVATION_FAR_MINUTES) {
      return deposit ?? { kode: 'nanti', label: '', pita: formatClockText(next.arrival_time) };
    }
    return -ahead > next.grace_period_minutes
      ? { kode: 'telat', label: `Telat ${-ahead}m` }
      : { kode: 'dipesan', label: expectedLabel(next) };
  }
  if (table.status === 'reserved') return { kode: 'dipesan', label: 'Reservasi' };
  return deposit ?? { kode: 'kosong', label: '' };
}

/** What the staff must tell seated guests for whose table somebody else will come. */
export function seatedGuestWarning(
  { table_number, open_order, reservasi_menunggu: waiting }: PlanTable & { table_number: string },
  { lamaMakanMenit, jedaMenit }: MealTimes,
  now: number,
): SeatedGuestWarning | null {
  const since = open_order ? parseStoredTime(open_order.created_at ?? '').getTime() : NaN;
  const next = waiting.findLast(
    ({ arrival_time }) => (minutesUntilClock(arrival_time, now) ?? Infinity) <= SEATED_WARNING_WINDOW_MINUTES,
  );
  const arrival = clockTextMinutes(next?.arrival_time);
  if (!next || arrival === null || Number.isNaN(since)) return null;
  const expected = wibDayStart(wibDate(new Date(now))).getTime() + arrival * MINUTE_MS;
  const party = next.party_size ? `, ${next.party_size} orang` : '';
  const guests = next.customer_name ? ` (${next.customer_name}${party})` : '';
  const opening = `Meja ${table_number}: tamu reservasi pukul ${wibClockText(expected)}${guests}`;
  const coming = now < expected ? 'akan datang' : 'sudah waktunya datang';
  if (now >= since + Math.max(0, lamaMakanMenit) * MINUTE_MS) {
    return { level: 'lewat', message: `${opening} ${coming}, tamu sekarang sudah lewat waktu makan.` };
  }
  const end = expected - Math.max(0, jedaMenit) * MINUTE_MS;
  const until = now < end ? `selesai pukul ${wibClockText(end)}` : 'segera selesai';
  return { level: 'segera', message: `${opening} ${coming}. Tamu sekarang perlu ${until}.` };
}

/** The warnings of all tables in their order, those about guests whose time is over first. */
export function seatedGuestWarnings(
  tables: readonly (PlanTable & { table_number: string })[],
  times: MealTimes,
  now: number,
): SeatedGuestWarning[] {
  const warnings = tables.flatMap((table) => seatedGuestWarning(table, times, now) ?? []);
  const isOver = ({ level }: SeatedGuestWarning) => level === 'lewat';
  return [...warnings.filter(isOver), ...warnings.filter((warning) => !isOver(warning))];
}

/** What to ask before others sit down at a table that is booked soon; null where nobody needs asking. */
export function bookedTableQuestion(
  { table_number, reservasi_menunggu: waiting }: PlanTable & { table_number: string },
  { lamaMakanMenit, jedaMenit }: MealTimes,
  now: number,
): string | null {
  const next = waiting.find(({ arrival_time }) => {
    const ahead = minutesUntilClock(arrival_time, now);
    return ahead !== null && ahead >= 0 && ahead <= lamaMakanMenit + jedaMenit;
  });
  if (!next) return null;
  const [arrival, end] = [0, -jedaMenit].map((minutes) => clockAfterMinutes(next.arrival_time, minutes));
  return `Meja ${table_number} dipesan ${next.customer_name} jam ${arrival}. Tamu ini harus selesai jam ${end}.\n\nOK: Tetap dudukkan. Batal: Pilih meja lain.`;
}

/** Who still pays for a first order at a table that others may want; null where nobody does. */
export function payingGuestsText({
  table_number,
  status,
  status_denah,
}: PlanTable & { table_number: string }): string | null {
  if (status === 'occupied' || status_denah !== 'menunggu_bayar') return null;
  return `Tamu di meja ${table_number} sedang membayar pesanan QR dari HP.`;
}

/** What to ask before others are served there, or the bill in the cart moves there. */
export function payingGuestsQuestion(
  table: PlanTable & { table_number: string },
  isMove = false,
): { title: string; message: string; confirmLabel: string } | null {
  const text = payingGuestsText(table);
  if (!text) return null;
  const title = 'Tamu lain sedang memesan';
  return isMove
    ? { title, message: `${text} Tetap pindahkan bill ini ke sana?`, confirmLabel: 'Ya, pindahkan' }
    : { title, message: `${text} Tetap buka pesanan baru di meja ini?`, confirmLabel: 'Ya, buka' };
}

/** Who comes to a booked table and when, for whoever wants to give it to others. */
export function bookedTableText(
  { reservasi_berikut: next }: PlanTable,
  { jedaMenit }: MealTimes,
  now: number,
): string | null {
  if (!next) return null;
  const party = next.party_size ? ` (${next.party_size} orang)` : '';
  const guests = `${next.customer_name}${party}`;
  const arrival = formatClockText(next.arrival_time);
  if ((minutesUntilClock(next.arrival_time, now) ?? 0) < 0)
    return `${guests} ditunggu sejak pukul ${arrival}.`;
  const end = clockAfterMinutes(next.arrival_time, -jedaMenit);
  return `${guests} datang pukul ${arrival}. Tamu lain harus selesai pukul ${end || arrival}.`;
}

/** "45m", "1j 5m"; empty without a time. */
export function elapsedLabel(since: string | null | undefined, now: number): string {
  const start = parseStoredTime(since ?? '').getTime();
  if (Number.isNaN(start)) return '';
  const minutes = Math.max(0, Math.floor((now - start) / MINUTE_MS));
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}j ${minutes % 60}m`;
}

function depositStatus(table: PlanTable, hold: { jam: string } | null | undefined): FloorTableStatus | null {
  if (!hold && table.status_denah !== 'menunggu_dp') return null;
  return { kode: 'menunggu_dp', label: hold?.jam ? `DP ${formatClockText(hold.jam)}` : 'Menunggu DP' };
}

function expectedLabel({ arrival_time, customer_name, party_size }: NextGuests): string {
  const party = party_size ? `(${party_size})` : '';
  return [formatClockText(arrival_time), customer_name, party].filter(Boolean).join(' ');
}
