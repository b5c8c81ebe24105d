import type { Tables } from '@/db/rows';
import { positiveOrZero } from '@/lib/money/order-totals';
import { paymentMethodLabel } from '@/lib/money/payment-methods';
import { formatQtyUnit, priceTimesQty } from '@/lib/money/quantity';
import {
  RECEIPT_COLUMNS,
  centredLines,
  formatPaperTime,
  formatReceiptMoney,
  labelAboveValue,
  repeatChar,
  wrapReceiptText,
  type PaperWidth,
} from './receipt-lines';
import { plainLines, type StyledLine } from './styled-line';

/** A deposit on a table, or on dishes that are fetched later. */
export interface DpReceiptData {
  jenis: 'meja' | 'pesanan';
  nomor: string;
  customer_name: string;
  customer_phone: string | null;
  kode_pribadi: string | null;
  tanggal: string;
  jam: string | null;
  party_size: number | null;
  deposit_amount: number;
  deposit_method: string | null;
  diterima_pada: string | null;
  kasir: string | null;
  notes: string | null;
  total?: number;
  items?: readonly DpReceiptItem[];
}

export interface DpReceiptItem {
  nama: string;
  /** The chosen options. */
  keterangan: string | null;
  quantity: number;
  satuan: string | null;
  unit_price: number;
}

export function buildDpReceiptText(
  data: DpReceiptData,
  outlet: Tables['outlets'],
  widthMm: PaperWidth = 58,
): StyledLine[] {
  const width = RECEIPT_COLUMNS[widthMm];
  const rule = repeatChar('=', width);
  const thinRule = repeatChar('-', width);
  const centred = (...texts: (string | null)[]) =>
    texts.flatMap((text) => (text ? centredLines(text, width) : []));
  const pair = (label: string, value: string) => labelAboveValue(label, value, width);
  const isOrder = data.jenis === 'pesanan';
  const total = positiveOrZero(data.total);
  const items = (data.items ?? []).flatMap((item) => itemLines(item, width));
  const tall = (...texts: string[]) => texts.map((text) => ({ text, look: 'tall' }) as const);
  return [
    ...plainLines(['']),
    ...tall(...centred(outlet.receipt_business_name || outlet.name)),
    ...plainLines([
      ...centred(outlet.address, outlet.phone),
      rule,
      ...centred('TANDA TERIMA DP', isOrder ? 'PESANAN' : 'RESERVASI MEJA'),
      rule,
      ...aboutLines(data).flatMap((line) => wrapReceiptText(line, width, '  ')),
      thinRule,
      ...items,
      ...(items.length > 0 ? [thinRule] : []),
      ...(total > 0 ? pair('TOTAL', formatReceiptMoney(total)) : []),
    ]),
    ...tall(...pair('DP DITERIMA', formatReceiptMoney(data.deposit_amount))),
    ...plainLines([
      ...pair('Cara bayar DP', paymentMethodLabel(data.deposit_method)),
      ...(total > 0
        ? pair('SISA SAAT DIAMBIL', formatReceiptMoney(Math.max(0, total - data.deposit_amount)))
        : []),
      rule,
      ...centred('Simpan tanda terima ini.', `Tunjukkan saat ${isOrder ? 'mengambil' : 'datang'}.`),
      '',
      '',
    ]),
  ];
}

function aboutLines(data: DpReceiptData): string[] {
  const isOrder = data.jenis === 'pesanan';
  return [
    `No: ${data.nomor}`,
    `Tgl: ${formatPaperTime(data.diterima_pada, 'second')}`,
    data.kasir && `Kasir: ${data.kasir}`,
    `Pelanggan: ${data.customer_name}`,
    data.customer_phone && `Telp: ${data.customer_phone}`,
    data.kode_pribadi && `Kode pribadi: ${data.kode_pribadi}`,
    `${isOrder ? 'Diambil' : 'Datang'}: ${formatDay(data.tanggal)} ${data.jam ?? ''}`,
    !isOrder && data.party_size && `Tamu: ${data.party_size} orang`,
    data.notes && `Catatan: ${data.notes}`,
  ].filter((line) => typeof line === 'string' && line !== '') as string[];
}

function itemLines({ nama, keterangan, quantity, satuan, unit_price: price }: DpReceiptItem, width: number) {
  const each = `  ${formatQtyUnit(quantity, satuan)} x ${formatReceiptMoney(price)}`;
  return [
    ...wrapReceiptText(nama, width, '  '),
    ...(keterangan ? wrapReceiptText(keterangan, width, '    ', '  ') : []),
    ...labelAboveValue(each, formatReceiptMoney(priceTimesQty(price, quantity)), width),
  ];
}

/** Stored as a business day, "2026-12-23". */
function formatDay(day: string): string {
  return day.slice(0, 10).split('-').toReversed().join('/');
}
