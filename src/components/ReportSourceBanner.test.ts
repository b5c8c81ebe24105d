import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { createElement } from 'react';
import { renderToString } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import { unsentInRangeQuery, type ReportAnswer } from '@/reports/report-source';
import { ReportSourceBanner } from './ReportSourceBanner';

const rentang = { dari: '2026-05-01T17:00:00.000Z', sampai: '2026-05-02T16:59:59.999Z' };
const answer: ReportAnswer<null> = {
  data: null,
  sumber: 'pusat',
  diperbarui: Date.parse('2026-05-02T07:05:00.000Z'),
  belumTerbaru: true,
  rentang,
};

test('an old report says how old it is and what it lacks, and can be loaded anew', () => {
  vi.stubEnv('TZ', 'Asia/Jakarta');
  expect(shown(answer)).toMatch(
    /diperbarui pukul 14\.05\..* Belum terbaru karena .* 3 transaksi di tablet ini belum terkirim.*Muat ulang/,
  );
  expect(shown({ ...answer, belumTerbaru: false })).toMatch(/ 3 transaksi (?!.*Muat ulang)/);
});

function shown(hasil: ReportAnswer<null>): string {
  const client = new QueryClient();
  client.setQueryData(unsentInRangeQuery('toko', rentang).queryKey, 3);
  const banner = createElement(ReportSourceBanner, { hasil, outletId: 'toko' });
  return renderToString(createElement(QueryClientProvider, { client }, banner));
}
