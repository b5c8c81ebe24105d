import { logAction } from '@/db/audit';
import { getFirst } from '@/db/database';
import type { Tables } from '@/db/rows';
import { amountDueWithTip, depositApplied, positiveOrZero } from '@/lib/money/order-totals';
import { paymentMethodLabel, SPLIT_METHOD } from '@/lib/money/payment-methods';
import { isRefunded } from '@/lib/order/order-values';
import { buildWhatsAppReceiptText, normalisePhoneForWhatsApp } from '@/lib/order/whatsapp-receipt';
import { share, type ShareOutcome } from '@/platform/share';
import { formatReceiptMoney } from '@/printing/receipt-lines';
import { renderReceiptImage } from '@/printing/receipt-picture';
import { receiptNumber } from '@/printing/receipt-text';
import { digitalReceiptUrl } from '@/services/order/bill/order-number';
import { loadReceiptSettings } from './receipt-data';
import { teksStrukNota } from './receipt-print.service';

/** What is said of a paid order when its receipt is handed over. */
export interface ReceiptShareInfo {
  orderId: string;
  nomorNota: string;
  status: Tables['orders']['status'];
  dikembalikan: boolean;
  namaUsaha: string;
  total: number;
  tip: number;
  totalDibayar: number;
  /** What of it was paid beforehand. */
  dp: number;
  metodeBayar: Tables['orders']['payment_method'];
  /** The cash that the guest gave; null where the change doesn't come from one payment. */
  diterima: number | null;
  /** What goes back to the guest; null where no cash was taken. */
  kembalian: number | null;
  /** What of it is to be handed over once all is paid: friends who share a bill have had theirs before. */
  kembalianTerakhir: number | null;
  strukKode: string | null;
  /** The digital receipt, where guests can have one. */
  url: string | null;
  nomorPelanggan: string | null;
}

export type ReceiptChannel = 'whatsapp' | 'bagikan';

export async function loadReceiptShareInfo(orderId: string): Promise<ReceiptShareInfo | null> {
  const [order, settings] = await Promise.all([
    getFirst<
      Tables['orders'] & {
        usaha: string | null;
        hp_member: string | null;
        hp_bon: string | null;
        kembalian_terakhir: number | null;
      }
    >(
      `SELECT orders.*, COALESCE(NULLIF(TRIM(outlets.receipt_business_name), ''), outlets.name) AS usaha,
         loyalty_members.phone AS hp_member,
         (SELECT customer_phone FROM receivables WHERE order_id = orders.id LIMIT 1) AS hp_bon,
         (SELECT CASE metode WHEN 'cash' THEN kembalian END FROM order_payments WHERE order_id = orders.id
           ORDER BY urutan DESC LIMIT 1) AS kembalian_terakhir
       FROM orders LEFT JOIN outlets ON outlets.id = orders.outlet_id
       LEFT JOIN loyalty_members ON loyalty_members.id = orders.loyalty_member_id WHERE orders.id = ?`,
      [orderId],
    ),
    loadReceiptSettings(),
  ]);
  if (!order) return null;
  const [total, tip] = [order.total, positiveOrZero(order.tip_amount)];
  const kembalian = changeOf(order);
  const phones = [order.customer_phone, order.hp_member, order.hp_bon];
  return {
    orderId,
    nomorNota: receiptNumber(order),
    status: order.status,
    dikembalikan: isRefunded(order),
    namaUsaha: order.usaha || 'Sorvena',
    total,
    tip,
    totalDibayar: total + tip,
    dp: depositApplied(order),
    metodeBayar: order.payment_method,
    diterima: order.payment_method === 'cash' ? order.cash_tendered : null,
    kembalian,
    kembalianTerakhir: order.payment_method === SPLIT_METHOD ? order.kembalian_terakhir : kembalian,
    strukKode: order.struk_kode,
    url: settings.linkDigital ? digitalReceiptUrl(settings.serverUrl ?? '', order.struk_kode) : null,
    nomorPelanggan: phones.map(normalisePhoneForWhatsApp).find(Boolean) ?? null,
  };
}

/** The receipt as a picture, for the device's share sheet. */
export async function shareReceiptImage(info: ReceiptShareInfo): Promise<ShareOutcome> {
  const text = await teksStrukNota(info.orderId);
  if (!text) throw new Error('Nota tidak ditemukan.');
  const name = `struk-${info.nomorNota.replace(/[^A-Za-z0-9-]/g, '_')}.png`;
  const picture = await renderReceiptImage(text);
  const file = new File([picture], name, { type: picture.type });
  return share({ ...shareRequest(info), dialogTitle: 'Bagikan struk', file });
}

export async function shareReceiptLink(info: ReceiptShareInfo): Promise<ShareOutcome> {
  if (!info.url) throw new Error('Link struk belum ada. Tunggu nota terkirim ke pusat, lalu coba lagi.');
  return share({ ...shareRequest(info), dialogTitle: 'Bagikan link struk' });
}

/** With a link the message is short; without one it carries the whole receipt. */
export async function buildReceiptWhatsAppMessage(info: ReceiptShareInfo): Promise<string> {
  return summaryText(info, info.url ? null : await teksStrukNota(info.orderId));
}

/** Nobody waits for the entry. */
export function logReceiptSent(
  orderId: string,
  order_number: string,
  kanal: ReceiptChannel,
  userId: string | null,
  isResend: boolean,
): void {
  void logAction({
    category: 'order',
    action: isResend ? 'struk_dikirim_ulang' : 'struk_dikirim',
    userId,
    targetId: orderId,
    targetType: 'order',
    detail: { order_number, kanal },
  });
}

function shareRequest(info: ReceiptShareInfo) {
  return { title: `Struk ${info.nomorNota}`, text: summaryText(info) };
}

function summaryText(info: ReceiptShareInfo, teksStruk: string | null = null): string {
  return buildWhatsAppReceiptText({
    namaUsaha: info.namaUsaha,
    nomorNota: info.nomorNota,
    totalDibayar: formatReceiptMoney(info.totalDibayar),
    labelBayar: paymentMethodLabel(info.metodeBayar),
    url: info.url,
    teksStruk,
  });
}

/** A deposit has been paid before, and isn't taken out of the cash again. */
function changeOf(order: Tables['orders']): number | null {
  const { payment_method: method, cash_tendered: tendered, change_amount: stored } = order;
  const change =
    method === 'cash' && tendered
      ? tendered - amountDueWithTip(order)
      : method === SPLIT_METHOD
        ? stored
        : null;
  return change !== null && change >= 0 ? change : null;
}
