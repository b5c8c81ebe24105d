import { isUnheardPayment } from '@/db/refused-rows';
import { formatRupiah } from '@/lib/money/money';
import { idsIn, type Find } from './notices';
import type { PulledRow } from '@/sync/ground/statement';

const COLUMNS = [
  'id',
  'order_id',
  'refund_at',
  'shift_id',
  'created_by',
  'method',
  'amount',
  'tip_amount',
  'saldo_amount',
  'cash_mutation_id',
];
const CENTS = 1;
const VOIDED = ['void', 'voided'];

interface Returned {
  id: string;
  number: string;
  guest: string;
  over: number;
  drawer: string;
}

/** What the owner gives back at the dashboard comes out of no drawer. */
const DRAWER_LAST = '(shift_id IS NOT NULL) || refund_at';

/** Of a debt that shrinks, only what its deposit had paid comes back as money. */
const HANDED_OUT = `CASE method
  WHEN 'credit' THEN COALESCE((SELECT amount FROM cash_mutations WHERE id = cash_mutation_id), 0)
  ELSE amount + COALESCE(tip_amount, 0) - COALESCE(saldo_amount, 0) END`;
const PAID = `CASE WHEN isVoid THEN 0
  ELSE IIF(payment_method = 'credit', MIN(COALESCE(deposit_amount, 0), total), total + COALESCE(nota.tip_amount, 0))
    - MIN(COALESCE(dp_saldo, 0), total) END`;

/**
 * More portions of a dish may have come back than were sold, though the guest has paid for others, too. What each was
 * worth is known of those that came back here.
 */
const MORE_THAN_SOLD = `COALESCE((SELECT ROUND(SUM(nilai * (diretur - terjual))) FROM (
    SELECT MAX(retur.amount / retur.quantity) AS nilai, SUM(retur.quantity) AS diretur, dijual.quantity AS terjual
    FROM order_items AS dijual JOIN refund_items AS retur ON retur.order_item_id = dijual.id
    WHERE dijual.order_id = nota.id GROUP BY dijual.id)
  WHERE diretur > terjual + 0.0001 AND nota.payment_method <> 'credit'), 0)`;

/**
 * A sale whose money was given back on two tablets. Of two full refunds the own one stands here already: the other is
 * seen only among the server's, and so is a void. Guests who have paid on both get both payments back.
 */
export const doubledReturns =
  (refunds: readonly PulledRow[], orders: readonly PulledRow[]): Find =>
  async (read, since, arrived) => {
    const voided = orders.filter(({ status }) => VOIDED.includes(String(status)));
    const rows = await read<Returned>(
      `WITH semua AS (SELECT *, ${HANDED_OUT} AS uang, ${DRAWER_LAST} AS urutan FROM (
           SELECT ${COLUMNS.join()} FROM refunds WHERE order_id IN (
             SELECT order_id FROM refunds WHERE refund_at > ?2 UNION ALL SELECT value FROM json_each(?4))
           UNION ALL SELECT ${COLUMNS.map((_, at) => `json_extract(value, '$[${at}]')`).join()} FROM json_each(?1))
         GROUP BY id),
       kembali AS (SELECT order_id, SUM(uang) AS jumlah, MAX(refund_at) AS pada, MAX(urutan) AS terakhir
         FROM semua GROUP BY order_id),
       nota AS (SELECT *, status IN ('void', 'voided') OR id IN (SELECT value FROM json_each(?3)) AS isVoid
         FROM orders WHERE id IN (SELECT order_id FROM kembali))
       SELECT nota.id, nota.local_order_number AS number, COALESCE(NULLIF(nota.customer_name, ''), 'tamunya') AS guest,
         MAX(jumlah - (${PAID}), ${MORE_THAN_SOLD}) AS over,
         COALESCE(pemegang.name, pencatat.name, 'kasir') AS drawer
       FROM kembali JOIN nota ON nota.id = kembali.order_id
       JOIN semua AS akhir ON akhir.order_id = nota.id AND akhir.urutan = terakhir
       LEFT JOIN shifts ON shifts.id = COALESCE(akhir.shift_id, nota.shift_id)
       LEFT JOIN users AS pemegang ON pemegang.id = shifts.user_id
       LEFT JOIN users AS pencatat ON pencatat.id = akhir.created_by
       WHERE (pada > ?2 OR nota.id IN (SELECT value FROM json_each(?4))) AND NOT ${isUnheardPayment('nota')}
       GROUP BY nota.id`,
      [
        JSON.stringify(refunds.map((row) => COLUMNS.map((column) => row[column] ?? null))),
        since,
        JSON.stringify(voided.map(({ id }) => id)),
        idsIn(arrived.refunds, 'order_id'),
      ],
    );
    return rows
      .filter(({ over }) => over > CENTS)
      .map(({ id, number, guest, over, drawer }) => ({
        id,
        judul: 'Uang dikembalikan dua kali',
        pesan: `Uang nota ${number} dikembalikan di dua perangkat. Minta kembali ${formatRupiah(over)} dari ${guest} untuk laci ${drawer}.`,
      }));
  };
