import * as background from '@/db/background';
import { writeChecked } from '@/db/checked-change';
import { isUnheardPayment } from '@/db/refused-rows';
import { familyOf } from '@/lib/derived-id';
import { textOf } from '@/lib/parse-object';
import { firstNoticeStatement } from '@/services/kitchen/kept-notices';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';
import { copiesOf, billFactsOf, isSettled } from './bill-copy';
import { billNotices } from './bill-notices';
import { withKnownLines } from './lone-orders';
import { readFacts } from './read-bills';
import { settlePortions } from './settle-portions';
import { discountedBills } from './stray-discounts';
import { rememberBillStatement } from './told-bills';

/**
 * The server takes one payment for a bill, and refuses the one that was taken here as well. What had been called off here
 * before goes unheard with it, though the guest may have paid for that elsewhere.
 */
export async function tellOutpaidDishes(pulled: PulledTables): Promise<void> {
  const { orders = [], order_items, order_discounts } = pulled;
  const outpaid = await findOutpaid(orders);
  if (outpaid.size === 0) return;
  const servers = copiesOf({
    orders: orders.filter(({ id }) => outpaid.has(textOf(id))),
    order_items,
    order_discounts,
  });
  const lines = [...servers.values()].flatMap((server) => server.lines);
  const here = await background.query<PulledRow>(
    'SELECT id FROM order_items WHERE order_id IN (SELECT value FROM json_each(?))',
    [JSON.stringify([...outpaid])],
  );
  const families = [...new Set([...lines, ...here].map(({ id }) => familyOf(textOf(id))))];
  const hasNews = await writeChecked(
    (read) => readFacts(read, [...outpaid], families),
    (facts) => {
      // It comes again with each change there.
      const news = [...servers].filter(([id]) => !isSettled({ status: facts.told.get(id)?.isi.status }));
      const changes = new Map(
        news.map(([id, pulled]) => {
          const before = facts.local.get(id)!;
          const server = withKnownLines(pulled, before, facts.told.get(id));
          return [id, { before, server, now: server }];
        }),
      );
      const troubles = settlePortions(changes, facts, {}).filter(({ kind }) => kind === 'overpaid');
      const notices = billNotices(troubles, { ...facts, discounted: discountedBills(changes, facts) });
      return {
        statements: [
          ...news.map(([id, server]) => rememberBillStatement(id, { isi: billFactsOf(server), ubahan: {} })),
          ...notices.map(firstNoticeStatement),
        ],
        result: notices.length > 0,
      };
    },
    background,
  );
  if (hasNews) await useKitchenPrintStore.getState().muatKabar();
}

/** Paid here, and by another payment at the server. */
async function findOutpaid(orders: readonly PulledRow[]): Promise<Set<string>> {
  const paid = orders.filter(({ status, refunded_at }) => status === 'paid' && !refunded_at);
  if (paid.length === 0) return new Set();
  const rows = await background.query<{ id: string }>(
    `SELECT nota.id FROM json_each(?) AS tarikan CROSS JOIN orders AS nota ON nota.id = tarikan.value ->> 0
     WHERE nota.struk_kode <> tarikan.value ->> 1 AND ${isUnheardPayment('nota')}`,
    [JSON.stringify(paid.map(({ id, struk_kode }) => [id, struk_kode ?? null]))],
  );
  return new Set(rows.map(({ id }) => id));
}
