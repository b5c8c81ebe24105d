import type { ReservationStatus } from '@/lib/floor/reservation';
import { paymentMethodLabel } from '@/lib/money/payment-methods';
import { formatRupiah } from '@/lib/money/money';
import type { ListedReservation, ReservationRow } from '@/services/floor/reservations';

export const RESERVATION_STATUS_LABELS = {
  confirmed: 'Dikonfirmasi',
  seated: 'Tamu Duduk',
  no_show: 'No Show',
  cancelled: 'Dibatalkan',
  completed: 'Selesai',
} as const satisfies Record<ReservationStatus, string>;

/** Whose bill was paid or called off, doesn't sit there any more. */
export function isSeated({ status, bill }: ListedReservation): boolean {
  return status === 'seated' && bill !== 'paid' && bill !== 'undone';
}

export function reservationStateText(reservation: ListedReservation): string {
  const { status, bill } = reservation;
  if (status !== 'seated' || isSeated(reservation)) return RESERVATION_STATUS_LABELS[status];
  return bill === 'undone' ? 'Nota dibatalkan' : RESERVATION_STATUS_LABELS.completed;
}

const FATES = { dikembalikan: ' · DP dikembalikan', hangus: ' · DP hangus' };

/** What the guests have paid beforehand and what became of it; empty without a deposit. */
export function depositText({ deposit_amount, deposit_method, dp_nasib }: ReservationRow): string {
  if (!deposit_amount) return '';
  const method = deposit_method ? ` (${paymentMethodLabel(deposit_method)})` : '';
  return `Deposit: ${formatRupiah(deposit_amount)}${method}${dp_nasib ? FATES[dp_nasib] : ''}`;
}
