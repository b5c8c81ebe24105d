import { expect, test } from 'vitest';
import type { Promotion } from '@/services/customers/promo-period';
import { promotion, voucher } from '#test/promotions';
import { NO_OFFERS, promotionsGiven } from './offers';

const MENU = { category_id: null, base_price: 1, jual_pecahan: 0, is_taxable: 1, is_service_charged: 1 };
const dish = (id: string, changes: object) => ({
  ...MENU,
  id,
  name: id,
  is_active: 1,
  is_available: 1,
  ...changes,
});
const GIFT = { type: 'buy_x_get_y', item_id: 'kopi', get_item_id: 'kue' } as const;

test.each<[string, Partial<Promotion>, boolean]>([
  ['on a dish of the menu', { item_id: 'kopi' }, true],
  ['on a dish that has left it', { item_id: 'soto' }, false],
  ['on what was never there', { item_id: 'contoh' }, false],
  ['on everything', {}, true],
  ['on the whole order', { type: 'discount_order' }, true],
  ['that gives a dish of the menu', GIFT, true],
  ['that gives one that has left it', { ...GIFT, get_item_id: 'soto' }, false],
  ['that gives one that is sold out', { ...GIFT, get_item_id: 'pisang' }, false],
  ['that waits for its voucher', { id: 'kode' }, false],
  ['that came as an example, beside own dishes', { is_dirty: 0 }, false],
  ['that has ended', { active_to: '2020-01-01' }, false],
])('a promotion %s is announced: %j %s', (_, changes, isGiven) => {
  const promotions = [promotion({ is_dirty: 1, ...changes })];
  const items = [
    dish('kopi', { isOwn: true }),
    dish('kue', { isOwn: true }),
    dish('soto', { is_active: 0 }),
    dish('pisang', { is_available: 0 }),
  ];
  const offers = {
    ...NO_OFFERS,
    promotions,
    vouchers: [voucher({ promotion_id: 'kode' })],
    items: new Map(items.map((item) => [item.id, item])),
  };
  expect(promotionsGiven(offers, new Date())).toEqual(isGiven ? promotions : []);
});
