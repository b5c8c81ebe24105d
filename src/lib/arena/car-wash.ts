import { normalisePhoneForWhatsApp, whatsAppLink } from '@/lib/order/whatsapp-receipt';

/** The queue of vehicles, as the central server tells it. */

export const VEHICLE_KINDS = [
  { kind: 'mobil', label: 'Mobil', icon: '🚗' },
  { kind: 'suv', label: 'Mobil besar / SUV', icon: '🚙' },
  { kind: 'motor', label: 'Motor', icon: '🏍️' },
  { kind: 'lain', label: 'Lainnya', icon: '🚐' },
] as const;
export type VehicleKind = (typeof VEHICLE_KINDS)[number]['kind'];

export const CAR_WASH_COLUMNS = [
  { status: 'antre', title: 'Antre' },
  { status: 'dicuci', title: 'Dicuci' },
  { status: 'selesai', title: 'Selesai' },
] as const;
export type VehicleStatus = (typeof CAR_WASH_COLUMNS)[number]['status'] | 'diambil' | 'batal';

export interface CarWashConfig {
  aktif?: boolean;
  /** Nothing new comes in, but the vehicles that are here can be finished and billed. */
  selesaikan?: boolean;
  usaha: string;
  pengaturan: { outlet_nama: string; kafe_siap: boolean };
  pencuci: { id: string; nama: string }[];
  layanan: CarWashService[];
}

export interface CarWashService {
  id: string;
  nama: string;
  harga: number;
}

export interface CarWashVehicle {
  id: string;
  /** In today's queue. */
  nomor: number;
  /** Capitals and digits alone. */
  plat: string;
  jenis: string;
  layanan: string[];
  nama?: string;
  hp?: string;
  catatan?: string;
  status: VehicleStatus;
  masuk_pada: string;
  mulai_pada?: string | null;
  selesai_pada?: string | null;
  pencuci_id?: string | null;
  pencuci_nama?: string | null;
  /** Dishes on its bill. */
  kafe_menu: number;
  lunas: boolean;
  tagihan_kode?: string | null;
  order_id: string;
}

/** What its owner takes along. */
export interface CarWashTicket {
  unit: CarWashVehicle;
  /** Of the page that shows how far the vehicle is. */
  jalur?: string;
  tagihan_kode?: string | null;
  tagihan_rahasia?: string | null;
}

/** What the last visit has told. */
export interface PlateHistory {
  plat: string;
  jenis: string;
  nama?: string;
  hp?: string;
  layanan: string[];
}

export interface VehicleForm {
  plat: string;
  jenis: VehicleKind;
  nama: string;
  hp: string;
  catatan: string;
  bayarNanti: boolean;
  /** The chosen services. */
  layanan: string[];
}

export type CarWashAction = 'mulai' | 'selesai' | 'panggil' | 'diambil';

const LONGEST_PLATE = 12;
const MINUTE_MS = 60_000;
const DONE_WORDS = {
  mulai: 'mulai dicuci',
  selesai: 'selesai. Halaman status pelanggan ikut berubah',
  panggil: 'dipanggil ulang',
  diambil: 'sudah diambil',
} as const satisfies Record<CarWashAction, string>;

export function vehicleKindLabel(kind: string): string {
  return VEHICLE_KINDS.find((known) => known.kind === kind)?.label ?? 'Kendaraan';
}

export function normalisePlate(text: string): string {
  return text
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
    .slice(0, LONGEST_PLATE);
}

/** "B 1234 KJT"; other plates than the usual stay as they are. */
export function formatPlate(plate: string): string {
  const groups = /^([A-Z]{1,2})(\d{1,4})([A-Z]{0,3})$/.exec(plate)?.slice(1);
  return groups?.filter(Boolean).join(' ') ?? plate;
}

/** How long a vehicle has been where it is. */
export function vehicleWaitInfo(
  { status, masuk_pada, mulai_pada, selesai_pada }: CarWashVehicle,
  now = Date.now(),
): { menit: number | null; ket: string } {
  if (status === 'antre') return { menit: carWashMinutesSince(masuk_pada, now), ket: 'menunggu' };
  if (status === 'dicuci') return { menit: carWashMinutesSince(mulai_pada, now), ket: 'dicuci' };
  return { menit: carWashMinutesSince(selesai_pada, now), ket: 'belum diambil' };
}

export function formatWaitMinutes(minutes: number): string {
  return minutes < 60 ? `${minutes} mnt` : `${Math.floor(minutes / 60)} j ${minutes % 60} mnt`;
}

export function carWashByStatus(
  vehicles: readonly CarWashVehicle[],
  status: VehicleStatus,
): CarWashVehicle[] {
  return vehicles.filter((vehicle) => vehicle.status === status);
}

/** Where the owner sees how far the vehicle is; empty as long as that isn't known. */
export function statusPageLink(origin: string | null | undefined, path: string | null | undefined): string {
  const base = origin?.trim().replace(/\/+$/, '');
  return base && path ? `${base}${path}` : '';
}

export function registeredWhatsAppLink(
  phone: string | null | undefined,
  { plat, nomor }: CarWashVehicle,
  business: string,
  link: string,
): string | null {
  const text = `Halo, kendaraan ${formatPlate(plat)} masuk antrean ${nomor} di ${business}. Pantau statusnya di sini: ${link}`;
  return messageTo(phone, text);
}

export function readyWhatsAppLink(
  phone: string | null | undefined,
  { plat, nomor }: CarWashVehicle,
  business: string,
): string | null {
  const text = `Halo, kendaraan ${formatPlate(plat)} (antrean ${nomor}) di ${business} sudah selesai dicuci dan siap diambil. Terima kasih.`;
  return messageTo(phone, text);
}

/** What has just been done. */
export function actionDoneText(action: CarWashAction, { nomor, plat }: CarWashVehicle): string {
  return `${nomor} ${formatPlate(plat)} ${DONE_WORDS[action]}.`;
}

export function isCarWashFormComplete({ plat, layanan }: Pick<VehicleForm, 'plat' | 'layanan'>): boolean {
  return normalisePlate(plat) !== '' && layanan.length > 0;
}

export function servicesTotal(services: readonly CarWashService[], chosen: readonly string[]): number {
  return services.reduce((sum, { id, harga }) => (chosen.includes(id) ? sum + harga : sum), 0);
}

function messageTo(phone: string | null | undefined, text: string): string | null {
  const number = normalisePhoneForWhatsApp(phone);
  return number && whatsAppLink(number, text);
}

/** Null for a time that can't be read. */
function carWashMinutesSince(time: string | null | undefined, now: number): number | null {
  const minutes = time ? Math.floor((now - Date.parse(time)) / MINUTE_MS) : 0;
  return Number.isNaN(minutes) ? null : Math.max(0, minutes);
}
