import type { ArenaUnit } from '@/lib/arena/records';
import { messageOf } from '@/lib/message-of';
import { gabungKeBillArena, periksaGabungKeArena } from '@/services/bills/arena-bills';
import type { OpenCentralBill } from '@/services/bills/central-bill';
import type { BillMergeChoice } from '@/services/bills/merge-bills';
import {
  finishArenaSession,
  startArenaSession,
  type FinishedSession,
  type SessionStart,
  type StartedSession,
} from './games';
import { readSessionBills } from './session-bills';

/** A game begins and ends: its clock at the central server, and its bills on this tablet. */

export interface GameStart {
  unit: ArenaUnit['unit'];
  start: Omit<SessionStart, 'unit_id' | 'tagihan_tamu_id'>;
  /** The guest's food, which joins the game's bill. */
  food: BillMergeChoice | null;
  /** The rent's bill is opened at the counter at once. */
  paysNow: boolean;
}

export interface StartedGame {
  session: StartedSession;
  /** What is left to do by hand. */
  warning: string | null;
  /** The rent's bill is at the counter, or its cashier would rather not. */
  wasBillOpened: boolean;
}

/** Fails only where no game has begun. Once the server has begun it, it runs, whatever happens to the bills. */
export async function startGame(
  { unit, start, food, paysNow }: GameStart,
  openBill: OpenCentralBill,
): Promise<StartedGame> {
  if (food) await periksaGabungKeArena(food);
  const guestBillId = food?.kartu.tagihanId;
  const session = await startArenaSession({
    ...start,
    unit_id: unit.id,
    ...(guestBillId && { tagihan_tamu_id: guestBillId }),
  });
  const isOn = `Main di ${unit.nama} sudah dimulai`;
  const unjoined = food && (await whyNotJoined(session, food, start.user_id, unit.nama));
  const warning =
    unjoined &&
    `${isOn}, tetapi bill kafe belum tergabung: ${unjoined} Gabungkan nanti dari layar bayar lewat Gabung.`;
  if (!paysNow || !session.order_id) return { session, warning, wasBillOpened: false };
  const refusal = await openBill(session.order_id);
  if (!refusal) return { session, warning, wasBillOpened: true };
  return {
    session,
    warning: [`${isOn}. ${refusal}`, warning].filter(Boolean).join(' '),
    wasBillOpened: false,
  };
}

/** Stops the clock and leads to what the guests owe. Gives why that couldn't be opened: the game is over all the same. */
export async function finishGame(
  sessionId: string,
  userId: string,
  openBill: OpenCentralBill,
  unitId: string,
): Promise<string | null> {
  const billId = await billOfFinished(sessionId, await finishArenaSession(sessionId, userId, unitId));
  return billId ? openBill(billId) : null;
}

async function whyNotJoined(
  { id }: StartedSession,
  food: BillMergeChoice,
  userId: string,
  unitName: string,
): Promise<string | null> {
  try {
    await gabungKeBillArena(id, food, userId, unitName);
    return null;
  } catch (error) {
    return messageOf(error);
  }
}

async function billOfFinished(
  sessionId: string,
  { order_id, rincian }: FinishedSession,
): Promise<string | undefined> {
  const isRentDue = (rincian?.per_menit ?? 0) > 0;
  if (isRentDue && order_id) return order_id;
  // A game that was paid before may still have food on its bill.
  const bills = await readSessionBills(sessionId);
  return (bills.find(({ isApart }) => !isApart) ?? bills[0])?.id;
}
