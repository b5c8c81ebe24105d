/*
 * Recomputes the totals of orders that the server kept refusing over their money, and clears their
 * refusal count so they can be pushed again. A setting written in the same batch as the repairs
 * marks the work as done, and later calls return at once with zero counts.
 */
import { query, runBatch, type BatchStatement } from '@/db/database';
import { readSetting, settingStatement } from '@/db/settings';
import { updateRow } from '@/db/statements';
import { calculateOrderTotals } from '@/lib/order-totals';
import { nowIso } from '@/lib/time';
import { belumLunas, type OrderRow } from './money-rules';
import { bacaIsiNota } from './open-orders';
import { totalsColumns } from './order-statements';
import { readLockedTariff, readOutlet, resolveTariff } from './tariff';

const REPAIRED = 'pulih_karantina_uang_199';
/** After so many refusals an order is held back from the push. */
export const BATAS_TOLAK = 3;

/** Once per device: prices unpaid orders again that the server refused for their money, and sends them anew. */
export async function repairQuarantinedOrderTotals(): Promise<{ dihitungUlang: number; dibiarkan: number }> {
  const result = { dihitungUlang: 0, dibiarkan: 0 };
  if ((await readSetting(REPAIRED)) === '1') return result;
  // With a limit of 3, an order refused twice is not picked up, one refused three times is.
  const orders = await query<OrderRow>(
    `SELECT * FROM orders WHERE is_dirty = 1 AND push_gagal >= ? AND push_alasan LIKE 'verifikasi uang gagal%'`,
    [BATAS_TOLAK],
  );
  const statements: BatchStatement[] = [];
  for (const order of orders) {
    // An order in any other status keeps its totals and is merely counted in `dibiarkan`, as is
    // one whose outlet cannot be read.
    const isRepairable = belumLunas(order.status) || order.status === 'cancelled';
    const repair = isRepairable ? await recomputeOrderTotalsStatement(order) : null;
    if (repair) {
      statements.push(repair, updateRow('orders', order.id, { push_gagal: 0, updated_at: nowIso() }));
      result.dihitungUlang += 1;
    } else {
      result.dibiarkan += 1;
    }
  }
  // Runs even without repairs, so that the setting is stored and the search is not repeated.
  await runBatch([...statements, settingStatement(REPAIRED, '1')]);
  return result;
}

async function recomputeOrderTotalsStatement(order: OrderRow): Promise<BatchStatement | null> {
  const outlet = await readOutlet(order.outlet_id);
  if (!outlet) return null;
  const tariff = resolveTariff(outlet, await readLockedTariff(order.id), order);
  const { items, orderDiscount } = await bacaIsiNota(order.id);
  const member = order.loyalty_discount_amount ?? 0;
  const totals = calculateOrderTotals(items, tariff, orderDiscount ? [orderDiscount] : [], member);
  // The delivery fee is not part of the calculated total and is added on top: 50,000 in goods and
  // a fee of 9,000 give 59,000. A missing or negative fee counts as 0.
  return updateRow('orders', order.id, {
    ...totalsColumns({ ...totals, total: totals.total + Math.max(0, order.delivery_fee ?? 0) }),
    loyalty_discount_amount: totals.loyaltyDiscountAmount,
    is_dirty: 1,
  });
}
