export type PromotionType = 'discount_item' | 'discount_order' | 'buy_x_get_y' | 'time_promo' | 'voucher';
