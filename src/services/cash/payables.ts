import { queryOptions } from '@tanstack/react-query';
import { auditStatement, logAction } from '@/db/audit';
import { writeChecked } from '@/db/checked-change';
import { resolveOutletId } from '@/db/current-outlet';
import { getFirst, query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import { committed } from '@/lib/committed';
import { canPaySupplier } from '@/lib/people/hak-akses';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { hearNewsFirst } from '@/services/central/hear-news';
import { may, muatPelakuStaf, readPeople } from '@/services/accounts/rights/person';
import { assertCashShift, readCashShift } from './cash-shift';
import { assertPayable, type DebtPaymentInput } from './debt-cash';
import { assertWithinDrawerCash } from './drawer-cash';
import { moveDrawerCash } from './drawer-movement';

/** A purchase that isn't paid in full. */
export interface Payable {
  purchase_order_id: string;
  supplier_id: string | null;
  supplier_name: string | null;
  /** Market traders write no invoices: by its day people know what was delivered. */
  purchase_date: string;
  po_number: string | null;
  total: number;
  paid_amount: number;
  outstanding: number;
  created_at: string | null;
}

const OUTSTANDING_SQL = '(po.total_amount - po.paid_amount)';
/** Half a rupiah that a division has left is no debt. */
const OWED_SQL = `${OUTSTANDING_SQL} > 0.5 AND po.dibatalkan_pada IS NULL`;

export const payablesQuery = queryOptions({
  queryKey: ['payables'],
  queryFn: listPayables,
});

export const payableTotalQuery = queryOptions({
  queryKey: ['payable-total'],
  queryFn: totalPayables,
});

export function listPayables(): Promise<Payable[]> {
  return query(
    `SELECT po.id AS purchase_order_id, po.supplier_id, suppliers.name AS supplier_name,
       po.purchase_date, po.invoice_number AS po_number, po.total_amount AS total,
       po.paid_amount, ${OUTSTANDING_SQL} AS outstanding, po.created_at
     FROM purchase_orders AS po LEFT JOIN suppliers ON suppliers.id = po.supplier_id
     WHERE ${OWED_SQL} ORDER BY po.purchase_date`,
  );
}

export async function totalPayables(): Promise<number> {
  const sum = `SELECT COALESCE(SUM(${OUTSTANDING_SQL}), 0) AS total FROM purchase_orders AS po WHERE ${OWED_SQL}`;
  return (await getFirst<{ total: number }>(sum))?.total ?? 0;
}

/** A payment judges whom it has read with its other facts. */
export async function assertCanPaySupplier(userId: string): Promise<void> {
  judgePayer(await muatPelakuStaf(userId));
}

/** Pays a supplier for one purchase, wholly or in part. */
export async function recordSupplierPayment(
  input: DebtPaymentInput & { purchaseOrderId: string },
): Promise<void> {
  const { purchaseOrderId, shiftId, amount, method, userId } = input;
  await hearNewsFirst();
  const ownOutletId = await resolveOutletId();
  const { outletId, label } = await writeChecked(
    async (read) => {
      const [purchase] = await read<Tables['purchase_orders'] & { supplier_name: string | null }>(
        `SELECT po.*, suppliers.name AS supplier_name FROM purchase_orders AS po
         LEFT JOIN suppliers ON suppliers.id = po.supplier_id WHERE po.id = ?`,
        [purchaseOrderId],
      );
      const outlet = purchase?.outlet_id || ownOutletId;
      const person = (await readPeople(read, [userId]))(userId);
      return { purchase, person, outlet, drawer: await readCashShift(read, shiftId, outlet) };
    },
    ({ purchase, person, outlet, drawer }) => {
      judgePayer(person);
      if (!purchase) throw new Error('Purchase order tidak ditemukan.');
      if (purchase.dibatalkan_pada) {
        throw new Error('Pembelian ini sudah dibatalkan dan tidak punya hutang.');
      }
      const paid = purchase.paid_amount;
      assertPayable(amount, purchase.total_amount - paid, 'hutang');
      const cashShiftId = method === 'cash' ? shiftId : null;
      if (method === 'cash') assertCashShift(drawer, shiftId, outlet, 'payable');
      if (cashShiftId) assertWithinDrawerCash(drawer.expected, amount, 'Bayar pemasok tunai');
      const description = 'Bayar hutang supplier';
      const cash = moveDrawerCash(cashShiftId, { type: 'cash_out', amount, description, userId });
      const now = nowIso();
      return {
        obstacles: [
          {
            condition: `NOT EXISTS (SELECT 1 FROM purchase_orders WHERE id = ? AND total_amount IS ? AND paid_amount IS ?
              AND dibatalkan_pada IS NULL)`,
            values: [purchaseOrderId, purchase.total_amount, purchase.paid_amount],
          },
          ...cash.obstacles,
        ],
        statements: [
          ...cash.statements,
          insertRow('supplier_payments', {
            id: newId(),
            outlet_id: outlet,
            supplier_id: purchase.supplier_id,
            purchase_order_id: purchaseOrderId,
            shift_id: shiftId,
            cash_mutation_id: cash.movementId,
            amount,
            method,
            paid_at: now,
            notes: input.notes?.trim() || null,
            created_by: userId,
            created_at: now,
          }),
          {
            statement: `UPDATE purchase_orders SET paid_amount = paid_amount + ?, is_dirty = 1
              WHERE id = ?`,
            values: [amount, purchaseOrderId],
          },
          auditStatement({
            category: 'setting',
            action: 'supplier_payment',
            userId,
            targetId: purchaseOrderId,
            targetType: 'purchase_order',
            shiftId,
            amountBefore: paid,
            amountAfter: paid + amount,
            detail: { supplierId: purchase.supplier_id, amount, method },
          }),
        ],
        result: { outletId: outlet, label: purchase.supplier_name || 'Supplier' },
      };
    },
  );
  void logAction({
    category: 'stock',
    action: 'supplier_payment',
    userId,
    targetId: purchaseOrderId,
    targetType: 'purchase_order',
    detail: { amount, method },
  });
  if (!shiftId) return;
  committed({
    kind: 'cash',
    userId,
    outletId,
    shiftId,
    money: [{ method, amount }],
    reason: 'kas_keluar',
    note: `Bayar hutang: ${label}`,
  });
}

function judgePayer(person: StaffActor | null): void {
  if (!person) throw new Error('Pengguna tidak dikenal.');
  if (!may(person, canPaySupplier)) {
    throw new Error(
      'Anda tidak berwenang membayar hutang supplier. Minta owner atau manajer yang berhak melakukannya.',
    );
  }
}
