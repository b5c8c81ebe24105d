import { bacaSerentak } from '@/db/database';
import { payBill, readBillPayment, type PromoteToPaidRequest } from './pay-bill';
import { readNewSale, storeNewSale, type NewSale } from './save-paid';

/** A cart that was never stored, or a saved bill: the very request that will store the payment. */
export type PayableSale = NewSale | PromoteToPaidRequest;

/** Whether the payment could be stored as things are now, and the outlet that sells. Writes nothing. */
export async function periksaKeuanganNota(sale: PayableSale): Promise<string> {
  if ('potonganDimuat' in sale) {
    const facts = await bacaSerentak((read) => readBillPayment(read, sale));
    return payBill(facts, sale).result.order.outlet_id ?? '';
  }
  const facts = await bacaSerentak((read) => readNewSale(read, sale));
  storeNewSale(facts, sale);
  return sale.outletId;
}
