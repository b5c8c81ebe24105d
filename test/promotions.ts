import type { Tables } from '@/db/rows';
import type { PromoLine } from '@/services/customers/promo-lines';

/** A promotion that always runs and applies to everything. */
export function promotion(changes: Partial<Tables['promotions']>): Tables['promotions'] {
  return {
    id: 'promo',
    name: 'Promo',
    type: 'discount_item',
    value_type: 'percent',
    value: 10,
    buy_qty: 1,
    get_qty: 1,
    get_item_id: null,
    get_discount_pct: null,
    category_id: null,
    item_id: null,
    active_from: null,
    active_to: null,
    active_hours_start: null,
    active_hours_end: null,
    active_days: null,
    is_active: 1,
    synced_at: null,
    is_dirty: 0,
    versi_lokal: 0,
    ...changes,
  };
}

export function voucher(changes: Partial<Tables['vouchers']>): Tables['vouchers'] {
  return {
    id: 'voucher',
    code: 'HEMAT50',
    promotion_id: 'promo',
    max_uses: 1,
    used_count: 0,
    valid_from: null,
    valid_to: null,
    is_active: 1,
    synced_at: null,
    is_dirty: 0,
    versi_lokal: 0,
    ...changes,
  };
}

export function promoLine(changes: Partial<PromoLine>): PromoLine {
  return {
    line_id: 'baris',
    menu_item_id: 'kopi',
    variant_id: null,
    unit_price: 10_000,
    quantity: 1,
    satuan: null,
    modifiers: [],
    notes: null,
    added_by_promo: null,
    category_id: 'minuman',
    jual_pecahan: false,
    ...changes,
  };
}
