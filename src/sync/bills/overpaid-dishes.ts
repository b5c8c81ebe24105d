import { query } from '@/db/background';
import { inFamilySql } from '@/db/families';
import { IS_UNDONE_SALE_SQL, REFUNDED_QTY_SQL } from '@/db/order-status';
import { groupBy } from '@/lib/group-by';
import { formatRupiah } from '@/lib/money/money';
import { paymentMethodLabel } from '@/lib/money/payment-methods';
import { formatQty, toMilli } from '@/lib/money/quantity';
import { MAYBE_SAME_MONEY } from '@/sync/ground/pending-money';
import { ONCE_ONLY, type CorrectedNotices, type KeptNotice } from '@/services/kitchen/kept-notices';

/** Portions of one dish that a sale was paid for, though they were paid elsewhere, too, or called off. */
export interface OverpaidDish {
  family: string;
  orderId: string;
  name: string;
  quantity: number;
  /** What the guest has paid for them. */
  worth: number;
  guest: string;
  number: string;
  method: string;
  /** As was another payment for them: two tablets may have taken the same transfer. */
  isByQris?: boolean;
  /** What the guest got back here of money that the payment counts as well. */
  returned?: number;
  drawer: string;
}

/** It says of what it is, as it was first told: it goes once that has come back. */
interface OverpaidNotice extends KeptNotice {
  overpaid: OverpaidDish;
}

/** Entered as a return, the money leaves the drawer in the books, too, and the kitchen no longer has to make the dish. */
export function overpaidNotice(
  matter: string,
  overpaid: OverpaidDish,
  quantity = overpaid.quantity,
): OverpaidNotice {
  const { name, guest } = overpaid;
  const worth = Math.round((overpaid.worth * quantity) / overpaid.quantity);
  return {
    orderId: matter,
    judul: 'Kelebihan bayar',
    pesan: `${formatQty(quantity)}× ${name} untuk ${guest} dibayar, padahal sudah dibayar atau dibatalkan di tablet lain. ${wayBack(overpaid, worth)} ${ONCE_ONLY}`,
    overpaid,
  };
}

/** As the return then says it. */
function wayBack({ guest, number, method, isByQris, returned, drawer }: OverpaidDish, worth: number): string {
  const amount = formatRupiah(worth);
  const entry = `lewat Retur Sebagian di nota ${number}`;
  if (method === 'credit') return `Kembalikan menunya ${entry}, supaya bonnya turun ${amount}.`;
  if (method === 'saldo') return `Kembalikan ${amount} ke saldonya lewat Kasir web, nota ${number}.`;
  const isCash = ['', 'cash', 'split'].includes(method);
  const way = isCash ? `dari laci ${drawer}` : `lewat ${paymentMethodLabel(method)}`;
  // Older notices say so only by the method.
  const advice = (isByQris ?? method === 'qris') ? ` ${MAYBE_SAME_MONEY}` : '';
  const before = returned
    ? ` ${formatRupiah(returned)} sudah kembali ke tamu di tablet ini: hitung dulu sisanya.`
    : '';
  return `Kembalikan ${amount} kepada ${guest} ${way}. Catat ${entry}.${before}${advice}`;
}

/** What is left of these notices: what has come back since, on whichever tablet, is no longer asked for. */
export async function stillOverpaid(told: readonly KeptNotice[]): Promise<CorrectedNotices> {
  const families = groupBy(
    told.filter((notice): notice is OverpaidNotice => 'overpaid' in notice),
    ({ overpaid }) => overpaid.family,
  );
  if (families.size === 0) return [];
  const returned = groupBy(await readReturned([...families.keys()]), ({ family }) => family);
  return [...families].flatMap(([family, notices]) => leftOf(notices, returned.get(family) ?? []));
}

interface Returned {
  family: string;
  orderId: string;
  quantity: number;
}

/** Of two sales that had the dish, people may give it back on the other one than they were told. */
function leftOf(notices: readonly OverpaidNotice[], returned: readonly Returned[]): CorrectedNotices {
  const isOf = ({ overpaid }: OverpaidNotice) => returned.some(({ orderId }) => orderId === overpaid.orderId);
  let back = returned.reduce((sum, { quantity }) => sum + toMilli(quantity), 0);
  return notices
    .toSorted((one, other) => Number(isOf(other)) - Number(isOf(one)))
    .map((notice) => {
      const { orderId, overpaid } = notice;
      const told = toMilli(overpaid.quantity);
      const left = Math.max(0, told - back);
      back -= told - left;
      return [notice, left > 0 ? [overpaidNotice(orderId, overpaid, left / 1000)] : []];
    });
}

function readReturned(families: readonly string[]): Promise<Returned[]> {
  return query(
    `SELECT family, orderId, SUM(quantity) AS quantity FROM (
       SELECT keluarga.value AS family, oi.order_id AS orderId,
         IIF(nota.isUndone AND oi.cancelled = 0, oi.quantity, ${REFUNDED_QTY_SQL}) AS quantity
       FROM json_each(?) AS keluarga
       CROSS JOIN order_items AS oi ON ${inFamilySql('oi.id', 'keluarga.value')}
       CROSS JOIN (SELECT id, ${IS_UNDONE_SALE_SQL} AS isUndone FROM orders) AS nota ON nota.id = oi.order_id)
     WHERE quantity > 0 GROUP BY family, orderId`,
    [JSON.stringify(families)],
  );
}
