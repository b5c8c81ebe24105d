import { closeDatabase } from '@/db/database';
import { defaultPriceLevel } from '@/lib/menu/price-levels';
import { listPriceLevels } from '@/services/menu/price-level.service';
import { useAppStore } from './app.store';
import { useAuthStore } from './auth.store';
import { useCartStore } from './cart.store';
import { loadOffers } from './offers.store';

/** Other data has taken the place of the tablet's: nothing of the old stays in memory, and nobody signed in. */
export async function enterNewData(): Promise<void> {
  useCartStore.getState().clearCart();
  await useAppStore.getState().hydrateFromDb();
  await loadOffers();
  useAuthStore.getState().logout();
}

/** The tablet was emptied and starts again like a new one. Its database is shut first: nobody may write into it. */
export async function restartEmptied(): Promise<void> {
  await closeDatabase().catch(() => undefined);
  useAuthStore.getState().logout();
  location.reload();
}

/** Another outlet has other tables and guests: a bill of the outlet before would be on no list here. */
export async function enterOutlet(outletId: string): Promise<void> {
  await useAppStore.getState().switchOutlet(outletId);
  const { setTable, setReservationId } = useCartStore.getState();
  setTable(null);
  setReservationId(null);
}

/** After the examples have gone: the level that a begun sale is priced by may have been one of them. */
export async function leaveSamplePrices(): Promise<void> {
  const outletId = useAppStore.getState().outlet?.id ?? '';
  const levels = await listPriceLevels(outletId);
  const { priceLevelId, setPriceLevel } = useCartStore.getState();
  if (!levels.some(({ id }) => id === priceLevelId)) {
    setPriceLevel(defaultPriceLevel(levels, outletId)?.id ?? null);
  }
}
