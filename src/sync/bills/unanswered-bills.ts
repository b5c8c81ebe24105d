import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { serverNowIso } from '@/lib/server-clock';
import type { PulledTables } from '@/sync/ground/statement';
import { copiesOf, billFactsOf, isUnpaid } from './bill-copy';
import { readToldBills, rememberBillStatement, withUnanswered } from './told-bills';

/**
 * Before they leave: the server may take these bills, though its answer never comes. If they are changed back here until
 * then, its copy isn't somebody else's wish.
 */
export async function leavingBillStatements(sent: PulledTables): Promise<BatchStatement[]> {
  const bills = [...copiesOf(sent)].filter(([, { order }]) => isUnpaid(order));
  if (bills.length === 0) return [];
  const told = await readToldBills(
    bills.map(([id]) => id),
    query,
  );
  return bills.flatMap(([id, bill]) => {
    const known = told.get(id);
    return known ? [rememberBillStatement(id, withUnanswered(known, billFactsOf(bill), serverNowIso()))] : [];
  });
}
