import { Clock, NotebookPen, Phone, Users, Wallet, type LucideIcon } from 'lucide-react';
import { Notice } from '@/components/ui/Notice';
import { mealTimeLine } from '@/lib/floor/clock';
import type { ReservationRow } from '@/services/floor/reservations';
import { depositText } from './reservation-texts';
import { useMealMinutes } from './use-meal-minutes';

/** All that is known of a reservation besides its name and time. */
export function ReservationDetails({
  reservation,
  place,
  isBelowRow,
}: {
  reservation: ReservationRow;
  place: string;
  /** Which tells already how many come, and what they have paid. */
  isBelowRow?: boolean;
}) {
  const usualMinutes = useMealMinutes();
  const { status, party_size, customer_phone, arrival_time, notes, bentrok_online: clash } = reservation;
  const isComing = status === 'confirmed' || status === 'seated';
  const mustPayBack =
    reservation.sumber === 'online' &&
    status === 'cancelled' &&
    reservation.dp_minta_kembali === 1 &&
    !reservation.dp_nasib;
  return (
    <div className="flex flex-col gap-2 text-label">
      {clash && <Notice tone="bahaya">{clash} Pindahkan salah satunya.</Notice>}
      {mustPayBack && (
        <Notice tone="awas">
          Tamu membatalkan sebelum batas. DP perlu dikembalikan owner dari dashboard.
        </Notice>
      )}
      <Fact
        Icon={Users}
        text={[!isBelowRow && party_size && `${party_size} orang`, place].filter(Boolean).join(' · ')}
      />
      <Fact Icon={Phone} text={customer_phone} />
      {isComing && (
        <Fact Icon={Clock} text={mealTimeLine(arrival_time, reservation.lama_makan_menit, usualMinutes)} />
      )}
      {!(isBelowRow && isComing) && <Fact Icon={Wallet} text={depositText(reservation)} />}
      <Fact Icon={NotebookPen} text={notes} />
    </div>
  );
}

function Fact({ Icon, text }: { Icon: LucideIcon; text: string | null }) {
  if (!text) return null;
  return (
    <p className="flex items-start gap-3">
      <Icon className="size-5 shrink-0 text-tinta-2" aria-hidden />
      <span className="min-w-0 whitespace-pre-line wrap-anywhere">{text}</span>
    </p>
  );
}
