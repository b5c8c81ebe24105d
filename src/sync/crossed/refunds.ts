import { isUnheardPayment } from '@/db/refused-rows';
import { formatRupiah } from '@/lib/money/money';
import type { Find } from './notices';
import type { PulledRow } from '@/sync/ground/statement';

const COLUMNS = ['id', 'order_id', 'amount', 'refund_at', 'shift_id', 'created_by'];
const CENTS = 1;

interface Returned {
  id: string;
  number: string;
  guest: string;
  over: number;
  drawer: string;
}

/**
 * A sale whose money was given back on two tablets. Of two full refunds the own one stands here already: the other is
 * seen only among the server's. Guests who have paid on both get both payments back.
 */
export const doubledReturns =
  (refunds: readonly PulledRow[]): Find =>
  async (read, since) => {
    const rows = await read<Returned>(
      `WITH semua AS (SELECT ${COLUMNS.join()} FROM refunds WHERE order_id IN (
           SELECT order_id FROM refunds WHERE refund_at > ?2)
         UNION SELECT ${COLUMNS.map((_, at) => `json_extract(value, '$[${at}]')`).join()} FROM json_each(?1)),
       kembali AS (SELECT order_id, SUM(amount) AS jumlah, MAX(refund_at) AS pada FROM semua GROUP BY order_id)
       SELECT nota.id, nota.local_order_number AS number, COALESCE(NULLIF(nota.customer_name, ''), 'tamunya') AS guest,
         jumlah - IIF(nota.status IN ('void', 'voided'), 0, nota.total + COALESCE(nota.tip_amount, 0)) AS over,
         COALESCE(pemegang.name, pencatat.name, 'kasir') AS drawer
       FROM kembali JOIN orders AS nota ON nota.id = kembali.order_id
       JOIN semua AS akhir ON akhir.order_id = nota.id AND akhir.refund_at = pada
       LEFT JOIN shifts ON shifts.id = akhir.shift_id LEFT JOIN users AS pemegang ON pemegang.id = shifts.user_id
       LEFT JOIN users AS pencatat ON pencatat.id = akhir.created_by
       WHERE pada > ?2 AND NOT ${isUnheardPayment('nota')} GROUP BY nota.id`,
      [JSON.stringify(refunds.map((row) => COLUMNS.map((column) => row[column] ?? null))), since],
    );
    return rows
      .filter(({ over }) => over > CENTS)
      .map(({ id, number, guest, over, drawer }) => ({
        id,
        judul: 'Uang dikembalikan dua kali',
        pesan: `Uang nota ${number} dikembalikan di dua perangkat. Minta kembali ${formatRupiah(over)} dari ${guest} untuk laci ${drawer}.`,
      }));
  };
