import type { OrderType } from '@/lib/order/order-values';
import { expect, test } from 'vitest';
import {
  orderPlaceLabel,
  parseInheritedOrders,
  summarizeUnpaidOrders,
  unpaidOrderPlace,
  type OpenOrderRow,
} from './unpaid-orders';

const NOW = Date.parse('2026-05-01T12:00:00.000Z');

test.each([
  ['nobody', [[0, '11:00']], null],
  [
    'who is inherited or waits two hours',
    [[1, '11:00'], [0, '10:00'], [0, '09:00'], [0, '10:01']], // prettier-ignore
    '3 pesanan belum dibayar: 1 dari shift sebelumnya dan 2 sudah lebih dari 2 jam',
  ],
  [
    'only who is inherited',
    [
      [1, 'rusak'],
      [0, 'rusak'],
    ],
    '1 pesanan belum dibayar: 1 dari shift sebelumnya',
  ],
] as [string, [number, string][], string | null][])('the reminder names %s', (_, orders, text) => {
  const rows = orders.map(([warisan, time]) => ({ warisan, created_at: `2026-05-01T${time}:00.000Z` }));
  expect(summarizeUnpaidOrders(rows as OpenOrderRow[], NOW)?.teks ?? null).toBe(text);
});

test.each<[OrderType, string | null, string]>([
  ['dine_in', 'A1', 'Meja A1'],
  ['dine_in', null, 'Makan di tempat'],
  ['takeaway', 'A1', 'Bawa pulang'],
  ['delivery', null, 'Antar'],
  ['canvasser', null, 'Canvasser'],
])('an order of kind %s at table %s waits at "%s"', (order_type, table_number, place) => {
  expect(orderPlaceLabel({ order_type, table_number })).toBe(place);
});

test('the bill of a game waits at its table, among the games', () => {
  const order = { order_type: 'takeaway', table_number: null, arena_sesi_id: 'sesi', arena_meja: 'Meja 1' };
  expect(orderPlaceLabel(order as OpenOrderRow)).toBe('Meja 1');
  const places = [order, { ...order, arena_sesi_id: null }, { order_type: 'dine_in', table_number: 'A1' }];
  expect(places.map((one) => unpaidOrderPlace(one as OpenOrderRow))).toEqual(['arena', 'kafe', 'denah']);
});

test.each([
  [null, '', []],
  ['{', '', []],
  ['{"alasan":"a","pesanan":{}}', '', []],
  ['{"alasan":1,"pesanan":[null,{"nomor":"1","total":"5"},{"nomor":"2","total":5}]}', '', ['2']],
])('of a stored hand-over %s only readable orders stay', (text, alasan, numbers) => {
  const read = parseInheritedOrders(text);
  expect([read.alasan, read.pesanan.map(({ nomor }) => nomor)]).toEqual([alasan, numbers]);
});
