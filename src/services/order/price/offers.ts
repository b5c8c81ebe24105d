import { query, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { groupBy } from '@/lib/group-by';
import { listActiveVouchers } from '@/services/customers/active-vouchers';
import { isExample } from '@/services/customers/examples';
import { automaticPromotions, type Promotion, type Voucher } from '@/services/customers/promo-period';
import { isTargetOf } from '@/services/customers/promo-target';

/** What the business asks and gives for its dishes now. */
export interface Offers {
  /** Those that have ended, too: saved bills may have them. */
  promotions: readonly Promotion[];
  vouchers: readonly Voucher[];
  items: ReadonlyMap<string, OfferedItem>;
  variants: ReadonlyMap<string, { price: number }>;
  options: ReadonlyMap<string, { price: number }>;
  /** By level and item. */
  levelPrices: ReadonlyMap<string, ReadonlyMap<string, number>>;
}

type OfferedItem = Pick<
  Tables['menu_items'],
  | 'id'
  | 'name'
  | 'category_id'
  | 'base_price'
  | 'jual_pecahan'
  | 'is_active'
  | 'is_available'
  | 'is_taxable'
  | 'is_service_charged'
> & { isOwn?: boolean; jenis_item?: Tables['menu_items']['jenis_item'] };

export const NO_OFFERS: Offers = {
  promotions: [],
  vouchers: [],
  items: new Map(),
  variants: new Map(),
  options: new Map(),
  levelPrices: new Map(),
};

export const OFFER_TABLES = [
  'promotions',
  'vouchers',
  'menu_items',
  'item_variants',
  'modifier_options',
  'price_level_prices',
] as const satisfies readonly (keyof Tables)[];

/** What the cart gives by itself at this moment, for something that is on the menu. */
export function promotionsGiven({ promotions, vouchers, items }: Offers, at: Date): Promotion[] {
  const sold = [...items.values()].filter(isOnMenu);
  return automaticPromotions(promotions, vouchers, at).filter((promotion) => {
    const { type, get_item_id: gift } = promotion;
    const isTarget = ({ id: menu_item_id, ...item }: OfferedItem) =>
      isTargetOf(promotion, { ...item, menu_item_id });
    const hasGift =
      type !== 'buy_x_get_y' || sold.some(({ id, jual_pecahan }) => id === gift && !jual_pecahan);
    return type === 'discount_order' || (hasGift && sold.some(isTarget));
  });
}

/** Neither taken off it nor sold out. */
export function isOnMenu({ is_active, is_available }: OfferedItem): boolean {
  return is_active !== 0 && is_available !== 0;
}

export async function readOffers(read: Query = query): Promise<Offers> {
  const [promotions, vouchers, items, variants, options, prices] = await Promise.all([
    // Where two promotions give the same, the earlier one wins: the order must not change.
    read<Promotion>('SELECT * FROM promotions ORDER BY rowid'),
    listActiveVouchers(read),
    read<OfferedItem & Parameters<typeof isExample>[0]>(
      `SELECT id, name, category_id, base_price, jual_pecahan, is_active, is_available, is_taxable, is_service_charged,
         jenis_item, synced_at, is_dirty
       FROM menu_items`,
    ),
    read<Tables['item_variants']>('SELECT * FROM item_variants'),
    read<Tables['modifier_options']>('SELECT * FROM modifier_options'),
    // Where two rows stand for one price, all tablets take the same.
    read<Tables['price_level_prices']>('SELECT * FROM price_level_prices ORDER BY id'),
  ]);
  const byId = <Row extends { id: string }>(rows: readonly Row[]) =>
    new Map(rows.map((row) => [row.id, row]));
  return {
    promotions,
    vouchers,
    items: byId(items.map((item) => ({ ...item, isOwn: !isExample(item) }))),
    variants: byId(variants),
    options: byId(options),
    levelPrices: new Map(
      [...groupBy(prices, ({ level_id }) => level_id ?? '')].map(([level, rows]) => [
        level,
        new Map(rows.map(({ item_id, price }) => [item_id ?? '', price])),
      ]),
    ),
  };
}
