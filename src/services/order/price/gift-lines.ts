import type { CartLine } from '@/lib/order/cart-line';
import { newId } from '@/lib/uuid';

/** What a promotion gives away for the bill as it is. */
export interface GiftGrant {
  promotion_id: string;
  menu_item_id: string;
  total_free_units: number;
  /** Free units that already fall on lines which the guest ordered anyway. */
  dari_beli: number;
}

/** How a dish is given away; none for one that can't be. */
export type GiftItem = (
  itemId: string,
) => Pick<CartLine, 'name' | 'unit_price' | 'is_taxable' | 'is_service_charged'> | null;

export interface GiftState {
  items: readonly CartLine[];
  hadiahDitarik: readonly CartLine[];
  declinedFreePromos: ReadonlySet<string>;
}

/**
 * Makes the gift lines equal to what the promotions grant. What the kitchen has made never just
 * vanishes: it is kept aside and comes back first.
 */
export function reconcileGifts(
  state: GiftState,
  grants: readonly GiftGrant[],
  giftItem: GiftItem,
): Pick<GiftState, 'items' | 'hadiahDitarik'> {
  const active = grants.filter((grant) => !state.declinedFreePromos.has(grant.promotion_id));
  const work = new GiftWork(state);
  work.dropLapsed(new Set(active.map((grant) => grant.promotion_id)), state.declinedFreePromos);
  for (const grant of active) work.settle(grant, giftItem);
  return { items: work.items, hadiahDitarik: work.withdrawn };
}

class GiftWork {
  items: CartLine[];
  withdrawn: CartLine[];

  constructor(state: GiftState) {
    this.items = [...state.items];
    this.withdrawn = [...state.hadiahDitarik];
  }

  dropLapsed(activePromotions: ReadonlySet<string>, declined: ReadonlySet<string>): void {
    this.items = this.items.filter((line) => {
      if (!line.added_by_promo || activePromotions.has(line.added_by_promo)) return true;
      if (line.diproses && !declined.has(line.added_by_promo)) this.withdraw(line, line.quantity);
      return false;
    });
  }

  settle(grant: GiftGrant, giftItem: GiftItem): void {
    const free = grant.total_free_units;
    const processed = this.unitsOf(grant, true);
    if (processed > free) this.takeProcessed(grant, processed - free);
    const shortfall = free - processed - grant.dari_beli;
    const restored = shortfall > 0 ? this.giveBack(grant, shortfall) : 0;
    const covered = Math.min(processed + restored, free);
    const needed = Math.max(0, free - covered - grant.dari_beli);
    const present = this.unitsOf(grant, false);
    if (needed > present) this.add(grant, needed - present, giftItem);
    else if (needed < present) this.takeUnprocessed(grant, present - needed);
  }

  private unitsOf(grant: GiftGrant, processed: boolean): number {
    return this.items
      .filter((line) => isGiftOf(line, grant) && (line.diproses === true) === processed)
      .reduce((sum, { quantity }) => sum + quantity, 0);
  }

  private takeProcessed(grant: GiftGrant, excess: number): void {
    this.take(excess, (line) => isGiftOf(line, grant) && line.diproses === true, true);
  }

  /** New lines go first, then those the bill has stored. */
  private takeUnprocessed(grant: GiftGrant, excess: number): void {
    const isWaiting = (line: CartLine) => isGiftOf(line, grant) && !line.diproses;
    const left = this.take(excess, (line) => isWaiting(line) && line.jumlah_tersimpan === undefined, false);
    this.take(left, isWaiting, false);
  }

  private take(units: number, isTaken: (line: CartLine) => boolean, keepsAside: boolean): number {
    let left = units;
    this.items = this.items.flatMap((line) => {
      const taken = isTaken(line) ? Math.min(left, line.quantity) : 0;
      if (taken <= 0) return [line];
      left -= taken;
      if (keepsAside) this.withdraw(line, taken);
      return taken < line.quantity ? [{ ...line, quantity: line.quantity - taken }] : [];
    });
    return left;
  }

  private giveBack(grant: GiftGrant, shortfall: number): number {
    let left = shortfall;
    this.withdrawn = this.withdrawn.flatMap((entry) => {
      const given = isGiftOf(entry, grant) ? Math.min(left, entry.quantity) : 0;
      if (given <= 0) return [entry];
      left -= given;
      this.restore(entry, given);
      return given < entry.quantity ? [{ ...entry, quantity: entry.quantity - given }] : [];
    });
    return shortfall - left;
  }

  private restore(entry: CartLine, quantity: number): void {
    const at = this.items.findIndex((line) => line.line_id === entry.line_id);
    const line = this.items[at];
    if (line) this.items[at] = { ...line, quantity: line.quantity + quantity, dipulihkan: true };
    else this.items.push({ ...entry, quantity, dipulihkan: true });
  }

  private withdraw(line: CartLine, quantity: number): void {
    this.withdrawn.push({ ...line, quantity, discount: null });
  }

  private add(grant: GiftGrant, quantity: number, giftItem: GiftItem): void {
    const item = giftItem(grant.menu_item_id);
    if (!item) return;
    this.items.push({
      line_id: newId(),
      menu_item_id: grant.menu_item_id,
      variant_id: null,
      ...item,
      base_unit_price: item.unit_price,
      quantity,
      satuan: null,
      modifiers: [],
      notes: null,
      discount: null,
      added_by_promo: grant.promotion_id,
      teknisi_id: null,
    });
  }
}

function isGiftOf(line: CartLine, grant: GiftGrant): boolean {
  return line.added_by_promo === grant.promotion_id && line.menu_item_id === grant.menu_item_id;
}
