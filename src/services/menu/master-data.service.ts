import { queryOptions } from '@tanstack/react-query';
import { getFirst, query, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateRow } from '@/db/statements';
import { SETTLEMENT_TYPES, type SettlementType } from '@/lib/money/payment-methods';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { nextPosition } from './list-position';
import { freeName, logListChange } from './named-list';
import { removalStatements } from './row-removal';

/** Payment methods with names of their own, each under the way in which its money comes in. */
export type NamedPaymentMethod = Tables['payment_methods'];

export interface PaymentMethodInput {
  name: string;
  settlementType: SettlementType;
  /** None: for all outlets. */
  outletId: string | null;
  userId: string;
}

/** The named methods that a cashier can choose now. */
export const activePaymentMethodsQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['payment-methods-active', outletId],
    queryFn: () => listPaymentMethods(false, outletId),
    enabled: outletId !== '',
  });

export const allPaymentMethodsQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['payment-methods-all', outletId],
    queryFn: () => listPaymentMethods(true, outletId),
    enabled: outletId !== '',
  });

/** The outlet's own methods and those that all outlets share. */
export function listPaymentMethods(withInactive: boolean, outletId: string): Promise<NamedPaymentMethod[]> {
  return query(
    `SELECT * FROM payment_methods WHERE (outlet_id = ? OR outlet_id IS NULL)${withInactive ? '' : ' AND is_active = 1'}
     ORDER BY sort_order, name`,
    [outletId],
  );
}

export async function createPaymentMethod({
  name,
  settlementType,
  outletId,
  userId,
}: PaymentMethodInput): Promise<string> {
  const method = await freeName('payment_methods', name, 'Nama metode bayar wajib diisi.', 'Metode');
  if (!SETTLEMENT_TYPES.includes(settlementType)) throw new Error('Jenis penyelesaian tidak dikenal.');
  const id = newId();
  await runBatch([
    insertRow('payment_methods', {
      id,
      outlet_id: outletId,
      name: method,
      settlement_type: settlementType,
      is_active: 1,
      sort_order: await nextPosition('payment_methods'),
      created_at: nowIso(),
    }),
  ]);
  logListChange('payment_method_create', userId, id, { name: method, settlementType });
  return id;
}

export async function setPaymentMethodActive(id: string, active: boolean, userId: string): Promise<void> {
  await runBatch([updateRow('payment_methods', id, { is_active: active ? 1 : 0 })]);
  logListChange(active ? 'payment_method_enable' : 'payment_method_disable', userId, id);
}

/** Only while no payment names the method, alone or as one of several. */
export async function deletePaymentMethod(id: string, userId: string): Promise<void> {
  const used = await getFirst(
    `SELECT 1 FROM orders WHERE payment_method_id = ?
     UNION ALL SELECT 1 FROM order_payments WHERE payment_method_id = ? LIMIT 1`,
    [id, id],
  );
  if (used) {
    throw new Error('Metode ini sudah dipakai di transaksi. Nonaktifkan saja agar riwayat tetap utuh.');
  }
  await runBatch(removalStatements('payment_methods', id));
  logListChange('payment_method_delete', userId, id);
}
