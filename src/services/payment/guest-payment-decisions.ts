import { runBatch, type BatchStatement } from '@/db/database';
import { readSetting } from '@/db/settings';
import { guestPaymentsOf, type PembayaranTamu } from '@/lib/order/guest-payment';
import { parseObject, textOf } from '@/lib/parse-object';
import { nowIso } from '@/lib/time';
import { requireGuestPaymentRight } from '@/services/accounts/rights/payment';
import type { ServerQuestion } from '@/services/central/ask-server';
import { askAboutGuestMoney } from '@/services/central/guest-request';

/** The central server keeps each guest's payment until a tablet has said what became of it. */

export class GuestPaymentError extends Error {
  override readonly name = 'GuestPaymentError';

  constructor(
    message: string,
    /** 0 when the server wasn't reached. */
    readonly status: number,
  ) {
    super(message);
  }
}

/** Accepted here, and not yet known to the server: payment by payment the order that was paid with it. */
const PENDING_KEY = 'bayar_tamu_tertunda';
/** The server doesn't know the payment any more, or somebody has decided already. */
const IS_OVER = [404, 409];

export async function listGuestPayments(): Promise<PembayaranTamu[]> {
  return guestPaymentsOf(await callGuestPaymentApi(''));
}

/** Keeps the payment for this tablet, so that no other settles its bill too. */
export async function claimGuestPayment(id: string, userId: string): Promise<void> {
  await requireGuestPaymentRight(userId);
  await callGuestPaymentApi(pathOf(id, 'klaim'), { method: 'POST', body: { user_id: userId } });
}

/** Says that the payment pays nothing here. Only the server can take that note. */
export async function closeGuestPayment(
  id: string,
  decision: { hasil: 'ditolak' | 'manual'; alasan: string },
  userId: string,
): Promise<void> {
  await requireGuestPaymentRight(userId);
  await decide(id, { user_id: userId, ...decision });
}

/** What doesn't reach the server now is said again with the next look at its list. */
export async function reportGuestPaymentAccepted(id: string, orderId: string, userId: string): Promise<void> {
  await requireGuestPaymentRight(userId);
  await runBatch([acceptanceStatement(id, orderId)]);
  await decide(id, { user_id: userId, hasil: 'diterima', order_id: orderId });
  await runBatch([acceptanceStatement(id, null)]);
}

/** Says again what the server hasn't heard yet. Gives the payments that it still can't hear of. */
export async function resendPendingGuestReports(userId: string): Promise<string[]> {
  const unheard: string[] = [];
  for (const [id, orderId] of Object.entries(await pendingAcceptances())) {
    const failure = await failureOfReport(id, orderId, userId);
    if (failure === null || IS_OVER.includes(failure)) await runBatch([acceptanceStatement(id, null)]);
    else if (failure === 0 || failure >= 500) unheard.push(id);
  }
  return unheard;
}

async function pendingAcceptances(): Promise<Record<string, string>> {
  const entries = Object.entries(parseObject(await readSetting(PENDING_KEY)) ?? {});
  return Object.fromEntries(entries.map(([id, orderId]) => [id, textOf(orderId)]));
}

/**
 * Notes the payment, or forgets it without an order. In one step, so that two payments settled at once don't forget
 * each other.
 */
export function acceptanceStatement(id: string, orderId: string | null): BatchStatement {
  return {
    statement: `INSERT INTO app_settings (key, value, updated_at) VALUES (?, json_patch('{}', json_object(?, ?)), ?)
     ON CONFLICT (key) DO UPDATE SET updated_at = excluded.updated_at,
       value = json_patch(CASE WHEN json_valid(value) THEN value ELSE '{}' END, json_object(?, ?))`,
    values: [PENDING_KEY, id, orderId, nowIso(), id, orderId],
  };
}

async function failureOfReport(id: string, orderId: string, userId: string): Promise<number | null> {
  try {
    await decide(id, { user_id: userId, hasil: 'diterima', order_id: orderId });
    return null;
  } catch (error) {
    return error instanceof GuestPaymentError ? error.status : 0;
  }
}

async function decide(id: string, decision: object): Promise<void> {
  await callGuestPaymentApi(pathOf(id, 'putus'), { method: 'POST', body: decision });
}

const pathOf = (id: string, step: string) => `/${encodeURIComponent(id)}/${step}`;

function callGuestPaymentApi(
  path: string,
  options: Pick<ServerQuestion, 'method' | 'body'> = {},
): Promise<unknown> {
  return askAboutGuestMoney(
    { path: `/api/v1/mobile/sync/pembayaran-tamu${path}`, ...options },
    'Pusat belum bisa memproses pembayaran ini.',
    (message, status) => new GuestPaymentError(message, status),
  );
}
