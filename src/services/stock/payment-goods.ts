import type { Query } from '@/db/database';
import { derivedId } from '@/lib/derived-id';
import { newId } from '@/lib/uuid';

/** What was moved for a sale. */
export interface MovedGoods {
  id: string;
  material_id: string;
  quantity: number;
}

/** How much of a material a payment's movements leave too much or too little in stock. */
export interface UnbalancedGoods extends MovedGoods {
  outlet_id: string;
  created_by: string;
  /** Of how many movements. */
  moves: number;
}

/**
 * Two tablets may take the money for the same bill, and each takes its goods out of stock. Undoing one payment gives
 * back only its own, so their movements have ids that begin alike. The receipt's code tells the payments apart.
 */
export interface PaymentGoods {
  taken: MovedGoods[];
  returned: MovedGoods[];
  /** Of what comes back with a refund in parts. */
  returnIdOf: (refundId: string, materialId: string) => string;
  newMovementId: () => string;
}

export async function readPaymentGoods(read: Query, orderId: string): Promise<PaymentGoods> {
  const [order] = await read<{ code: string | null }>('SELECT struk_kode AS code FROM orders WHERE id = ?', [
    orderId,
  ]);
  const payment = order?.code ? derivedId('pembayaran', order.code) : null;
  // The owner may have made a sale of its own out of the payment: then they name the bill that it was made for.
  const moved = await read<MovedGoods & { type: string }>(
    `SELECT id, material_id, quantity, type FROM stock_mutations
     WHERE (reference_id = ?1 OR ${OF_PAYMENT}) AND type IN ('order_deduct', 'order_reversal')`,
    [orderId, payment && beginningOf(payment)],
  );
  const own = moved.filter(
    ({ id }) => !payment || !namesPayment(id) || beginningOf(id) === beginningOf(payment),
  );
  return {
    taken: own.filter(({ type }) => type === 'order_deduct'),
    returned: own.filter(({ type }) => type === 'order_reversal'),
    returnIdOf: (refundId, materialId) => withBeginning(payment ?? refundId, refundId, materialId),
    newMovementId: () => (payment ? beginningOf(payment) + newId().slice(SHARED) : newId()),
  };
}

/** What a payment has taken and not given back, without what was counted since: there is what was counted. */
export function readMissingGoods(read: Query, code: string): Promise<UnbalancedGoods[]> {
  return read<UnbalancedGoods>(
    `SELECT MIN(id) AS id, outlet_id, material_id, created_by, SUM(quantity) AS quantity, COUNT(*) AS moves
     FROM stock_mutations AS gerak
     WHERE ${OF_PAYMENT} AND type IN ('order_deduct', 'order_reversal') AND NOT EXISTS (
         SELECT 1 FROM stock_mutations AS hitungan WHERE reference_type = 'opname'
           AND hitungan.outlet_id = gerak.outlet_id AND hitungan.material_id = gerak.material_id
           AND hitungan.created_at > gerak.created_at)
       AND NOT EXISTS (SELECT 1 FROM hitungan_stok AS hitungan
         WHERE hitungan.outlet_id = gerak.outlet_id AND hitungan.material_id = gerak.material_id
           AND hitungan.pada > gerak.created_at)
     GROUP BY outlet_id, material_id HAVING SUM(quantity) < 0`,
    [null, beginningOf(derivedId('pembayaran', code))],
  );
}

/** Two tablets that undo the same payment give its goods back once. */
export const returnIdOf = ({ id }: MovedGoods) => withBeginning(id, id, 'kembali');

/** What puts them right, the same on all tablets that know of the same movements. */
export const balancingIdOf = ({ id, moves }: UnbalancedGoods) =>
  withBeginning(id, id, 'seimbang', String(moves));

/** The server has refused the refund with which these came back. */
export const refusedIdOf = ({ id }: MovedGoods) => withBeginning(id, id, 'ditolak');

const withBeginning = (id: string, ...parts: string[]) => beginningOf(id) + derivedId(...parts).slice(SHARED);

/** By the primary key: all other digits are lower than a "g". */
const OF_PAYMENT = "(id >= ?2 AND id < ?2 || 'g')";

/** With the version, by which derived ids are known. */
const SHARED = 'xxxxxxxx-xxxx-8'.length;
export const PAYMENT_OF_MOVEMENT = `substr(id, 1, ${SHARED})`;
const beginningOf = (id: string) => id.slice(0, SHARED);

/** Movements of older versions and of the server don't: they belong to whatever payment the order has. */
const namesPayment = (id: string) => beginningOf(id).endsWith('-8');
