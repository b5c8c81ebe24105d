/*
 * Lists the cancel reasons that mark a withdrawn promo gift and uses them to tell whether a cart
 * line may revive a stored one.
 */
import type { CartLine } from '@/lib/order/cart-line';

/**
 * These texts are compared exactly with the stored cancel_reason, so after a rewording, rows saved
 * with the old text no longer match.
 */
export const ALASAN_HADIAH_BERKURANG = 'Jatah hadiah promo berkurang sesudah barangnya diproses dapur';
export const ALASAN_HADIAH_DIBATALKAN = 'Hadiah promo dibatalkan sesudah diproses dapur';
export const ALASAN_PROMO_TIDAK_BERLAKU = 'Promo tidak berlaku lagi sesudah barangnya diproses dapur';
export const ALASAN_HADIAH_DITARIK = 'Hadiah promo ditarik sebelum diproses dapur';
export const ALASAN_HADIAH_PROMO: readonly string[] = [
  ALASAN_HADIAH_BERKURANG,
  ALASAN_HADIAH_DIBATALKAN,
  ALASAN_PROMO_TIDAK_BERLAKU,
  ALASAN_HADIAH_DITARIK,
];

export interface StoredGiftState {
  menu_item_id: string | null;
  cancelled: number;
  added_by_promo: string | null;
  status: string;
  cancel_reason: string | null;
}

/** Whether the stored line is a gift, withdrawn after the kitchen had made it, that this cart line brings back. */
export function isRestorableGiftLine(stored: StoredGiftState, line: CartLine): boolean {
  // Promo and dish must both agree: the same dish given by another promo doesn't revive the line.
  return (
    stored.cancelled === 1 &&
    stored.added_by_promo !== null &&
    stored.status !== 'pending' &&
    ALASAN_HADIAH_PROMO.includes(stored.cancel_reason ?? '') &&
    line.added_by_promo === stored.added_by_promo &&
    line.menu_item_id === stored.menu_item_id
  );
}
