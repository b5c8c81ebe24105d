import type { Query } from '@/db/database';
import { derivedId } from '@/lib/derived-id';
import { newId } from '@/lib/uuid';

/** What was moved for a sale. */
export interface MovedGoods {
  id: string;
  material_id: string;
  quantity: number;
}

/**
 * Two tablets may take the money for the same bill, and each takes its goods out of stock. Undoing one payment gives
 * back only its own, so their movements have ids that begin alike. The receipt's code tells the payments apart.
 */
export interface PaymentGoods {
  taken: MovedGoods[];
  returned: MovedGoods[];
  newMovementId: () => string;
}

export async function readPaymentGoods(read: Query, orderId: string): Promise<PaymentGoods> {
  const [moved, [order]] = await Promise.all([
    read<MovedGoods & { type: string }>(
      `SELECT id, material_id, quantity, type FROM stock_mutations
       WHERE reference_id = ? AND type IN ('order_deduct', 'order_reversal')`,
      [orderId],
    ),
    read<{ code: string | null }>('SELECT struk_kode AS code FROM orders WHERE id = ?', [orderId]),
  ]);
  const payment = order?.code ? derivedId('pembayaran', order.code) : null;
  const own = moved.filter(
    ({ id }) => !payment || !namesPayment(id) || beginningOf(id) === beginningOf(payment),
  );
  return {
    taken: own.filter(({ type }) => type === 'order_deduct'),
    returned: own.filter(({ type }) => type === 'order_reversal'),
    newMovementId: () => (payment ? beginningOf(payment) + newId().slice(SHARED) : newId()),
  };
}

/** Two tablets that undo the same payment give its goods back once. */
export const returnIdOf = ({ id }: MovedGoods) => beginningOf(id) + derivedId(id, 'kembali').slice(SHARED);

/** With the version, by which derived ids are known. */
const SHARED = 'xxxxxxxx-xxxx-8'.length;
const beginningOf = (id: string) => id.slice(0, SHARED);

/** Movements of older versions and of the server don't: they belong to whatever payment the order has. */
const namesPayment = (id: string) => beginningOf(id).endsWith('-8');
