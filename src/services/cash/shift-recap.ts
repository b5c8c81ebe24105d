import { breakdownDetails } from '@/db/pembayaran-nota';
import { PAYMENT_KIND_ORDER, paymentKindLabel } from '@/lib/money/payment-methods';
import { parseInheritedOrders } from '@/lib/order/unpaid-orders';
import { plainLines, type StyledLine } from '@/printing/styled-line';
import {
  RECEIPT_COLUMNS,
  centerReceiptText,
  centredLines,
  formatPaperTime,
  formatReceiptMoney,
  labelAboveValue,
  repeatChar,
  wrapReceiptText,
  type PaperWidth,
} from '@/printing/receipt-lines';
import type { ShiftSummary } from './shift-summary.service';

/** What moves the cash that a drawer should hold. */
export interface ShiftCashLine {
  label: string;
  pendek: string;
  nilai: number;
  tanda: '' | '+' | '−';
  /** Hidden from whoever still has to count the drawer. */
  rahasia: boolean;
  /** Left out when it is nothing. */
  opsional: boolean;
}

export interface ShiftRecapNames {
  outlet: string | null;
  kasir: string | null;
  /** Who closed the shift, when that wasn't its cashier. */
  penutup: string | null;
  penyetuju: string | null;
}

/** What members have paid from their balance stands apart. */
const KINDS = PAYMENT_KIND_ORDER.filter((kind) => kind !== 'saldo');

export function shiftCashLines(summary: ShiftSummary): ShiftCashLine[] {
  const line = (
    label: string,
    nilai: number,
    tanda: ShiftCashLine['tanda'],
    { opsional = false, rahasia = true } = {},
  ) => ({ label, pendek: label, nilai, tanda, rahasia, opsional });
  return [
    line('Modal Awal', summary.opening_cash, '', { rahasia: false }),
    line('Penjualan Tunai', summary.sales_cash, '+'),
    line('DP Terpakai', summary.deposit_terpakai, '−', { opsional: true }),
    line('Tip Tunai', summary.tips_cash, '+', { opsional: true }),
    line('Kas Masuk', summary.cash_in_total, '+'),
    line('Kas Keluar', summary.cash_out_total, '−'),
  ];
}

/** The shift as two columns, for a spreadsheet. */
export function shiftSummaryExportRows(summary: ShiftSummary): { metric: string; value: string | number }[] {
  const { shift } = summary;
  const left = shift.kas_ditinggal;
  const rows: [string, string | number | null][] = [
    ['Shift', shift.name],
    ['Dibuka', shift.opened_at],
    ['Ditutup', shift.closed_at],
    ['Status', shift.status],
    ['Modal Awal', summary.opening_cash],
    ...KINDS.flatMap((kind): [string, number][] => [
      [`Sales ${kind === 'credit' ? 'Bon' : paymentKindLabel(kind)}`, summary[`sales_${kind}`]],
      ...breakdownDetails(summary.rincian_metode, kind).map(({ nama, total }): [string, number] => [
        `  ${nama}`,
        total,
      ]),
    ]),
    ['Sales Saldo Member', summary.sales_saldo],
    ['Sales Total', summary.sales_total],
    ['DP Terpakai', summary.deposit_terpakai],
    ['DP Terpakai Nota Nontunai', summary.deposit_terpakai_nontunai],
    ['Tip Tunai', summary.tips_cash],
    ['Cash In', summary.cash_in_total],
    ['Cash Out', summary.cash_out_total],
    ['Expected Cash', summary.expected_cash],
    ['Actual Cash', shift.closing_cash_actual],
    ['Selisih', shift.cash_difference],
    ['Ditinggal di Laci', left],
    ['Disetor', left === null ? null : (shift.closing_cash_actual ?? 0) - left],
    ['Disetor Kepada', shift.setor_kepada],
    ['Jumlah Transaksi', summary.transaction_count],
    ['Void', summary.void_count],
    ['Refund', summary.refund_count],
  ];
  return rows.map(([metric, value]) => ({ metric, value: value ?? '' }));
}

/** The recap that goes with the money. */
export function buildShiftSummaryText(
  summary: ShiftSummary,
  widthMm: PaperWidth,
  names: ShiftRecapNames,
): StyledLine[] {
  const width = RECEIPT_COLUMNS[widthMm];
  const rule = repeatChar('-', width);
  const centred = (text: string) => centerReceiptText(text, width);
  const { shift, cash_mutations: movements } = summary;
  const sections = [
    [
      ...(names.outlet ? centredLines(names.outlet, width) : []),
      centred('RINGKASAN SHIFT'),
      centred(shift.status === 'closed' ? 'DITUTUP' : 'MASIH TERBUKA'),
    ],
    [centred(shift.name || '-'), ...pairs(aboutShift(summary, names))],
    ['PENJUALAN', ...pairs(sales(summary))],
    ['KAS LACI', ...pairs(drawer(summary))],
    movements.length === 0
      ? []
      : [
          'MUTASI KAS',
          ...pairs(
            movements.map(({ type, description, amount }) => [
              `${type === 'cash_in' ? '+' : '-'} ${description || 'Tanpa keterangan'}`,
              formatReceiptMoney(amount),
            ]),
          ),
        ],
    shift.notes ? wrapReceiptText(`Catatan: ${shift.notes}`, width, '  ') : [],
    inheritedOrders(),
  ];
  const lines = sections.flatMap((section) => (section.length > 0 ? [...section, rule] : []));
  return plainLines([...lines, centred('-- Sorvena --')]);

  function pairs(rows: readonly (readonly [string, string])[]): string[] {
    return rows.flatMap(([label, value]) => labelAboveValue(label, value, width, '  '));
  }

  function inheritedOrders(): string[] {
    const { pesanan, alasan } = parseInheritedOrders(shift.pesanan_diwariskan);
    if (pesanan.length === 0) return [];
    const sum = pesanan.reduce((total, order) => total + order.total, 0);
    return [
      centred('PESANAN DIWARISKAN'),
      centred('BELUM DIBAYAR'),
      ...pesanan.flatMap(({ nomor, tempat, pelanggan, total }) => [
        ...pairs([[`#${nomor}`, formatReceiptMoney(total)]]),
        ...wrapReceiptText(pelanggan ? `${tempat} - ${pelanggan}` : tempat, width, '  ', '  '),
      ]),
      ...pairs([['Jumlah', formatReceiptMoney(sum)]]),
      ...(alasan ? wrapReceiptText(`Alasan: ${alasan}`, width, '  ') : []),
      'Diterima oleh: ____________',
    ];
  }
}

type Rows = [string, string][];

function aboutShift({ shift }: ShiftSummary, { kasir, penutup, penyetuju }: ShiftRecapNames): Rows {
  const rows: [string, string | null][] = [
    ['Kasir', kasir],
    ['Dibuka', formatPaperTime(shift.opened_at, 'minute')],
    ['Ditutup', shift.status === 'closed' ? formatPaperTime(shift.closed_at, 'minute') : null],
    ['Ditutup oleh', penutup],
    ['Disetujui', penyetuju],
  ];
  return rows.flatMap(([label, value]): Rows => (value ? [[label, value]] : []));
}

function sales(summary: ShiftSummary): Rows {
  const { sales_saldo: balance, deposit_terpakai_nontunai: deposit } = summary;
  return [
    ...KINDS.flatMap((kind): Rows => [
      [paymentKindLabel(kind), formatReceiptMoney(summary[`sales_${kind}`])],
      ...breakdownDetails(summary.rincian_metode, kind).map(({ nama, total }): [string, string] => [
        `  ${nama}`,
        formatReceiptMoney(total),
      ]),
    ]),
    ...positiveRow('Saldo Member', balance),
    ['TOTAL PENJUALAN', formatReceiptMoney(summary.sales_total)],
    ...positiveRow('DP di nota nontunai', deposit),
    ['Jumlah Transaksi', String(summary.transaction_count)],
    ['Void / Refund', `${summary.void_count} / ${summary.refund_count}`],
  ];
}

function drawer(summary: ShiftSummary): Rows {
  const { closing_cash_actual: actual, cash_difference, kas_ditinggal: left, setor_kepada } = summary.shift;
  const money = (label: string, value: number): [string, string] => [label, formatReceiptMoney(value)];
  const handedOver: Rows =
    actual === null || left === null
      ? []
      : [
          money('Ditinggal di laci', left),
          money('Disetor', actual - left),
          ...(setor_kepada ? [['Disetor kepada', setor_kepada] satisfies Rows[number]] : []),
        ];
  return [
    ...shiftCashLines(summary)
      .filter(({ opsional, nilai }) => !opsional || nilai !== 0)
      .map(({ pendek, nilai, tanda }) => money(tanda ? `${tanda} ${pendek}` : pendek, nilai)),
    money('Expected Cash', summary.expected_cash),
    ...(actual === null ? [] : [money('Actual Cash', actual), money('Selisih', cash_difference ?? 0)]),
    ...handedOver,
  ];
}

function positiveRow(label: string, value: number): Rows {
  return value > 0 ? [[label, formatReceiptMoney(value)]] : [];
}
