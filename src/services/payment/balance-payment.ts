import { logAction } from '@/db/audit';
import { getFirst, query, runBatch } from '@/db/database';
import { deleteSettingStatement, readSetting, settingUpsertStatement } from '@/db/settings';
import { messageOf } from '@/lib/message-of';
import { formatRupiah } from '@/lib/money/money';
import { amountDue } from '@/lib/money/order-totals';
import { parseObject } from '@/lib/parse-object';
import { createSequences } from '@/lib/one-at-a-time';
import { sinkronSegeraDanTunggu } from '@/lib/sync-request';
import { assertDishesUnpaid } from '@/services/bills/central-check';
import { wasTakenOver } from '@/services/bills/take-over';
import { GalatMeja } from '@/services/central/arena-request';
import { noticeStatement } from '@/services/kitchen/kept-notices';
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
 * Stands from before a charge until its bill is paid by it or over, also when the tablet is switched off in between.
 */
const OPEN_CHARGE = 'saldo_dipotong:';

interface OpenCharge extends Pick<BalanceChoice, 'memberId' | 'foundBy'> {
  /** Who took the payment. */
  userId: string;
  /** What the member has without it. */
  balance: number;
  /**
   * It is back. Another tablet may have paid the bill with that very charge, which shows only once the server has heard
   * of its payment.
   */
  isBack?: boolean;
}

const inSequence = createSequences();

/** Has the server charge the member, then stores the bill as paid. Unless both happen, the member gets it back. */
export async function payFromBalance(sale: PromoteToPaidRequest, choice: BalanceChoice): Promise<void> {
  const { orderId, userId, totals, dpLayar } = sale;
  const { memberId, foundBy } = choice;
  if (!(await sinkronSegeraDanTunggu(SYNC_WAIT_MS))) {
    throw new Error('Nota belum sampai di pusat. Periksa internet lalu coba lagi.');
  }
  await inSequence([orderId], async () => {
    // The sync may have brought another payment of the bill, or other dishes.
    await periksaKeuanganNota(sale);
    const jumlah = amountDue({ total: totals.total, deposit_amount: dpLayar });
    if (jumlah <= 0) throw new Error('Tidak ada sisa tagihan untuk dibayar dengan saldo.');
    // On a slow way, what it has brought is older than another tablet's payment.
    const [balance] = await Promise.all([readBalance(choice), assertDishesUnpaid(orderId, [])]);
    const before = await giveBackEarlier(orderId, { userId, memberId, foundBy, balance }, jumlah);
    await chargeAndStore(sale, choice, before, jumlah);
  });
}

/**
 * After a sync, which has brought what other tablets did: gives back what an interrupted payment has left charged. Tells
 * whether there is something new for people to read.
 */
export async function settleOpenCharges(): Promise<boolean> {
  const rows = await query<{ orderId: string }>(
    'SELECT substr(key, ?) AS orderId FROM app_settings WHERE substr(key, 1, ?) = ?',
    [OPEN_CHARGE.length + 1, OPEN_CHARGE.length, OPEN_CHARGE],
  );
  let hasNews = false;
  for (const { orderId } of rows) {
    await inSequence([orderId], async () => {
      const { isOpen, isElsewhere } = await readBill(orderId);
      // Another tablet may be charging the member for it right now.
      if (isOpen && isElsewhere) return;
      if (await tellUnpaid(orderId)) hasNews = true;
      else await endCharge(orderId);
    }).catch((error: unknown) => console.warn('[saldo] potongan belum dikembalikan', error));
  }
  return hasNews;
}

/**
 * Only one charge for a bill may stand: a payment may have been cut off, here or at another tablet, or be one that the
 * server hasn't heard of yet. Gives what the member has without them.
 */
async function giveBackEarlier(orderId: string, now: OpenCharge, jumlah: number): Promise<OpenCharge> {
  const left = await readCharge(orderId);
  const mayStand = left !== null && !left.isBack;
  const isGivenBack = mayStand
    ? await endCharge(orderId).catch((error: unknown) => {
        throw stillCharged(error);
      })
    : wasTakenOver(orderId) && (await giveBackElsewhere(orderId, now, jumlah));
  if (!isGivenBack) return { ...now, isBack: left?.isBack };
  return { ...now, balance: await readBalance(now), isBack: true };
}

/** Tells whether another tablet had charged anybody. */
async function giveBackElsewhere(orderId: string, now: OpenCharge, jumlah: number): Promise<boolean> {
  if ((await readBill(orderId)).hasBalanceDeposit) return false;
  // The answer may get lost.
  await keep(orderId, { ...now, balance: now.balance + jumlah, isBack: true });
  try {
    await undoMemberBalanceCharge(orderId, now.userId);
    return true;
  } catch (error) {
    if (isNo(error)) return false;
    throw error;
  }
}

/**
 * A browser that loses the connection before the answer asks again by itself, without a word, and the server
 * charges each time. So what the member has left tells whether it was once, and a refusal may come second.
 */
async function chargeAndStore(
  sale: PromoteToPaidRequest,
  { pin }: BalanceChoice,
  before: OpenCharge,
  jumlah: number,
): Promise<void> {
  const { orderId, userId } = sale;
  const { memberId, balance } = before;
  await keep(orderId, { ...before, isBack: false });
  const leave = () => (before.isBack ? keep(orderId, before) : forget(orderId));
  try {
    await chargeMemberBalance({ member_id: memberId, order_id: orderId, jumlah, pin, user_id: userId });
    if ((await readBalance(before)) < balance - jumlah) throw new Error(CHARGED_AGAIN);
    await promoteOpenOrderToPaid(sale);
  } catch (error) {
    if (isNo(error) && (await isUntouched(before))) {
      await leave();
      throw error;
    }
    const isGivenBack = await endCharge(orderId).catch(() => {
      noteCharge('saldo_member_perlu_dicek', orderId, userId);
      throw stillCharged(error);
    });
    if (!isNo(error)) throw error;
    if (!isGivenBack) await leave();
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
  const charge = await readCharge(orderId);
  if (!charge) return false;
  const { userId, isBack } = charge;
  let isGivenBack = false;
  const { isOpen, isPaidFromBalance, isElsewhere } = await readBill(orderId);
  if (isBack) {
    if (isOpen) return false;
  } else if (!isPaidFromBalance) {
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
  await (isGivenBack && isOpen ? keep(orderId, { ...charge, isBack: true }) : forget(orderId));
  return isGivenBack;
}

/**
 * Paid from the balance at another tablet, whose charge was taken for this one's and given back: the member still has the
 * money. Tells whether that is so.
 */
async function tellUnpaid(orderId: string): Promise<boolean> {
  const charge = await readCharge(orderId);
  const { isPaidFromBalance, number, due } = await readBill(orderId);
  if (!charge || !isPaidFromBalance || (await readBalance(charge)) < charge.balance) return false;
  const pesan = `Nota ${number} dibayar dengan saldo member di tablet lain, tetapi ${formatRupiah(due)} sudah kembali ke saldonya. Periksa saldonya di dashboard, lalu tagih lagi membernya.`;
  const key = OPEN_CHARGE + orderId;
  await runBatch([
    noticeStatement({ orderId: key, judul: 'Saldo member belum terpotong', pesan }),
    deleteSettingStatement(key),
  ]);
  return true;
}

type BillRow = Pick<
  OrderRow,
  'status' | 'payment_method' | 'local_order_number' | 'total' | 'deposit_amount' | 'dp_saldo'
>;

async function readBill(orderId: string) {
  const bill = await getFirst<BillRow>(
    'SELECT status, payment_method, local_order_number, total, deposit_amount, dp_saldo FROM orders WHERE id = ?',
    [orderId],
  );
  const isOpen = bill !== null && belumLunas(bill.status);
  return {
    isOpen,
    isPaidFromBalance: !isOpen && bill?.payment_method === 'saldo',
    isElsewhere: await isHeldElsewhere(query, orderId),
    /** Charged for the bill as well, when the guest paid a part of it by phone. */
    hasBalanceDeposit: (bill?.dp_saldo ?? 0) > 0,
    number: bill?.local_order_number ?? '',
    due: bill ? amountDue(bill) : 0,
  };
}

/** The server has said no: nothing has changed there. */
function isNo(error: unknown): boolean {
  return error instanceof GalatMeja && error.status !== 0 && error.status < 500;
}

function stillCharged(error: unknown): Error {
  return new Error(`${messageOf(error)} ${MAY_BE_CHARGED}`, { cause: error });
}

async function readCharge(orderId: string): Promise<OpenCharge | null> {
  return parseObject(await readSetting(OPEN_CHARGE + orderId)) as OpenCharge | null;
}

function keep(orderId: string, charge: OpenCharge): Promise<void> {
  return runBatch([settingUpsertStatement(OPEN_CHARGE + orderId, JSON.stringify(charge))]);
}

function forget(orderId: string): Promise<void> {
  return runBatch([deleteSettingStatement(OPEN_CHARGE + orderId)]);
}

function noteCharge(action: string, targetId: string, userId: string): void {
  void logAction({ category: 'order', action, userId, targetId, targetType: 'order' });
}
