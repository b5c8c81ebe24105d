import * as background from '@/db/background';
import { writeChecked } from '@/db/checked-change';
import type { BatchStatement, Query, SqlValue } from '@/db/database';
import { familySql, inFamilySql } from '@/db/families';
import { paymentRowsCte } from '@/db/pembayaran-nota';
import { DECIDED_PAYMENT_KEY } from '@/db/refused-rows';
import { deleteSettingStatement } from '@/db/settings';
import type { MovedMoney } from '@/lib/committed';
import { derivedId } from '@/lib/derived-id';
import { nowIso } from '@/lib/time';
import { movementStatement } from '@/services/cash/drawer-movement';
import { noticeStatement } from '@/services/kitchen/kept-notices';
import { refreshLowStockAlertCount } from '@/services/stock/low-stock';
import { readMissingGoods, balancingIdOf, type UnbalancedGoods } from '@/services/stock/payment-goods';
import { stockMovementStatements } from '@/services/stock/stock-movement';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import type { PulledRow } from '@/sync/ground/statement';
import { forgottenPaymentNotices, type ForgottenPayment } from './forgotten-payment-notices';

/** What waits with a refused payment until that is settled. */
const OF_PAYMENT = [
  'refunds',
  'receivables',
  'loyalty_point_logs',
  'loyalty_birthday_claims',
  'voucher_usages',
] as const;

/** The server's copy of the order, which tells whose payment counts, may come only with a later part of the list. */
export function decidedPaymentStatement(isDecided: string, values: readonly SqlValue[]): BatchStatement {
  return {
    statement: `INSERT OR REPLACE INTO app_settings (key, value, updated_at)
      ${paymentRowsCte(isDecided)}
      SELECT '${DECIDED_PAYMENT_KEY}' || id, json_object('code', struk_kode, 'shiftId', shift_id, 'cash',
        IIF(status = 'paid', (SELECT COALESCE(SUM(nilai - dp), 0) FROM bn_bayar WHERE metode = 'cash')
          + IIF(payment_method = 'cash', tip_amount, 0), 0),
        'cashless', json((SELECT json_group_array(json_object('method', metode, 'amount', nilai))
          FROM (SELECT metode, SUM(nilai - dp) + IIF(payment_method = metode, tip_amount, 0) AS nilai
            FROM bn_bayar WHERE orders.status = 'paid' AND metode NOT IN ('cash', 'credit') GROUP BY metode))),
        'dishes', json((SELECT json_group_array(json_object('id', id, 'name', name, 'quantity', quantity))
          FROM order_items WHERE order_id = orders.id AND orders.status = 'paid' AND cancelled = 0
            AND added_by_promo IS NULL AND synced_at IS NULL))), ?
      FROM orders WHERE id IN (SELECT id FROM bn_nota) AND struk_kode <> ''`,
    values: [...values, nowIso()],
  };
}

interface RefusedPayment extends ForgottenPayment {
  key: string;
  shiftId: string | null;
  /** What came into the drawer with it and was given back, both of which nobody else knows. */
  cashBack: number;
  refundedBy: string | null;
  /** The owner has made a sale of its own out of it. */
  saleId: string | null;
  goods: UnbalancedGoods[];
}

interface StoredPayment extends Omit<RefusedPayment, 'goods' | 'left' | 'dishes'> {
  code: string;
  cash: number;
  cashless: string | null;
  givenBack: number;
  dishes: string | null;
}

/**
 * Guests whose money was taken on two tablets have eaten once. Where the owner lets the other payment count, this one
 * goes with all that hangs on it: its goods are in stock again, and its refund isn't taken for one of the other payment.
 */
export async function forgetRefusedPayments(): Promise<void> {
  const { hasMoved, hasNews } = await writeChecked(
    readReplacedPayments,
    (payments) => {
      const notices = payments.filter(({ saleId }) => !saleId).flatMap(forgottenPaymentNotices);
      return {
        statements:
          payments.length > 0
            ? [...payments.flatMap(forgetStatements), ...notices.map(noticeStatement)]
            : null,
        result: { hasMoved: payments.some(({ goods }) => goods.length > 0), hasNews: notices.length > 0 },
      };
    },
    background,
  );
  if (hasMoved) void refreshLowStockAlertCount();
  if (hasNews) await useKitchenPrintStore.getState().muatKabar();
}

async function readReplacedPayments(read: Query): Promise<RefusedPayment[]> {
  const payments = await read<StoredPayment>(
    `SELECT key, nota.id AS orderId, nota.local_order_number AS number, value ->> 'code' AS code,
       value ->> 'shiftId' AS shiftId, (SELECT id FROM orders WHERE struk_kode = value ->> 'code') AS saleId,
       value ->> 'cash' AS cash, value ->> 'cashless' AS cashless,
       COALESCE(SUM(refunds.amount + refunds.tip_amount), 0) AS givenBack,
       MIN(value ->> 'cash', COALESCE(SUM(keluar.amount), 0)) AS cashBack, MAX(keluar.created_by) AS refundedBy,
       IIF(COUNT(refunds.id) = 0, value -> 'dishes', NULL) AS dishes,
       NULLIF(nota.customer_name, '') AS guest, users.name AS drawer, shifts.status = 'open' AS isOpen
     FROM app_settings CROSS JOIN orders AS nota ON nota.id = substr(key, ${DECIDED_PAYMENT_KEY.length + 1})
     LEFT JOIN refunds ON refunds.order_id = nota.id AND refunds.synced_at IS NULL
     LEFT JOIN cash_mutations AS keluar ON keluar.id = refunds.cash_mutation_id
     LEFT JOIN shifts ON shifts.id = value ->> 'shiftId'
     LEFT JOIN users ON users.id = shifts.user_id
     WHERE key GLOB '${DECIDED_PAYMENT_KEY}*' AND nota.struk_kode IS NOT value ->> 'code' GROUP BY key`,
  );
  return Promise.all(
    payments.map(async ({ code, cash, cashless, givenBack, ...payment }) => ({
      ...payment,
      left: leftOf(
        [{ method: 'cash', amount: cash }, ...(JSON.parse(cashless ?? '[]') as MovedMoney['money'])],
        givenBack,
      ),
      dishes: await readLostDishes(read, payment.dishes),
      goods: payment.saleId ? [] : await readMissingGoods(read, code),
    })),
  );
}

/** What a guest who paid in several ways gets back is cash, as far as there was any. */
function leftOf(paid: MovedMoney['money'], givenBack: number): MovedMoney['money'] {
  let back = givenBack;
  return paid.map(({ method, amount }) => {
    const left = Math.max(0, amount - back);
    back -= amount - left;
    return { method, amount: left };
  });
}

/** Of what only this tablet had on the bill, all that stands nowhere now. */
function readLostDishes(read: Query, dishes: string | null): Promise<PulledRow[]> {
  return read(
    `SELECT value ->> 'id' AS id, value ->> 'name' AS name, value ->> 'quantity' AS quantity FROM json_each(?)
     WHERE NOT EXISTS (SELECT 1 FROM order_items AS baris WHERE ${inFamilySql('baris.id', familySql("value ->> 'id'"))})`,
    [dishes],
  );
}

function forgetStatements(payment: RefusedPayment): BatchStatement[] {
  const { key, orderId, saleId, goods } = payment;
  return [
    ...(saleId
      ? OF_PAYMENT.map((table) => ({
          statement: `UPDATE ${table} SET order_id = ? WHERE order_id = ? AND synced_at IS NULL`,
          values: [saleId, orderId],
        }))
      : [...drawerStatements(payment), ...removalStatements(orderId)]),
    ...goods.flatMap((missing) => returnStatements(orderId, missing)),
    deleteSettingStatement(key),
  ];
}

/** The money was in the drawer before it was given back. */
function drawerStatements({
  orderId,
  number,
  shiftId,
  cashBack,
  refundedBy,
}: RefusedPayment): BatchStatement[] {
  if (!shiftId || cashBack <= 0) return [];
  return [
    movementStatement(derivedId(orderId, shiftId, 'pembayaran kedua'), shiftId, {
      type: 'cash_in',
      amount: cashBack,
      description: `Pembayaran kedua nota ${number}, sudah dikembalikan`,
      userId: refundedBy!,
    }),
  ];
}

function removalStatements(orderId: string): BatchStatement[] {
  const unsent = 'order_id = ? AND synced_at IS NULL';
  return [
    {
      statement: `DELETE FROM refund_items WHERE refund_id IN (SELECT id FROM refunds WHERE ${unsent})`,
      values: [orderId],
    },
    ...OF_PAYMENT.map((table) => ({
      // Whoever has paid some of a debt is to see that money again.
      statement: `DELETE FROM ${table} WHERE ${unsent} ${table === 'receivables' ? 'AND paid_amount = 0' : ''}`,
      values: [orderId],
    })),
  ];
}

function returnStatements(orderId: string, missing: UnbalancedGoods): BatchStatement[] {
  return stockMovementStatements({
    id: balancingIdOf(missing),
    outletId: missing.outlet_id,
    materialId: missing.material_id,
    type: 'order_reversal',
    quantity: -missing.quantity,
    notes: `Reversal stok dari order ${orderId}`,
    userId: missing.created_by,
    reference: { id: orderId, type: 'order_reversal' },
  });
}
