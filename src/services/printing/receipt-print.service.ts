import { logAction } from '@/db/audit';
import type { Tables } from '@/db/rows';
import { ALIGN_CENTER } from '@/lib/escpos';
import { files } from '@/platform/files';
import {
  couponPageToEscPos,
  documentBytes,
  styledLinesToEscPos,
  type StyledLine,
} from '@/printing/styled-line';
import { cutsPaper, getPrinterConfig, paperWidth } from '@/printing/printer-configs';
import type { PaperWidth } from '@/printing/receipt-lines';
import { buildReceiptText, type ReceiptOrder } from '@/printing/receipt-text';
import { printDocuments } from '@/printing/transport';
import { buildShiftSummaryText } from '@/services/cash/shift-recap';
import { getShiftSummary } from '@/services/cash/shift-summary.service';
import { getShiftById, shiftRecapPeople } from '@/services/cash/shift.service';
import { unmadeText } from '@/lib/order/unpaid-orders';
import { hearNewsFirst } from '@/services/central/hear-news';
import { madeOnlyBill, orderBillSummary, billTotalsOfNow } from '@/services/order/bill/amounts-due';
import { printAtCounter, type PrintResult } from './print-result';
import { loadReceiptData, type ReceiptData } from './receipt-data';

/** Prints an order's receipt; one for each guest where they shared the bill. */
export async function cetakStrukNota(
  orderId: string,
  { ulang = false, actorId = null }: { ulang?: boolean; actorId?: string | null } = {},
): Promise<PrintResult> {
  const data = await loadReceiptData(orderId);
  if (!data) return { status: 'gagal', pesan: 'Nota tidak ditemukan.' };
  const result = await printReceiptAuto(
    data.order,
    data.items,
    data.outlet,
    data.cashierName,
    data.tableNumber,
  );
  if (ulang && result.status === 'tercetak') {
    await logPrint('order_reprint', data.order, actorId, {});
  }
  return result;
}

/** A copy for whoever asks for one later. */
export function printReceiptManual(orderId: string, actorId: string | null): Promise<PrintResult> {
  return cetakStrukNota(orderId, { ulang: true, actorId });
}

export function printReceiptAuto(
  order: ReceiptData['order'],
  items: ReceiptData['items'],
  outlet: Tables['outlets'],
  cashierName: string,
  tableNumber: string | null,
): Promise<PrintResult> {
  return printAtCounter(async (printer) => {
    const widthMm = paperWidth(printer);
    const logo = await loadLogoBytes(outlet);
    const shares = bagianStrukBagiRata(order);
    return (shares.length > 0 ? shares : [null]).map((bagianKe) => {
      const options = { widthMm, cashierName, tableNumber, bagianKe };
      const { lines } = buildReceiptText(order, items, outlet, options);
      return receiptPrintBytes(lines, logo, cutsPaper(printer));
    });
  });
}

/**
 * The bill that guests see before they pay, with what other tablets have just changed of it. Only what is made is on it,
 * where the outlet bills no more.
 */
export async function cetakTagihanNota(orderId: string, actorId: string | null): Promise<PrintResult> {
  await hearNewsFirst();
  const data = await loadReceiptData(orderId);
  if (!data) return { status: 'gagal', pesan: 'Pesanan tidak ditemukan.' };
  if (data.order.status !== 'open' && data.order.status !== 'ready') {
    return { status: 'gagal', pesan: 'Tagihan hanya untuk pesanan yang belum dibayar.' };
  }
  const [made, now, { totalSemua, belum }] = await Promise.all([
    madeOnlyBill(orderId),
    billTotalsOfNow(orderId),
    orderBillSummary(orderId, false),
  ]);
  if (made?.porsi.size === 0) {
    return { status: 'gagal', pesan: 'Belum ada menu yang sudah dibuat untuk ditagih.' };
  }
  const { order, items } = made ? limitedToMade(data, made) : { ...data, order: { ...data.order, ...now } };
  const menyusul = made && unmadeText({ total_semua: totalSemua, belum });
  const result = await printAtCounter(async (printer) => {
    const { outlet, cashierName, tableNumber } = data;
    const options = { widthMm: paperWidth(printer), cashierName, tableNumber, tagihan: true, menyusul };
    const { lines } = buildReceiptText(order, items, outlet, options);
    return [receiptPrintBytes(lines, await loadLogoBytes(outlet), cutsPaper(printer))];
  });
  if (result.status === 'tercetak') {
    await logPrint('bill_print', data.order, actorId, { total: data.order.total });
  }
  return result;
}

export function pesanCetakTagihan(result: PrintResult, label: string): string {
  if (result.status === 'tercetak') return `Tagihan ${label} dicetak.`;
  if (result.status === 'tanpa-printer') return PESAN_PRINTER_KASIR_BELUM_DIATUR;
  return `Tagihan ${label} gagal dicetak. ${result.pesan}`;
}

export const PESAN_PRINTER_KASIR_BELUM_DIATUR =
  'Printer kasir belum diatur. Atur dulu di Pengaturan Printer.';

/** The recap that goes with the money of a shift. Fails with the sentence to show. */
export async function printShiftSummaryManual(shiftId: string): Promise<void> {
  if (!(await getShiftById(shiftId))) throw new Error('Data shift tidak ditemukan.');
  const [summary, people, printer] = await Promise.all([
    getShiftSummary(shiftId),
    shiftRecapPeople(shiftId),
    getPrinterConfig('kasir'),
  ]);
  if (!printer) throw new Error('Printer kasir belum dikonfigurasi.');
  const lines = buildShiftSummaryText(summary, paperWidth(printer), people);
  await printDocuments(printer, [couponPageToEscPos(lines, cutsPaper(printer))]);
}

/** The receipt as plain text, to be sent instead of printed. */
export async function teksStrukNota(orderId: string, widthMm: PaperWidth = 58): Promise<string | null> {
  const data = await loadReceiptData(orderId);
  if (!data) return null;
  const { order, items, outlet, cashierName, tableNumber } = data;
  return buildReceiptText(order, items, outlet, { widthMm, cashierName, tableNumber }).textContent;
}

/** The guests who shared the bill, by their numbers. */
export function bagianStrukBagiRata(order: Pick<ReceiptOrder, 'payment_method' | 'pembayaran'>): number[] {
  if (order.payment_method !== 'split') return [];
  const shares = (order.pembayaran ?? []).flatMap(({ bagian_ke, bagian_dari }) =>
    bagian_ke && bagian_dari ? [bagian_ke] : [],
  );
  return [...new Set(shares)].toSorted((a, b) => a - b);
}

/** The logo as the printer takes it. A receipt without one is better than none. */
export async function loadLogoBytes({
  receipt_logo_enabled: isOn,
  receipt_logo_bitmap_path: path,
}: Pick<Tables['outlets'], 'receipt_logo_enabled' | 'receipt_logo_bitmap_path'>): Promise<Uint8Array | null> {
  if (!isOn || !path) return null;
  try {
    const text = await (await files.read('app', path))?.text();
    return text ? Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0)) : null;
  } catch {
    return null;
  }
}

function receiptPrintBytes(
  lines: readonly StyledLine[],
  logo: Uint8Array | null,
  autoCut: boolean,
): Uint8Array<ArrayBuffer> {
  const picture = logo ? [ALIGN_CENTER, logo] : [];
  return documentBytes(autoCut, ...picture, ...styledLinesToEscPos(lines));
}

/** The bill as if only the portions existed that the kitchen has made. */
function limitedToMade(
  { order, items }: ReceiptData,
  { porsi, totals }: NonNullable<Awaited<ReturnType<typeof madeOnlyBill>>>,
): Pick<ReceiptData, 'order' | 'items'> {
  return {
    order: { ...order, ...totals },
    items: items.flatMap((item) => {
      const made = porsi.get(item.id) ?? 0;
      if (made <= 0) return [];
      if (made >= item.quantity) return [item];
      const subtotal = Math.round((item.subtotal * made) / item.quantity);
      const discount_amount = Math.floor((item.discount_amount * made) / item.quantity);
      return [{ ...item, quantity: made, subtotal, discount_amount }];
    }),
  };
}

function logPrint(
  action: string,
  order: Pick<Tables['orders'], 'id' | 'local_order_number'>,
  userId: string | null,
  detail: Record<string, unknown>,
): Promise<void> {
  const order_number = order.local_order_number || order.id;
  const target = { targetId: order.id, targetType: 'order' };
  return logAction({ category: 'order', action, userId, ...target, detail: { order_number, ...detail } });
}
