import { create } from 'zustand';
import { onTablesWritten } from '@/db/written-tables';
import { NO_OFFERS, OFFER_TABLES, readOffers, type Offers } from '@/services/order/price/offers';

/** The prices and promotions of now, by which the cart is priced at every touch. */
export const useOffers = create<Offers>()(() => NO_OFFERS);

export async function loadOffers(): Promise<void> {
  useOffers.setState(await readOffers());
}

/** Keeps them true to the database, once the app's start has read them. Returns the way to stop. */
export function keepOffers(): () => void {
  return onTablesWritten((tables) => {
    if (!OFFER_TABLES.some((table) => tables.has(table))) return;
    loadOffers().catch((error: unknown) => console.warn('[harga] daftar harga tidak terbaca', error));
  });
}
