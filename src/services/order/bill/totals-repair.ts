import { query, runBatch, type BatchStatement } from '@/db/database';
import { BATAS_TOLAK } from '@/db/refused-rows';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { updateQuietly } from '@/db/statements';
import { serverNowIso } from '@/lib/server-clock';
import { belumLunas, type OrderRow } from '@/services/order/ground/order-row';

const REPAIRED = 'pulih_karantina_uang_199';

/** Once per device: prices unpaid orders again that the server refused for their money, and sends them anew. */
export async function repairQuarantinedOrderTotals(): Promise<{ dihitungUlang: number; dibiarkan: number }> {
  const result = { dihitungUlang: 0, dibiarkan: 0 };
  if ((await readSetting(REPAIRED)) === '1') return result;
  const orders = await query<OrderRow>(
    `SELECT * FROM orders WHERE is_dirty = 1 AND push_gagal >= ? AND push_alasan LIKE 'verifikasi uang gagal%'`,
    [BATAS_TOLAK],
  );
  const statements: BatchStatement[] = [];
  // This runs at every start, and hardly ever finds anything: pricing is fetched only when it does.
  const recompute = orders.length > 0 ? await import('./recompute-totals') : null;
  for (const order of orders) {
    const isRepairable = belumLunas(order.status) || order.status === 'cancelled';
    const repair = isRepairable && recompute ? await recompute.recomputeOrderTotalsStatement(order) : null;
    if (repair) {
      // The order is waiting to be sent already; only its count of refusals starts anew.
      statements.push(
        repair,
        updateQuietly('orders', order.id, { push_gagal: 0, updated_at: serverNowIso() }),
      );
      result.dihitungUlang += 1;
    } else {
      result.dibiarkan += 1;
    }
  }
  await runBatch([...statements, settingUpsertStatement(REPAIRED, '1')]);
  return result;
}
