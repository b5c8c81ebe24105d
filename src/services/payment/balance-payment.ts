import { logAction } from '@/db/audit';
import { getFirst, query, runBatch } from '@/db/database';
import { deleteSettingStatement, readSetting, settingUpsertStatement } from '@/db/settings';
import { messageOf } from '@/lib/message-of';
import { amountDue } from '@/lib/money/order-totals';
import { parseObject } from '@/lib/parse-object';
import { createSequences } from '@/lib/one-at-a-time';
import { sinkronSegeraDanTunggu } from '@/lib/sync-request';
import { GalatMeja } from '@/services/central/arena-request';
import { belumLunas, type OrderRow } from '@/services/order/ground/order-row';
import { isHeldElsewhere } from '@/services/order/ground/order-holder';
import { promoteOpenOrderToPaid, type PromoteToPaidRequest } from '@/services/order/pay/pay-bill';
import { periksaKeuanganNota } from '@/services/order/pay/payment-check';
import { chargeMemberBalance, findBalanceMember, undoMemberBalanceCharge } from './member-balance';

/** The member who pays, and the PIN typed for it. */
export interface BalanceChoice {
  memberId: string;
  /** The phone or member number that was typed. */
  foundBy: string;
  pin: string;
}

const MAY_BE_CHARGED = 'Saldo member mungkin sudah terpotong. Periksa saldonya di dashboard.';
const CHARGED_AGAIN =
  'Sambungan ke pusat terputus saat saldo dipotong. Saldonya sudah dikembalikan, jadi bayar sekali lagi.';
const SYNC_WAIT_MS = 45_000;
const NOTHING_CHARGED = 404;

/**
 * Stands from before a charge until its bill is paid by it or the money is back, also when the tablet is switched
 * off in between.
 */
const OPEN_CHARGE = 'saldo_dipotong:';

interface OpenCharge extends Pick<BalanceChoice, 'memberId' | 'foundBy'> {
  /** Who took the payment. */
  userId: string;
  /** What the member had before it. */
  balance: number;
}

const inSequence = createSequences();

/** Has the server charge the member, then stores the bill as paid. Unless both happen, the member gets it back. */
export async function payFromBalance(sale: PromoteToPaidRequest, choice: BalanceChoice): Promise<void> {
  const { orderId } = sale;
  if (!(await sinkronSegeraDanTunggu(SYNC_WAIT_MS))) {
    throw new Error('Nota belum sampai di pusat. Periksa internet lalu coba lagi.');
  }
  await inSequence([orderId], async () => {
    await endCharge(orderId).catch((error: unknown) => {
      throw stillCharged(error);
    });
    // The sync may have brought another payment of the bill, or other dishes.
    await periksaKeuanganNota(sale);
    await chargeAndStore(sale, choice);
  });
}

/** After a sync, which has brought what other tablets did: gives back what an interrupted payment has left charged. */
export async function settleOpenCharges(): Promise<void> {
  const rows = await query<{ orderId: string }>(
    'SELECT substr(key, ?) AS orderId FROM app_settings WHERE substr(key, 1, ?) = ?',
    [OPEN_CHARGE.length + 1, OPEN_CHARGE.length, OPEN_CHARGE],
  );
  for (const { orderId } of rows) {
    await inSequence([orderId], async () => {
      const { isOpen, isElsewhere } = await readBill(orderId);
      // Another tablet may be charging the member for it right now.
      if (!isOpen || !isElsewhere) await endCharge(orderId);
    }).catch((error: unknown) => console.warn('[saldo] potongan belum dikembalikan', error));
  }
}

/**
 * A browser that loses the connection before the answer asks again by itself, without a word, and the server
 * charges each time. So what the member has left tells whether it was once, and a refusal may come second.
 */
async function chargeAndStore(sale: PromoteToPaidRequest, choice: BalanceChoice): Promise<void> {
  const { orderId, userId, totals, dpLayar } = sale;
  const { memberId, foundBy, pin } = choice;
  const jumlah = amountDue({ total: totals.total, deposit_amount: dpLayar });
  if (jumlah <= 0) throw new Error('Tidak ada sisa tagihan untuk dibayar dengan saldo.');
  const before = await readBalance(choice);
  const charge: OpenCharge = { userId, memberId, foundBy, balance: before };
  await runBatch([settingUpsertStatement(OPEN_CHARGE + orderId, JSON.stringify(charge))]);
  try {
    await chargeMemberBalance({ member_id: memberId, order_id: orderId, jumlah, pin, user_id: userId });
    if ((await readBalance(choice)) < before - jumlah) throw new Error(CHARGED_AGAIN);
    await promoteOpenOrderToPaid(sale);
  } catch (error) {
    if (isNo(error) && (await isUntouched(charge))) {
      await forget(orderId);
      throw error;
    }
    const isGivenBack = await endCharge(orderId).catch(() => {
      noteCharge('saldo_member_perlu_dicek', orderId, userId);
      throw stillCharged(error);
    });
    if (!isNo(error)) throw error;
    await forget(orderId);
    throw isGivenBack ? new Error(CHARGED_AGAIN, { cause: error }) : error;
  }
  // The bill is paid; what is left of the note ends after the next sync.
  await forget(orderId).catch(() => undefined);
}

async function readBalance({
  memberId,
  foundBy,
}: Pick<BalanceChoice, 'memberId' | 'foundBy'>): Promise<number> {
  const member = await findBalanceMember(foundBy);
  if (member?.id !== memberId) throw new Error('Saldo member tidak terbaca. Cari membernya lagi.');
  return member.saldo;
}

/** The member has what he had: whatever the server says, nothing was taken, or it is back. */
async function isUntouched(charge: OpenCharge): Promise<boolean> {
  return readBalance(charge).then(
    (balance) => balance === charge.balance,
    () => false,
  );
}

/**
 * Tells whether the member got anything back. Fails when he may still be charged for a bill that isn't paid by
 * it.
 */
async function endCharge(orderId: string): Promise<boolean> {
  const charge = parseObject(await readSetting(OPEN_CHARGE + orderId)) as OpenCharge | null;
  if (!charge) return false;
  const { userId } = charge;
  let isGivenBack = false;
  const { isOpen, isPaidFromBalance, isElsewhere } = await readBill(orderId);
  if (!isPaidFromBalance) {
    try {
      await undoMemberBalanceCharge(orderId, userId);
      isGivenBack = true;
      noteCharge('saldo_member_kembali', orderId, userId);
    } catch (error) {
      const isNothing = error instanceof GalatMeja && error.status === NOTHING_CHARGED;
      const hasNothing = isNothing || (await isUntouched(charge));
      // A charge on a slow way may still arrive, so the question comes again while the bill is open.
      if (isOpen && hasNothing) return false;
      if (isOpen || !isNo(error)) throw error;
      if (!hasNothing) noteCharge('saldo_member_perlu_dicek', orderId, userId);
    }
  } else if (isElsewhere) {
    // The other tablet has charged the member too, and the server can't tell which of the two to give back.
    noteCharge('saldo_member_perlu_dicek', orderId, userId);
  }
  await forget(orderId);
  return isGivenBack;
}

async function readBill(orderId: string) {
  const bill = await getFirst<Pick<OrderRow, 'status' | 'payment_method'>>(
    'SELECT status, payment_method FROM orders WHERE id = ?',
    [orderId],
  );
  const isOpen = bill !== null && belumLunas(bill.status);
  return {
    isOpen,
    isPaidFromBalance: !isOpen && bill?.payment_method === 'saldo',
    isElsewhere: await isHeldElsewhere(query, orderId),
  };
}

/** The server has said no: nothing has changed there. */
function isNo(error: unknown): boolean {
  return error instanceof GalatMeja && error.status !== 0 && error.status < 500;
}

function stillCharged(error: unknown): Error {
  return new Error(`${messageOf(error)} ${MAY_BE_CHARGED}`, { cause: error });
}

function forget(orderId: string): Promise<void> {
  return runBatch([deleteSettingStatement(OPEN_CHARGE + orderId)]);
}

function noteCharge(action: string, targetId: string, userId: string): void {
  void logAction({ category: 'order', action, userId, targetId, targetType: 'order' });
}
