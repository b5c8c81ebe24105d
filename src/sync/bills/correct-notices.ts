import { query, runBatch } from '@/db/background';
import { IS_UNDONE_SALE_SQL } from '@/db/order-status';
import {
  forgetNoticeStatement,
  listKeptNotices,
  noticeStatement,
  type CorrectedNotices,
  type KeptNotice,
} from '@/services/kitchen/kept-notices';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import { stillDueNotices } from './due-dishes';
import { stillOverpaid } from './overpaid-dishes';

/** People may have seen to what they were told, here or on another tablet, or more may have been heard of it since. */
export async function correctNotices(): Promise<void> {
  const told = await listKeptNotices(query);
  const corrected = [
    ...(await stillDueNotices(told)),
    ...(await stillOverpaid(told)),
    ...(await stillWithoutDiscount(told)),
  ];
  const changes = corrected.filter(([notice, now]) => JSON.stringify(now) !== JSON.stringify([notice]));
  if (changes.length === 0) return;
  await runBatch(
    changes.flatMap(([{ orderId }, now]) => [forgetNoticeStatement(orderId), ...now.map(noticeStatement)]),
  );
  await useKitchenPrintStore.getState().muatKabar();
}

/** Whoever got back all that they paid has nothing more to get off it. */
async function stillWithoutDiscount(told: readonly KeptNotice[]): Promise<CorrectedNotices> {
  const notices = told.filter((notice): notice is KeptNotice & { sale: string } => 'sale' in notice);
  if (notices.length === 0) return [];
  const undone = await query<{ id: string }>(
    `SELECT id FROM orders WHERE id IN (SELECT value FROM json_each(?)) AND ${IS_UNDONE_SALE_SQL}`,
    [JSON.stringify(notices.map(({ sale }) => sale))],
  );
  return notices.map((notice) => [notice, undone.some(({ id }) => id === notice.sale) ? [] : [notice]]);
}
