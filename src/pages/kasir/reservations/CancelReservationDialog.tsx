import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { FormSheet } from '@/components/ui/FormSheet';
import { Notice } from '@/components/ui/Notice';
import { TextArea } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { useWithApproval } from '@/components/use-with-approval';
import { depositFateText } from '@/lib/floor/deposit-fate';
import { openOrderOfSeatedReservation, type PreOrderState } from '@/lib/floor/pre-order';
import type { DepositFate } from '@/lib/floor/reservation';
import { formatRupiah } from '@/lib/money/money';
import { holdWholeBill } from '@/pages/kasir/hold-whole-bill';
import { cancelCheckQuery, cancelDpPreOrder } from '@/services/floor/cancel-pre-order';
import { MIN_REASON_LENGTH } from '@/services/floor/deposit-decision';
import type { ReservationRow } from '@/services/floor/reservations';
import { useAuthStore } from '@/stores/auth.store';

const FATES = [
  ['dikembalikan', 'DP dikembalikan'],
  ['hangus', 'DP hangus'],
] as const satisfies readonly (readonly [DepositFate, string])[];

/** A reservation or pre-order as far as calling it off depends on it. */
interface CancelSubject extends PreOrderState {
  id: string;
  customer_name: string;
  deposit_amount: number;
  deposit_method: string | null;
  order_number: string | null;
  total: number;
}

export function reservationAsCancelSubject(reservation: ReservationRow): CancelSubject {
  const { id, customer_name, deposit_amount, deposit_method } = reservation;
  const noOrder = { order_id: null, order_status: null, order_number: null, total: 0 };
  return {
    id,
    customer_name,
    deposit_amount,
    deposit_method,
    status: 'confirmed',
    ...noOrder,
  };
}

/** Calls off what somebody has booked, and asks what becomes of the money that they have paid for it. */
export function CancelReservationDialog({
  pesanan: subject,
  meja: isTable = false,
  onCancel,
  onDone,
}: {
  pesanan: CancelSubject;
  /** A table rather than dishes. */
  meja?: boolean;
  onCancel: () => void;
  onDone: () => void;
}) {
  const { id, deposit_amount: deposit, deposit_method: method } = subject;
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const { data: check } = useQuery(cancelCheckQuery(userId, subject));
  const { withApproval, pinPad } = useWithApproval();
  const [fate, setFate] = useState<DepositFate | null>(null);
  const [reason, setReason] = useState('');
  const noun = isTable ? 'reservasi' : 'pesanan';
  const isSeated = subject.status === 'seated';
  const openOrder = openOrderOfSeatedReservation(subject);
  const needsReason = deposit > 0 || isSeated;
  const missing =
    deposit > 0 && !fate
      ? 'Pilih DP dikembalikan atau DP hangus.'
      : needsReason && Array.from(reason.trim()).length < MIN_REASON_LENGTH
        ? 'Tulis alasan paling sedikit 3 huruf.'
        : null;
  const saving = useSave(
    async () => {
      if (openOrder) await holdWholeBill(openOrder);
      await withApproval(async (approvedBy) => {
        const input = {
          reservationId: id,
          userId,
          approvedBy,
          nasib: deposit > 0 ? fate : null,
          alasan: reason,
        };
        if (isTable) {
          const { cancelReservationDeposit } = await import('@/services/floor/reservations');
          return cancelReservationDeposit(input);
        }
        return cancelDpPreOrder(input);
      });
    },
    { onDone },
  );
  const about = [
    subject.customer_name,
    !isTable && `total ${formatRupiah(subject.total)}`,
    deposit > 0 && `DP ${formatRupiah(deposit)}`,
  ];
  if (pinPad) return pinPad;
  return (
    <FormSheet
      title={`Batalkan ${noun}`}
      subtitle={about.filter(Boolean).join(' · ')}
      saveLabel={isTable ? 'Batalkan Reservasi' : 'Batalkan Pesanan'}
      busyLabel="Membatalkan..."
      closeLabel="Kembali"
      disabled={missing !== null || !check || check.block !== null}
      saving={saving}
      onClose={onCancel}
    >
      {check?.block && <Notice tone="bahaya">{check.block}</Notice>}
      {openOrder && (
        <Notice tone="awas">
          Pesanan ini sudah diproses menjadi nota {subject.order_number}. Nota itu ikut dibatalkan.
        </Notice>
      )}
      {isSeated && !openOrder && (
        <Notice>
          Nota {subject.order_number} pesanan ini sudah tidak berlaku. Yang diputuskan di sini tinggal DP-nya.
        </Notice>
      )}
      {deposit > 0 && (
        <fieldset className="flex flex-col gap-2">
          <legend className="pb-1 text-label text-tinta-2">DP yang sudah diterima</legend>
          {FATES.map(([value, label]) => (
            <ChoiceRow key={value} kind="radio" checked={fate === value} onSelect={() => setFate(value)}>
              {label}
              <span className="block text-label font-biasa text-tinta-2">
                {depositFateText(value, method, deposit)}
              </span>
            </ChoiceRow>
          ))}
        </fieldset>
      )}
      <TextArea
        label={`Alasan${needsReason ? ' *' : ''}`}
        example={`mengapa ${noun} ini dibatalkan`}
        rows={2}
        value={reason}
        onChange={setReason}
      />
      {missing && <p className="text-label text-tinta-2">{missing}</p>}
      {check?.needsPin && !check.block && (
        <p className="text-label text-tinta-2">Pembatalan ini butuh PIN owner atau manajer.</p>
      )}
    </FormSheet>
  );
}
