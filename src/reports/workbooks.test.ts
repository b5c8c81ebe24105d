/*
 * Saves reports to memory, reads the files back and compares them with the figures that the local
 * reports give for the same query. A random month is played before each test, and the tests rely
 * on it to contain split payments, refunds and more than one tax tariff. The file just saved is
 * found as the last one kept, so saves are awaited one by one. Further tests cover number formats
 * and column widths, the layout of the text files, and the bill limits right at their edges.
 */
import { beforeEach, expect, test } from 'vitest';
import '#test/workers';
import { run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { wibDaysOf } from '@/lib/report-period';
import { userOf } from '#test/sale';
import { keepFilesInMemory } from '#test/files';
import { playRandomMonth } from '#test/random-month';
import { readWorkbook, type WorkbookCell } from '#test/read-workbook';
import { parseOrderRowsReport } from './central-answers';
import type { WorkbookKind } from './central-order-rows';
import type { ReportQuery } from './counted-sales';
import { localProfitReport } from './profit';
import {
  exportPriceLevelReport,
  exportProfitLoss,
  exportPromoCsv,
  exportPromoXlsx,
  exportShiftReport,
} from './report-exports';
import { localSalesReport } from './sales';
import { buildSheetFile } from './sheet-files';
import { localShiftReport } from './shifts';
import { localTaxReport } from './taxes';
import { checkExportRowLimit, exportReportCsv, exportReportXlsx, type ExportQuery } from './workbooks';

let query: ReportQuery;
let owner: string;
beforeEach(async () => {
  query = await playRandomMonth(4);
  owner = await userOf('owner');
});

test('the workbooks open elsewhere, with the sums of the screen', async () => {
  const { kept } = keepFilesInMemory();
  const [sales, profit, tax] = await Promise.all([
    localSalesReport(query),
    localProfitReport(query),
    localTaxReport(query),
  ]);
  const [from, to] = wibDaysOf(query);
  // Takes the last file kept as its own, so two of these calls must not run at the same time.
  const open = async (kind: WorkbookKind) => {
    await exportReportXlsx(kind, query, owner);
    const [name, file] = [...kept].at(-1)!;
    expect(name).toContain(`sorvena_${kind}_${from}_${to}.xlsx`);
    return readWorkbook(file as Blob);
  };
  const sold = await open('penjualan');
  expect(Object.keys(sold)).toEqual([
    'Ringkasan',
    'Per Hari',
    'Per Metode Bayar',
    'Per Nota',
    'Per Barang di Nota',
  ]);
  expect(sold.Ringkasan).toContainEqual(['Total Penjualan (Rp)', sales.total_revenue]);
  // Row 0 holds the column names, so row 1 is the first day.
  expect(sold['Per Hari']![1]).toEqual([
    sales.daily_sales[0]!.date,
    sales.daily_sales[0]!.revenue,
    sales.daily_sales[0]!.transaction_count,
    Math.round(sales.daily_sales[0]!.avg_value),
  ]);
  // Days and bills are added up separately; a day or bill that was lost or written twice would
  // show in one of the sums.
  expect(sumOf(sold['Per Hari']!, 'Penjualan (Rp)')).toBe(sales.total_revenue);
  expect(sumOf(sold['Per Nota']!, 'Total (Rp)')).toBe(sales.total_revenue);
  // The kind "split" is written as it stands, followed by the name that carries both amounts.
  expect(sold['Per Nota']!.flat()).toContainEqual(expect.stringMatching(/^split - Tunai \d+ \+ QRIS \d+$/));

  const earned = await open('profit');
  // Bills keep the revenue they were sold for and refunds have a sheet of their own, so the
  // screen's figure appears only after subtracting one from the other.
  expect(
    sumOf(earned['Per Nota']!, 'Pendapatan Usaha (Rp)') -
      sumOf(earned.Retur!, 'Pendapatan Usaha Dikurangkan (Rp)'),
  ).toBe(profit.total_revenue);
  const taxed = await open('pajak');
  expect(sumOf(taxed['Per Nota']!, 'Pajak (Rp)')).toBe(tax.total_tax);
  // The total tax above still includes refunded bills. This makes sure that there are some, as the
  // notice checked next depends on them.
  expect(sumOf(taxed['Per Nota']!, 'Sudah Diretur (Rp)')).toBeGreaterThan(0);
  const [returnedTax] = taxed.Ringkasan!.at(-1)!;
  // The amount has to start with 1 to 9, so a notice about Rp 0 would fail. \s also matches a
  // non-breaking space.
  expect(returnedTax).toMatch(/^Termasuk pajak Rp\s[1-9][\d.]* dari nota yang diretur$/);
  await exportProfitLoss(query, undefined, owner);
  const earnings = await readWorkbook([...kept].at(-1)![1] as Blob);
  expect(earnings['Neraca P&L']!.at(-1)).toEqual([returnedTax, '']);
  await exportReportCsv('pajak', query, owner);
  // The notice is meant for the workbook only: buildTaxWorkbook doesn't ask for it when the format
  // is CSV.
  expect(await ([...kept].at(-1)![1] as Blob).text()).not.toContain('nota yang diretur');
  expect(taxed.Ringkasan).toContainEqual([
    'Jenis dan Tarif Pajak',
    'Berbeda antarnota, lihat lembar Per Nota',
  ]);
});

test('amounts of any size can be read in an office program', async () => {
  // The first amount is beyond a signed 32-bit integer. The second is 0.30000000000000004 in
  // floating point and has to come back as exactly 0.3.
  const baris = [
    { Nama: 'Total Penjualan (Rp)', Nilai: 3_880_000_000 },
    { Nama: 'Bahan', Nilai: 0.1 + 0.2 },
  ];
  const { read } = await import('@e965/xlsx');
  const file = await buildSheetFile([{ nama: 'Ringkasan', baris }], 'xlsx');
  // Without cellStyles the library doesn't read the column widths that are checked below. The
  // names stand in row 1, so the amounts are in B2 and B3.
  const sheet = read(await file.arrayBuffer(), { cellStyles: true }).Sheets.Ringkasan!;
  expect([sheet.B2, sheet.B3]).toMatchObject([
    { t: 'n', w: '3,880,000,000' },
    { t: 'n', v: 0.3 },
  ]);
  const [names, values] = sheet['!cols']!;
  // The first column needs room for 20 characters, the second for the 13 of the amount with its
  // separators.
  expect(names!.wch).toBeGreaterThanOrEqual('Total Penjualan (Rp)'.length);
  expect(values!.wch).toBeGreaterThanOrEqual('3,880,000,000'.length);
});

test('each report leaves with its own columns, and says where its figures come from', async () => {
  const { kept } = keepFilesInMemory();
  const [shift] = await localShiftReport({ ...query, from: '2026-01-01' });
  // The device's own row serves as the central answer as well, so the two shift exports differ
  // only by their source.
  const central = { data: [shift!], sumber: 'pusat' as const };
  const year = { ...query, from: '2026-01-01' };
  // A shift file has ten columns from either source, but ends with the number of transactions for
  // local data and with the source for central data.
  const files: [save: () => Promise<unknown>, sheet: string, columns: number, last: string][] = [
    [() => exportShiftReport(year, undefined, owner), 'Laporan Shift', 10, 'Jumlah Transaksi'],
    [() => exportShiftReport(year, central, owner), 'Laporan Shift', 10, 'Sumber Data'],
    [() => exportPriceLevelReport(query, false, undefined, owner), 'Harga Khusus', 7, 'Sumber Data'],
    [() => exportPriceLevelReport(query, true, undefined, owner), 'Harga Khusus', 10, 'Sumber Data'],
    [() => exportProfitLoss(query, undefined, owner), 'Neraca P&L', 2, 'Jumlah (Rp)'],
    [() => exportPromoXlsx(query, undefined, owner), 'Laporan Promo', 5, 'Total Diskon (Rp)'],
  ];
  for (const [save, sheet, columns, last] of files) {
    await save();
    const [header, ...rows] = (await readWorkbook([...kept].at(-1)![1] as Blob))[sheet]!;
    // A file with nothing but a header fails too, so the period has to hold data for every report
    // listed.
    expect([header!.length, header!.at(-1), rows.length > 0]).toEqual([columns, last, true]);
  }
  await exportPromoCsv(query, undefined, owner);
  const [name, file] = [...kept].at(-1)!;
  expect(name).toMatch(/sorvena_promo_.*\.csv$/);
  expect(await (file as Blob).text()).toMatch(
    /^tanggal,nama_promo,tipe_promo,jumlah_pemakaian,total_diskon\n/,
  );
});

test('the same sheets stand below each other in a text, for one cashier too', async () => {
  const { kept } = keepFilesInMemory();
  // Turns the QRIS orders into balance payments, so that the label "Saldo Member" has to appear in
  // the text.
  await run(
    "UPDATE orders SET payment_method = 'saldo', payment_method_id = NULL WHERE payment_method = 'qris'",
  );
  await exportReportCsv('penjualan', { ...query, kasirId: owner }, owner);
  const [name, file] = [...kept].at(-1)!;
  expect(name).toMatch(/sorvena_penjualan_per_kasir_.*\.csv$/);
  // The byte order mark is checked on the bytes because TextDecoder removes it from the text.
  const bytes = new Uint8Array(await (file as Blob).arrayBuffer());
  expect(bytes.slice(0, 3)).toEqual(Uint8Array.of(0xef, 0xbb, 0xbf));
  const text = new TextDecoder().decode(bytes);
  // Matches lines made of capitals and spaces alone, which are the sheet titles, and so checks
  // their order as well.
  expect(text.match(/^[A-Z ]+$/gm)).toEqual([
    'RINGKASAN',
    'PER HARI',
    'PER METODE BAYAR',
    'PER NOTA',
    'PER BARANG DI NOTA',
  ]);
  expect(text).toContain('\nKasir,Owner');
  expect(text).toContain(',Saldo Member,');
});

// For Excel 3,000 bills still pass and 3,001 don't. CSV is suggested at 3,001 but no longer at
// 20,001, where it would be refused as well.
test.each<[number, 'excel' | 'csv', string | null]>([
  [3000, 'excel', null],
  [
    3001,
    'excel',
    'Rentang ini berisi 3.001 nota. Excel memuat paling banyak 3.000 nota. Persempit rentangnya atau pakai CSV.',
  ],
  [3001, 'csv', null],
  [
    20_001,
    'excel',
    'Rentang ini berisi 20.001 nota. Excel memuat paling banyak 3.000 nota. Persempit rentangnya.',
  ],
  [
    20_001,
    'csv',
    'Rentang ini berisi 20.001 nota. Satu berkas memuat paling banyak 20.000 nota. Persempit rentangnya.',
  ],
])('%d bills in a file for %s', async (bills, format, refusal) => {
  // The bills get a day of their own, so that the count is exact. 05:00 UTC is noon in WIB, far
  // from both ends of that day.
  const busy: ExportQuery = { ...query, from: '2020-01-01', to: '2020-01-01' };
  await runBatch(
    Array.from({ length: bills }, (_, index) =>
      insertRow('orders', {
        id: `lama-${index}`,
        local_order_number: `lama-${index}`,
        outlet_id: query.outletId,
        order_type: 'takeaway',
        status: 'paid',
        created_at: '2020-01-01T05:00:00.000Z',
      }),
    ),
  );
  const checked = checkExportRowLimit(busy, format);
  if (refusal) await expect(checked).rejects.toThrow(refusal);
  else await expect(checked).resolves.toBeUndefined();
});

// The cut alone refuses the file, whatever the count. The count only decides whether CSV is
// suggested: 20,000 bills would still fit there, 20,001 wouldn't.
test.each([
  [
    20_000,
    'excel',
    'lebih dari 3.000 nota. Excel memuat paling banyak 3.000 nota. Persempit rentangnya atau pakai CSV.',
  ],
  [20_001, 'excel', 'lebih dari 3.000 nota. Excel memuat paling banyak 3.000 nota. Persempit rentangnya.'],
  [
    20_001,
    'csv',
    'lebih dari 20.000 nota. Satu berkas memuat paling banyak 20.000 nota. Persempit rentangnya.',
  ],
] as const)(
  'a list that the server has cut, of %d bills, is no whole file for %s',
  async (jumlahNota, format, refusal) => {
    const rincian = parseOrderRowsReport({ terpotong: true });
    // A string given to toThrow only has to occur in the message, so the cases leave out its
    // beginning.
    await expect(checkExportRowLimit({ ...query, pusat: { rincian, jumlahNota } }, format)).rejects.toThrow(
      refusal,
    );
  },
);

/**
 * A missing column gives index -1 and a sum of NaN, which fails the comparisons rather than
 * passing as 0.
 */
function sumOf([header, ...rows]: WorkbookCell[][], column: string): number {
  const at = header!.indexOf(column);
  return rows.reduce((sum, row) => sum + Number(row[at]), 0);
}
