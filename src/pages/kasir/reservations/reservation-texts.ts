import type { ReservationStatus } from '@/lib/floor/reservation';
import { paymentMethodLabel } from '@/lib/money/payment-methods';
import { formatRupiah } from '@/lib/money/money';
import type { ReservationRow } from '@/services/floor/reservations';

export const RESERVATION_STATUS_LABELS = {
  confirmed: 'Dikonfirmasi',
  seated: 'Tamu Duduk',
  no_show: 'No Show',
  cancelled: 'Dibatalkan',
  completed: 'Selesai',
} as const satisfies Record<ReservationStatus, string>;

const FATES = { dikembalikan: ' · DP dikembalikan', hangus: ' · DP hangus' };

/** What the guests have paid beforehand and what became of it; empty without a deposit. */
export function depositText({ deposit_amount, deposit_method, dp_nasib }: ReservationRow): string {
  if (!deposit_amount) return '';
  const method = deposit_method ? ` (${paymentMethodLabel(deposit_method)})` : '';
  return `Deposit: ${formatRupiah(deposit_amount)}${method}${dp_nasib ? FATES[dp_nasib] : ''}`;
}
