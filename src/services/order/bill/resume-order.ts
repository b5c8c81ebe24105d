import { readOutlet } from '@/db/current-outlet';
import { bacaSerentak } from '@/db/database';
import type { CartLine } from '@/lib/order/cart-line';
import { adoptOrderForKitchen } from '@/services/kitchen/adoption';
import { billContent, cartLineOf, type LoadedContent } from '@/services/order/ground/bill-content';
import { belumLunas } from '@/services/order/ground/order-row';
import { readStoredBill, type StoredBill } from '@/services/order/ground/stored-bill';
import {
  bacaTarifBekuNota,
  readLockedTariff,
  type LockedTariff,
  type SavedTariff,
} from '@/services/order/price/tariff';
import { ALASAN_HADIAH_PROMO } from '@/services/order/price/withdrawn-gifts';
import { billEntries } from './bill-entries';
import type { BillEntries } from './cart-content';

/** A saved bill in the form of the cart. */
export interface ResumedOrder extends LoadedContent, BillEntries {
  orderId: string;
  number: string;
  reservationId: string | null;
  /** The waiter whose tip it is unless somebody else is named. */
  servedBy: string | null;
  priceLevelId: string | null;
  deliveryPartnerId: string | null;
  kunciHarga: LockedTariff | null;
  tarifTersimpan: SavedTariff | null;
  hadiahDitarik: CartLine[];
}

export async function resumeOrderToCart(orderId: string): Promise<ResumedOrder> {
  // Later tickets then tell only what changes.
  await adoptOrderForKitchen(orderId).catch(() => undefined);
  return bacaSerentak(async (read) => {
    const bill = await readStoredBill(read, orderId);
    const { order } = bill;
    if (!belumLunas(order.status)) throw new Error(`Order ini sudah selesai (status: ${order.status}).`);
    const kunciHarga = readLockedTariff(order);
    return {
      orderId,
      number: order.local_order_number,
      ...billEntries(order),
      reservationId: order.reservation_id,
      servedBy: order.waiter_id,
      priceLevelId: order.price_level_id,
      deliveryPartnerId: order.delivery_partner_id,
      ...billContent(bill),
      kunciHarga,
      tarifTersimpan: bacaTarifBekuNota(order, await readOutlet(order.outlet_id, read)),
      hadiahDitarik: listWithdrawnPromoGifts(bill),
    };
  });
}

/** Gifts that were taken off the bill after the kitchen had made them; the promotion may grant them again. */
function listWithdrawnPromoGifts({ lines }: StoredBill): CartLine[] {
  return lines
    .filter(
      ({ cancelled, added_by_promo, status, cancel_reason }) =>
        cancelled === 1 &&
        added_by_promo !== null &&
        status !== 'pending' &&
        ALASAN_HADIAH_PROMO.includes(cancel_reason ?? ''),
    )
    .map((row) => ({ ...cartLineOf(row, []), discount: null, diproses: true }));
}
