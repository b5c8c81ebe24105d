import { query, runBatch } from '@/db/background';
import { serverNowIso } from '@/lib/server-clock';
import type { PulledTables } from '@/sync/ground/statement';
import { copiesOf, factsOf, isUnpaid } from './bill-copy';
import { readToldBills, rememberBillStatement, withUnanswered } from './told-bills';

/**
 * The server may have taken these bills, though its answer is lost. If they are changed back here before it comes, its
 * copy isn't somebody else's wish.
 */
export async function rememberUnansweredBills(sent: PulledTables): Promise<void> {
  const bills = [...copiesOf(sent)].filter(([, { order }]) => isUnpaid(order));
  if (bills.length === 0) return;
  const ids = bills.map(([id]) => id);
  const told = await readToldBills(ids, query);
  await runBatch(
    bills.flatMap(([id, bill]) => {
      const known = told.get(id);
      return known ? [rememberBillStatement(id, withUnanswered(known, factsOf(bill), serverNowIso()))] : [];
    }),
  );
}
