import type { OrderStatus } from '@/lib/order/order-values';
import { wibDate } from '@/lib/time';
import { wibMinuteOfDay } from './clock';
import { isDpMethod, type DepositFate, type ReservationStatus } from './reservation';

const DAY_MS = 24 * 60 * 60_000;

/** Where a pre-order with a deposit stands, with the bill that was made from it. */
export interface PreOrderState {
  status: ReservationStatus;
  order_id: string | null;
  /** Null where its bill isn't on this tablet. */
  order_status: OrderStatus | null;
}

export interface DpPreOrderForm {
  customerName: string;
  tanggalAmbil: string;
  jamAmbil: string;
  dp: number;
  metodeDp: string | null;
}

/** A bill here that nobody has called off makes the pre-order a served one, whatever its own row says yet. */
export function derivePreOrderStatus({ status, order_id, order_status }: PreOrderState): ReservationStatus {
  return status === 'confirmed' && order_id && order_status !== 'cancelled' ? 'seated' : status;
}

const STAGE_LABELS = {
  waiting: 'Menunggu diambil',
  elsewhere: 'Diproses di perangkat lain',
  unpaid: 'Diproses, belum lunas',
  fetched: 'Sudah diambil',
  billCancelled: 'Nota dibatalkan',
  billVoided: 'Nota di-void, DP belum diputuskan',
  cancelled: 'Dibatalkan',
  forfeited: 'Batal, DP hangus',
  returned: 'Batal, DP dikembalikan',
} as const;
export type DpPreOrderStage = keyof typeof STAGE_LABELS;

type DecidedPreOrder = PreOrderState & { dp_nasib: DepositFate | null };

export function dpPreOrderStage({
  status,
  order_id,
  order_status,
  dp_nasib,
}: DecidedPreOrder): DpPreOrderStage {
  if (status === 'cancelled') {
    if (dp_nasib === null) return 'cancelled';
    return dp_nasib === 'hangus' ? 'forfeited' : 'returned';
  }
  if (status !== 'seated') return 'waiting';
  if (order_status === null || !order_id) return 'elsewhere';
  if (isUnpaid(order_status)) return 'unpaid';
  if (order_status === 'cancelled') return 'billCancelled';
  return order_status === 'voided' ? 'billVoided' : 'fetched';
}

export function dpPreOrderStatusLabel(order: DecidedPreOrder): string {
  return STAGE_LABELS[dpPreOrderStage(order)];
}

export function isDpPreOrderCancellable({ status, order_status }: PreOrderState): boolean {
  return status === 'confirmed' || (status === 'seated' && order_status !== null && order_status !== 'paid');
}

/** Nobody has fetched it or called it off yet. */
export function isActiveDpPreOrder({ status, order_status }: PreOrderState): boolean {
  return status === 'confirmed' || (status === 'seated' && order_status !== 'paid');
}

/** The bill that has to be called off with its pre-order. */
export function openOrderOfSeatedReservation({
  status,
  order_id,
  order_status,
}: PreOrderState): string | null {
  return status === 'seated' && isUnpaid(order_status) ? order_id : null;
}

/** When something ordered now can be fetched at the earliest sensible hour: an hour from now, by day. */
export function firstPickup(now: number): { tanggalAmbil: string; jamAmbil: string } {
  const [opens, closes] = [10, 21];
  const hour = Math.max(opens, Math.ceil(wibMinuteOfDay(now) / 60) + 1);
  const isToday = hour <= closes;
  return {
    tanggalAmbil: wibDate(new Date(isToday ? now : now + DAY_MS)),
    jamAmbil: `${isToday ? hour : opens}:00`,
  };
}

/** Said before the dishes are chosen: the level stays with them, and nobody enters fifty boxes twice. */
export function preOrderPrices(ownLevel: string): string {
  return `Pesanan DP hanya dengan level "${ownLevel}".`;
}

/** What is still missing or wrong, for whoever takes the order; empty when nothing is. */
export function validateDpPreOrderForm(
  { customerName, tanggalAmbil, jamAmbil, dp, metodeDp }: DpPreOrderForm,
  today: string,
): string {
  if (!customerName.trim()) return 'Isi nama pelanggan.';
  if (!/^\d{4}-\d{2}-\d{2}$/.test(tanggalAmbil)) return 'Isi tanggal ambil.';
  if (tanggalAmbil < today) return 'Tanggal ambil tidak boleh sebelum hari ini.';
  if (!/^([01]\d|2[0-3]):[0-5]\d$/.test(jamAmbil)) return 'Isi jam ambil.';
  if (!Number.isInteger(dp) || dp < 0) return 'DP harus rupiah bulat.';
  return dp > 0 && !isDpMethod(metodeDp) ? 'Pilih cara pembayaran DP.' : '';
}

function isUnpaid(status: OrderStatus | null): boolean {
  return status === 'open' || status === 'ready';
}
