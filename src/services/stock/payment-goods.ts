import type { Query } from '@/db/database';
import { inFamilySql } from '@/db/families';
import { asRelative, derivedId, familyOf, isDerived } from '@/lib/derived-id';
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
 * Movements of the server have no such id: they belong to whatever payment the order has.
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
    [orderId, payment && familyOf(payment)],
  );
  const own = moved.filter(({ id }) => !payment || !isDerived(id) || familyOf(id) === familyOf(payment));
  return {
    taken: own.filter(({ type }) => type === 'order_deduct'),
    returned: own.filter(({ type }) => type === 'order_reversal'),
    returnIdOf: (refundId, materialId) => relativeOf(payment ?? refundId, refundId, materialId),
    newMovementId: () => (payment ? asRelative(payment, newId()) : newId()),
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
    [null, familyOf(derivedId('pembayaran', code))],
  );
}

/** Two tablets that undo the same payment give its goods back once. */
export const returnIdOf = ({ id }: MovedGoods) => relativeOf(id, id, 'kembali');

/** What puts them right, the same on all tablets that know of the same movements. */
export const balancingIdOf = ({ id, moves }: UnbalancedGoods) =>
  relativeOf(id, id, 'seimbang', String(moves));

/** The server has refused the refund with which these came back. */
export const refusedIdOf = ({ id }: MovedGoods) => relativeOf(id, id, 'ditolak');

const relativeOf = (id: string, ...parts: string[]) => asRelative(id, derivedId(...parts));

const OF_PAYMENT = inFamilySql('id', '?2');
