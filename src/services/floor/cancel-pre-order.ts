/*
 * Cancels a pre-order in up to two separate writes: first the open bill made from it, then the
 * reservation row together with the deposit's fate and any cash refund. The rules sit in one
 * synchronous function that works on facts already read. It runs once before the bill is touched
 * and again inside the checked write, on the facts that write is based on. A query beside it tells
 * the screen beforehand whether the cancellation is blocked or needs a PIN.
 */
import { queryOptions } from '@tanstack/react-query';
import { logAction } from '@/db/audit';
import { writeChecked, type CheckedChange } from '@/db/checked-change';
import { readOutlet } from '@/db/current-outlet';
import { bacaSerentak, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import {
  isDpPreOrderCancellable,
  openOrderOfSeatedReservation,
  type PreOrderState,
} from '@/lib/floor/pre-order';
import { roundRupiah } from '@/lib/money/order-totals';
import { PerluPersetujuan, type Approval, type WantedApproval } from '@/lib/people/approval';
import { canCancelOrders, holderOf } from '@/lib/people/hak-akses';
import { hearNewsFirst } from '@/services/central/hear-news';
import {
  cancellingBillNeedsPin,
  pelakuBolehBatalNota,
  readCancellationFacts,
  type CancellationFacts,
} from '@/services/accounts/rights/order-approval';
import { may } from '@/services/accounts/rights/person';
import { assertMayManageReservations } from '@/services/accounts/rights/reservations';
import { cancelOrder } from '@/services/order/undo/cancel-void';
import {
  approverOfDeposit,
  callOffStatement,
  decisionDetails,
  depositInUse,
  dpDecisionNeedsApproval,
  mayDecideDeposits,
  readDepositFacts,
  readReason,
  refundFromDrawer,
  reservationChanged,
  tellReservation,
  type DepositDecisionInput,
  type DepositFacts,
} from './deposit-decision';
import { preOrderState, getDpPreOrderRow, type PreOrderRow } from './dp-pre-order';

export const PESAN_NOTA_PESANAN_BUTUH_HAK_BATAL =
  'Pesanan ini sudah diproses menjadi nota dan Anda tidak berhak membatalkan nota. Minta owner atau manajer membatalkannya.';

/** Calls off a pre-order, with the bill that was made from it, and decides on its deposit. */
export async function cancelDpPreOrder(input: DepositDecisionInput): Promise<void> {
  const { reservationId: id, userId } = input;
  await hearNewsFirst();
  const isTrusted = await mayDecideDeposits(userId);
  const read = (query: Query) => readCalledOff(query, input);
  // This first run throws any refusal or request for approval before cancelOrder is called, so a
  // bill isn't cancelled for a pre-order that was already refusable.
  const { state, decision } = decide(await bacaSerentak(read), input, isTrusted);
  const orderId = openOrderOfSeatedReservation(state);
  if (orderId) {
    // A change of its own. If the rest fails, the pre-order can still be called off, or served anew.
    const approvedBy = input.approvedBy ?? decision.approvedBy;
    await cancelOrder({ orderId, userId, reason: decision.reason, approvedBy, dariPesanan: true });
  }
  // Has to come after the bill is cancelled: depositInUse is among the obstacles, and it holds for
  // as long as a bill that counts this deposit stands.
  const { row, approvedBy, reason, nasib, shiftId } = await writeChecked(read, (facts) =>
    callOff(facts, input, isTrusted),
  );
  const dp = roundRupiah(row.deposit_amount);
  const { deposit_method: metodeDp, customer_name: name } = row;
  void logAction({
    category: 'order',
    action: 'pesanan_dp_batal',
    userId,
    targetId: id,
    targetType: 'reservation',
    approvedBy,
    detail: { dp, metodeDp, nasib, alasan: reason, notaIkutBatal: state.status === 'seated' },
  });
  const refund = { amount: dp, reason: 'dp_kembali', note: `Pengembalian DP: ${name}`, shiftId } as const;
  // A deposit paid by other means than cash is reported as refunded too, although no drawer
  // movement was written for it.
  tellReservation(row, userId, nasib === 'dikembalikan' ? refund : null);
}

/** What whoever calls off a reservation or a pre-order is told beforehand. */
export const cancelCheckQuery = (
  userId: string,
  subject: PreOrderState & { id: string; deposit_amount: number },
) =>
  queryOptions({
    queryKey: ['cancel-reservation', userId, subject],
    // Only informs, since decide checks everything again. The whole subject is in the key, so a
    // changed status or deposit is asked about anew.
    queryFn: async () => ({
      block: await preOrderCancelBlockReason(userId, subject),
      needsPin: await dpDecisionNeedsApproval(
        userId,
        subject.deposit_amount,
        openOrderOfSeatedReservation(subject),
      ),
    }),
  });

/** Why somebody can't call off a pre-order that has become a bill; null when nothing stands in the way. */
export async function preOrderCancelBlockReason(
  userId: string,
  state: PreOrderState,
): Promise<string | null> {
  // The rights are looked up only when there is an open bill; without one nothing is blocked here.
  const isBlocked = openOrderOfSeatedReservation(state) && !(await pelakuBolehBatalNota(userId));
  return isBlocked ? PESAN_NOTA_PESANAN_BUTUH_HAK_BATAL : null;
}

interface Facts {
  row: PreOrderRow;
  outlet: Tables['outlets'] | null;
  deposit: DepositFacts;
  rights: CancellationFacts;
}

async function readCalledOff(read: Query, input: DepositDecisionInput): Promise<Facts> {
  // Read first, because the other reads need its outlet and its open bill.
  const row = await getDpPreOrderRow(read, input.reservationId);
  const [outlet, deposit, rights] = await Promise.all([
    readOutlet(row.outlet_id, read),
    readDepositFacts(read, input, row.outlet_id),
    readCancellationFacts(read, input.userId, { orderId: openOrderOfSeatedReservation(preOrderState(row)) }),
  ]);
  return { row, outlet, deposit, rights };
}

interface Decision {
  /**
   * Can be empty when there is neither a deposit nor a seated guest; callOffStatement then stores
   * null.
   */
  reason: string;
  /** Of the deposit's fate. */
  approvedBy: Approval | null;
  nasib: DepositDecisionInput['nasib'];
  cash: ReturnType<typeof refundFromDrawer>;
}

/**
 * Writes nothing and throws on refusal. Rights, state and reason are checked before approval is
 * asked for, so nobody fetches a PIN for a cancellation these would refuse anyway. The drawer is
 * checked last.
 */
function decide(
  { row, outlet, deposit, rights }: Facts,
  input: DepositDecisionInput,
  isTrusted: boolean,
): { state: PreOrderState; decision: Decision } {
  assertMayManageReservations(deposit.person, outlet);
  const state = preOrderState(row);
  if (!isDpPreOrderCancellable(state)) throw new Error(refusalOf(state));
  const hasBill = openOrderOfSeatedReservation(state) !== null;
  // The person cancelling needs this right himself; an approver's PIN doesn't replace it.
  if (hasBill && !may(deposit.person, holderOf('can_cancel_order'))) {
    throw new Error(PESAN_NOTA_PESANAN_BUTUH_HAK_BATAL);
  }
  const dp = roundRupiah(row.deposit_amount);
  // With a deposit of 50000, "ok" is refused for having under 3 characters; with no deposit and
  // nobody seated, even a blank reason passes.
  const reason = dp > 0 || state.status === 'seated' ? readReason(input.alasan) : input.alasan.trim();
  const wanted: WantedApproval = {
    title: dp > 0 ? 'Persetujuan keputusan DP' : 'Persetujuan batal pesanan',
    question: hasBill
      ? 'Masukkan PIN owner atau manajer yang berhak membatalkan nota.'
      : 'Masukkan PIN owner atau manajer.',
    right: hasBill ? 'can_cancel_order' : undefined,
    details: decisionDetails('Pesanan', row, input, hasBill ? row.order_number : null),
  };
  const approvedBy = dp > 0 ? approverOfDeposit(deposit, input, isTrusted, wanted) : null;
  // Separate from the deposit's approval: somebody trusted to decide on deposits may still need an
  // approver who can cancel orders.
  if (hasBill && cancellingBillNeedsPin(rights) && !may(deposit.approver, canCancelOrders)) {
    throw new PerluPersetujuan('Pembatalan nota pesanan ini butuh persetujuan owner atau manajer.', wanted);
  }
  // A fate sent along with a zero deposit is dropped, so no refund is made and the row's
  // settlement fields stay null.
  const decided = { ...input, nasib: dp > 0 ? input.nasib : null };
  const cash = refundFromDrawer(deposit, row, decided);
  return { state, decision: { reason, approvedBy, nasib: decided.nasib, cash } };
}

function callOff(
  facts: Facts,
  input: DepositDecisionInput,
  isTrusted: boolean,
): CheckedChange<Omit<Decision, 'cash'> & { row: PreOrderRow; shiftId: string | null }> {
  const { row, deposit } = facts;
  const { cash, ...decision } = decide(facts, input, isTrusted).decision;
  return {
    obstacles: [reservationChanged(row), depositInUse(row.id), ...cash.obstacles],
    statements: [callOffStatement(row, { ...decision, userId: input.userId }), ...cash.statements],
    result: { ...decision, row, shiftId: deposit.drawer.shiftId },
  };
}

/**
 * Expects a state that isn't cancellable. Cancelled is tested first, or such a pre-order with a
 * null order_status would be told to sync.
 */
function refusalOf({ status, order_status }: PreOrderState): string {
  if (status === 'cancelled') return 'Pesanan ini sudah dibatalkan.';
  return order_status === null
    ? 'Nota pesanan ini belum ada di tablet ini. Tekan Sinkron lalu coba lagi. Bisa juga dibatalkan dari perangkat yang memprosesnya.'
    : 'Pesanan ini sudah lunas. Yang berlaku untuk nota lunas adalah void atau retur.';
}
