import { paysFor } from '@/lib/order/guest-payment';
import type { App } from '#test/simulation/program';

/** What whoever stands at the checkout makes of the notice about guests who have paid by phone. */
export interface Advice {
  text: string;
  /** The money is here already: the bill is paid by QRIS, without asking for any. */
  way: 'qris' | 'card';
}

export async function readCheckoutNotice(app: App, orderId: string): Promise<Advice | null> {
  const order = { id: orderId, tagihan_tamu_id: await app.readGuestBillId(orderId) };
  const payment = app.useBayarTamuStore.getState().daftar.find((one) => paysFor(one, order));
  if (!payment) return null;
  const { jenis, nominal, nama } = payment;
  return { text: `${nama} ${jenis} ${nominal}`, way: jenis === 'otomatis' ? 'card' : 'qris' };
}
