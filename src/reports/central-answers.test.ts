import { expect, test } from 'vitest';
import {
  parseExpenseReport,
  parseOrderRowsReport,
  parsePeriodCompareReport,
  parsePriceLevelReport,
  parseProfitLossReport,
  parseProfitReport,
  parsePromoReport,
  parseReturnsReport,
  parseSalesReport,
  parseShiftReport,
} from './central-answers';
import { profitLossRows } from './profit-loss';
import { ReportParseError } from './report-source';

test.each<[string, (data: unknown) => unknown, unknown, unknown]>([
  ['money as text', parseSalesReport, { total_revenue: '1500' }, { total_revenue: 0, avg_order_value: 0 }],
  [
    'a method told twice',
    parseSalesReport,
    { per_metode: [{ method: 'cash', amount: 1 }, { method: 'cash', amount: 2 }, { amount: 3 }] },
    { by_payment_method: { cash: 2, unknown: 3 } },
  ],
  [
    'a margin, where there can be one',
    parseProfitReport,
    { total_revenue: 3, total_hpp: 2, daily_profit: [{ date: 'x' }] },
    { avg_margin_pct: 33.33, daily_profit: [{ margin_pct: null }] },
  ],
  ['a net profit of its own', parseProfitLossReport, { net_profit: 5, gross_profit: 7 }, { net_profit: 7 }],
  [
    'a price list without a name',
    parsePriceLevelReport,
    { rows: [{}] },
    [{ price_level_name: 'Harga Normal' }],
  ],
  [
    'a drawer without times',
    parseShiftReport,
    [{ shift_started_at: 'kemarin' }],
    [{ opened_at: '', closed_at: null, status: 'closed' }],
  ],
  [
    'a time without its zone',
    parseShiftReport,
    [{ shift_started_at: '2026-12-29 01:00:00' }],
    [{ opened_at: '2026-12-29T01:00:00.000Z' }],
  ],
  [
    'a bill without its terms',
    parseOrderRowsReport,
    { nota: [null] },
    { nota: [{ mode_harga: 'exclude', jenis_pajak: 'pb1', total: 0 }], barang: [] },
  ],
  [
    'losses without any number',
    parseReturnsReport,
    { alasan_batal: [{ alasan: 'a', jumlah: 2 }], alasan_retur: [{ jumlah: 2 }, { alasan: 'b', jumlah: 3 }] },
    {
      byStatus: [],
      totalCount: 0,
      byReason: [{ reason: 'b' }, { reason: 'a' }, { reason: '(tanpa alasan)' }],
    },
  ],
])('%s takes its default', (_, parse, data, expected) => {
  expect(parse(data)).toMatchObject(expected as object);
});

test.each<[(data: unknown) => unknown, unknown, string]>([
  [parsePromoReport, {}, 'jawaban promo tidak dikenal'],
  [parseSalesReport, [], 'jawaban penjualan tidak dikenal'],
  [parsePeriodCompareReport, { current: {} }, 'jawaban periode tidak dikenal'],
])('another shape is refused', (parse, data, refusal) => {
  expect(() => parse(data)).toThrow(new ReportParseError(refusal));
});

test.each([
  ['nothing was sold', {}, ['service', 'pajak']],
  [
    'all charges are inside the prices',
    { service_charge_included: 5, tax_included: 10 },
    ['pajak_termasuk', 'service_termasuk'],
  ],
  [
    'some are inside, some on top',
    {
      service_charge_included: 5,
      service_charge_added: 5,
      tax_included: 10,
      tax_added: 10,
      refund_revenue: 1,
    },
    ['service', 'pajak_termasuk', 'retur', 'service_termasuk', 'pajak'],
  ],
])('where %s, the lines say so', (_, figures, expected) => {
  const always = [
    'kotor',
    'promo',
    'voucher',
    'manual',
    'loyalty',
    'diskon',
    'pembulatan',
    'bersih',
    'ongkir',
  ];
  const lines = profitLossRows(parseProfitLossReport(figures)).map(({ kunci }) => kunci);
  expect(lines.filter((line) => !always.includes(line))).toEqual(expected);
  expect(lines).toEqual(expect.arrayContaining(always));
});

test('an expense category that two tablets have made is one in the report', () => {
  const category = (category_id: string, category_name: string, total: number) => ({
    category_id,
    category_name,
    jumlah: 1,
    total,
  });
  const kategori = [category('a', 'Sewa', 50), category('b', 'Gas', 40), category('c', 'Gas', 30)];
  expect(parseExpenseReport({ kategori }).kategori).toMatchObject([
    { category_name: 'Gas', jumlah: 2, total: 70 },
    { category_name: 'Sewa', jumlah: 1, total: 50 },
  ]);
});
