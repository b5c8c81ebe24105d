import { useNowTicker } from '@/components/use-now-ticker';
import {
  reservationCountdown,
  type CountdownLevel,
  type ReservationTimes,
} from '@/lib/floor/reservation-times';
import type { ReservationStatus } from '@/lib/floor/reservation';

const LOOKS = {
  far: 'text-tinta-2',
  soon: 'text-info',
  near: 'text-awas font-tebal',
  grace: 'text-awas font-tebal',
  late: 'text-bahaya font-tebal',
} as const satisfies Record<CountdownLevel, string>;

/** How long until the guests come, or how late they are. Nothing once they are there, or won't come any more. */
export function ReservationCountdownLabel({
  reservation,
}: {
  reservation: ReservationTimes & { status: ReservationStatus };
}) {
  const now = useNowTicker();
  if (reservation.status !== 'confirmed') return null;
  const { level, label } = reservationCountdown(reservation, now);
  return <span className={LOOKS[level]}>{label}</span>;
}
