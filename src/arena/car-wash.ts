import {
  normalisePlate,
  statusPageLink,
  type CarWashAction,
  type CarWashConfig,
  type CarWashTicket,
  type CarWashVehicle,
  type PlateHistory,
  type VehicleForm,
} from '@/lib/arena/car-wash';
import type { Role } from '@/lib/people/hak-akses';
import { mayUseCarWash, type PermissionTest } from '@/lib/shell/menu-model';
import { textOf } from '@/lib/parse-object';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { askDesk, type DeskRequest } from '@/services/central/arena-request';
import type { IdempotencyKeys } from './request-keys';

/** The server's answer was no, or none came: then it has no status. The message is shown as it stands. */
export class GalatCuci extends Error {
  override readonly name = 'GalatCuci';
  constructor(
    message: string,
    readonly status?: number,
  ) {
    super(message);
  }
}

/** Who works at the car wash. */
export interface CarWashActor {
  id: string;
  role: Role;
  hak: PermissionTest;
}

export const PESAN_HAK_CUCI =
  'Anda belum punya hak untuk Car Wash. Minta owner membuka hak melayani pesanan atau menerima pembayaran di menu Karyawan.';

export function fetchCarWashConfig(): Promise<CarWashConfig> {
  return carWashRequest('', { needsData: true });
}

export async function fetchCarWashBoard(actor: CarWashActor | null): Promise<CarWashVehicle[]> {
  const board = await carWashRequest<CarWashVehicle[] | null | undefined>(`/papan${asUser(actor)}`);
  return board ?? [];
}

/** What is known from the vehicle's last visit. */
export async function lookupPlate(plate: string, actor: CarWashActor | null): Promise<PlateHistory | null> {
  const path = `/plat/${encodeURIComponent(plate)}${asUser(actor)}`;
  return (await carWashRequest<PlateHistory | null | undefined>(path)) ?? null;
}

/** The page for the screen in the waiting room. */
export async function fetchTvAddress(actor: CarWashActor | null): Promise<string> {
  const { jalur } = await carWashRequest<{ jalur: string }>(`/tv${asUser(actor)}`, { needsData: true });
  return statusPageLink(ALAMAT_SERVER_BAWAAN, jalur);
}

/**
 * The server records a vehicle once, however often the form is saved until its answer has come. The keys are the
 * form's own; another plate is another vehicle.
 */
export async function registerVehicle(
  { plat, jenis, nama, hp, catatan, bayarNanti, layanan }: VehicleForm,
  actor: CarWashActor | null,
  keys: IdempotencyKeys,
): Promise<CarWashTicket> {
  const { id } = requireCarWashActor(actor);
  const plate = normalisePlate(plat);
  const body = {
    user_id: id,
    plat: plate,
    jenis,
    nama,
    hp,
    catatan,
    bayar_nanti: bayarNanti,
    layanan: layanan.map((menu_item_id) => ({ menu_item_id, jumlah: 1 })),
  };
  const call = (key: string) =>
    carWashRequest<CarWashTicket>('/masuk', {
      method: 'POST',
      body,
      headers: { 'Idempotency-Key': key },
      needsData: true,
    });
  return keys.jalankan(plate, call, (error) => (error instanceof GalatCuci && error.status) || 0);
}

/** Gives the vehicle as it is then, where the server tells it. */
export async function carWashAction(
  vehicleId: string,
  action: CarWashAction,
  actor: CarWashActor | null,
  washerId?: string | null,
): Promise<CarWashVehicle | undefined> {
  const { id } = requireCarWashActor(actor);
  const washer = action === 'mulai' && washerId ? { pencuci_id: washerId } : {};
  const path = `/${encodeURIComponent(vehicleId)}/${action}`;
  return carWashRequest(path, { method: 'POST', body: { user_id: id, ...washer } });
}

export function requireCarWashActor(actor: CarWashActor | null): CarWashActor {
  if (actor && mayUseCarWash(actor.role, actor.hak)) return actor;
  throw new GalatCuci(PESAN_HAK_CUCI, 403);
}

function asUser(actor: CarWashActor | null): string {
  return `?user_id=${encodeURIComponent(requireCarWashActor(actor).id)}`;
}

function carWashRequest<Data>(path: string, options: DeskRequest = {}): Promise<Data> {
  return askDesk(`/cuci${path}`, options, {
    lane: laneOf(path),
    unreachable: 'Car Wash butuh internet. Periksa koneksi lalu coba lagi.',
    refusalText: ({ message, reply }) => message || textOf(reply.message),
    failure: (message, status) => new GalatCuci(message, status > 0 ? status : undefined),
  });
}

function laneOf(path: string): string {
  const [bare = ''] = path.split('?');
  const named = bare.replace(/\/[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}(?=\/)/, '/:id');
  return ['cuci', ...named.split('/').slice(1, 3)].join('/');
}
