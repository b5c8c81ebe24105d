/*
 * Turns a stored order, its dishes and the outlet's settings into the lines of a receipt, or of a
 * bill that is still to be paid. buildReceiptText first settles whether the sale is undone or
 * unpaid, because the title and the closing block both hang on that. The helpers then return their
 * blocks from top to bottom, already fitted to the same column count, which is handed down to
 * them. Blocks that need tall letters come back as styled lines, the others as strings that become
 * plain lines. The screen text is made from the same finished list, so paper and screen follow one
 * order of blocks.
 */
import { buildSettings } from '@/config/build-settings';
import type { Tables } from '@/db/rows';
import { afterTotalRows, amountDueWithTip, positiveOrZero } from '@/lib/money/order-totals';
import { orderTotalsLines, type OrderAmounts } from '@/lib/money/totals-lines';
import { formatQtyTimes } from '@/lib/money/quantity';
import { paymentMethodLabel } from '@/lib/money/payment-methods';
import { parseEqualSplitNote, splitEvenly, type PaymentPart } from '@/lib/money/split-payment';
import { isRefunded } from '@/lib/order/order-values';
import {
  RECEIPT_COLUMNS,
  centredLines,
  formatPaperTime,
  formatReceiptMoney,
  labelAndAmount,
  receiptPairLine,
  repeatChar,
  wrapReceiptText,
  type PaperWidth,
} from './receipt-lines';
import { paperText, plainLines, type StyledLine } from './styled-line';
import { itemLines, receiptTemplateOrDefault, tableTemplateHeader, type ReceiptItem } from './receipt-items';

type OrderRow = Omit<Tables['orders'], 'pembayaran'>;
/**
 * These columns must be present; the others may be missing, which is why the helpers read them
 * with a fallback.
 */
type AlwaysKnown = 'id' | 'created_at' | 'order_type' | 'subtotal' | 'total';

/** A stored order, with the parts of a divided payment and what was given back. */
export type ReceiptOrder = Pick<OrderRow, AlwaysKnown> &
  Partial<Omit<OrderRow, AlwaysKnown>> & {
    pembayaran?: readonly PaymentPart[];
    retur?: readonly ReturnedDish[];
  };

export interface ReturnedDish {
  name: string;
  satuan: string | null;
  quantity: number;
  /**
   * Positive, and for the whole quantity: returnedLines subtracts it once and doesn't multiply it
   * by `quantity`.
   */
  amount: number;
}

export interface ReceiptOptions {
  widthMm: PaperWidth;
  cashierName: string;
  /**
   * When null, the paper names the table by the order's `table_id` instead.
   */
  tableNumber: string | null;
  /** Whose receipt it is, when the guests have shared the bill. */
  bagianKe?: number | null;
  /** What is to be paid, instead of what was. */
  tagihan?: boolean;
  /** What is still to come to it. */
  menyusul?: string | null;
}

export interface ReceiptText {
  lines: StyledLine[];
  /** The same to be read on a screen. */
  textContent: string;
  /**
   * Handed through as it came; neither `lines` nor `textContent` contains the logo.
   */
  bitmapLogoBytes: Uint8Array | null;
}

/**
 * Counts lines as they were typed in the setting, before centredLines fits them to the paper.
 */
const FOOTER_LINES = 3;

export function buildReceiptText(
  order: ReceiptOrder,
  items: readonly ReceiptItem[],
  outlet: Tables['outlets'],
  options: ReceiptOptions,
  bitmapLogoBytes: Uint8Array | null = null,
): ReceiptText {
  const width = RECEIPT_COLUMNS[options.widthMm];
  const rule = repeatChar('=', width);
  const thinRule = repeatChar('-', width);
  const template = receiptTemplateOrDefault(outlet.receipt_template);
  // `tagihan` makes a bill of any order, whatever its status; without it only `open` and `ready`
  // count as unpaid.
  const isUnpaid = options.tagihan || order.status === 'open' || order.status === 'ready';
  const undone = undoneBy(order);
  // An undone sale wins over an unpaid one: a cancelled order printed with `tagihan` is headed
  // DIBATALKAN, not TAGIHAN. The outlet's own title is used only when neither applies.
  const title =
    undone || isUnpaid
      ? [undone ?? 'TAGIHAN', 'BUKAN BUKTI PEMBAYARAN']
      : [outlet.receipt_title || 'NOTA PEMBAYARAN'];
  // dueLines and businessLines stand outside plainLines because they carry their own look, which
  // plainLines would not keep. Cancelled dishes are left out here, before itemLines sees them.
  const lines = [
    ...plainLines(['']),
    ...businessLines(outlet, width),
    ...plainLines([
      rule,
      ...title.flatMap((line) => centredLines(line, width)),
      rule,
      ...aboutLines(order, outlet, options, width),
      thinRule,
      ...(template === 'tabel' ? [tableTemplateHeader(width), thinRule] : []),
      ...items.filter((item) => item.cancelled !== 1).flatMap((item) => itemLines(item, template, width)),
      thinRule,
      ...sumLines(order, outlet, width),
      rule,
    ]),
    ...dueLines(order, width, rule),
    ...plainLines(options.menyusul ? centredLines(options.menyusul, width) : []),
    ...plainLines([rule, ...lastLines(), '']),
  ];
  return { lines, textContent: paperText(lines), bitmapLogoBytes };

  // Asks in the same order as the title does, so that head and foot agree. Only a paid sale that
  // still stands gets returns, payments and the outlet's footer.
  function lastLines(): string[] {
    if (undone) return closingLines([undone], width);
    if (isUnpaid) return closingLines(['BELUM LUNAS', 'Mohon dibayar di kasir'], width);
    return [...returnedLines(order, width, rule), ...paidLines(order, outlet, options, width, rule)];
  }
}

/** Whose paper it is: the name can be read from across the table. */
function businessLines(outlet: Tables['outlets'], width: number): StyledLine[] {
  const { receipt_instagram: instagram, receipt_npwp: taxNumber } = outlet;
  const name = centredLines(outlet.receipt_business_name || outlet.name, width);
  // A setting that is null or empty leaves no line, and the `&&` keeps a label such as "IG:" from
  // standing there alone.
  const about = [
    outlet.receipt_tagline,
    outlet.address,
    outlet.phone,
    instagram && `IG: ${instagram}`,
    outlet.receipt_website,
    taxNumber && `NPWP: ${taxNumber}`,
  ].flatMap((line) => (line ? centredLines(line, width) : []));
  // The name is centred for the normal width and made tall afterwards. That fits because `tall`
  // doubles only the height, so the columns stay the same.
  return [...name.map((text) => ({ text, look: 'tall' }) as const), ...plainLines(about)];
}

function aboutLines(
  order: ReceiptOrder,
  outlet: Tables['outlets'],
  { cashierName, tableNumber, tagihan }: ReceiptOptions,
  width: number,
): string[] {
  // A bill is brought to a table and back: it always says whose it is.
  const shows = (choice: number | null) => tagihan || choice !== 0;
  const type = order.order_type ?? '';
  // A dine-in order without a table falls to the second form and prints "Mode: dine in".
  const place =
    type === 'dine_in' && order.table_id
      ? `Meja: ${tableNumber ?? order.table_id}`
      : `Mode: ${type.replace('_', ' ')}`;
  return [
    shows(outlet.receipt_show_order_number) && `No: ${receiptNumber(order)}`,
    `Tgl: ${formatPaperTime(order.created_at, 'second')}`,
    shows(outlet.receipt_show_cashier) && cashierName && `${tagihan ? 'Dilayani' : 'Kasir'}: ${cashierName}`,
    shows(outlet.receipt_show_table) && place,
    order.customer_name && `Pelanggan: ${order.customer_name}`,
    order.pelanggan_kode && `Kode pribadi: ${order.pelanggan_kode}`,
  ].flatMap((line) => (line ? wrapReceiptText(line, width, '  ') : []));
}

/** The number by which people name an order. */
export function receiptNumber(order: Pick<ReceiptOrder, 'id' | 'local_order_number'>): string {
  // An empty local number falls back as well, because of `||`. An id that starts with "a1b2c3d4-"
  // then gives "A1B2C3D4".
  return order.local_order_number || order.id.slice(0, 8).toUpperCase();
}

/** From the dishes to the total. */
function sumLines(order: ReceiptOrder, outlet: Tables['outlets'], width: number): string[] {
  // The rates kept with the order come first, so a later change in the outlet's settings doesn't
  // alter an old receipt. `??` matters here: a stored rate of 0 stays 0, where `||` would take the
  // outlet's present rate.
  const tariff = {
    tax_type: order.tax_type_snapshot ?? outlet.tax_type,
    tax_rate: order.tax_rate_snapshot ?? outlet.tax_rate,
    service_charge_rate: order.service_charge_rate_snapshot ?? outlet.service_charge_rate,
  };
  // Only a 0 hides a row; null leaves it visible, and so does having no entry here. Hiding changes
  // no sum, since TOTAL is taken from the order and not added up from these rows.
  const choices: Partial<Record<keyof OrderAmounts, number | null>> = {
    service_charge_amount: outlet.receipt_show_service,
    tax_amount: outlet.receipt_show_tax,
    rounding_amount: outlet.receipt_show_rounding,
  };
  return orderTotalsLines(order, tariff, pricesIncludeTax(order, outlet))
    .filter(({ of }) => choices[of] !== 0)
    .flatMap(({ name, value, termasuk }) =>
      labelAndAmount(termasuk ? `${name} termasuk` : name, formatReceiptMoney(value), width),
    );
}

function pricesIncludeTax(order: ReceiptOrder, outlet: Tables['outlets']): boolean {
  // Has to follow the same rule as the tariff in sumLines, the order's snapshot before the outlet,
  // or the rates of one time would be read with the price mode of another.
  return (order.price_mode_snapshot ?? outlet.price_mode) === 'include';
}

/** What is to be paid: less the deposit, and with the tip. Both sums can be read at arm's length. */
function dueLines(order: ReceiptOrder, width: number, rule: string): StyledLine[] {
  const pair = (label: string, value: number) => receiptPairLine(label, formatReceiptMoney(value), width);
  // `paid` is null when there is no second sum to show; TOTAL then stands as the only tall amount.
  const { rows, paid } = afterTotalRows(order);
  return [
    { text: pair('TOTAL', order.total), look: 'tall' },
    ...rows.map(({ label, value }) => ({ text: pair(label, value) })),
    ...(paid === null ? [] : [{ text: rule }, { text: pair('TOTAL DIBAYAR', paid), look: 'tall' } as const]),
  ];
}

/** Paper of a sale that stands no more must not pass for a receipt. */
function undoneBy(order: ReceiptOrder): 'DIBATALKAN' | 'VOID' | 'REFUND' | null {
  // The status is asked before isRefunded, so a voided order that also counts as refunded prints
  // VOID.
  if (order.status === 'cancelled') return 'DIBATALKAN';
  if (order.status === 'voided') return 'VOID';
  return isRefunded(order) ? 'REFUND' : null;
}

function returnedLines({ retur = [], total }: ReceiptOrder, width: number, rule: string): string[] {
  if (retur.length === 0) return [];
  // Starts from the order's total, not from what dueLines shows as paid. With a total of 50000 and
  // returns of 12000 and 8000, 30000 is left.
  const left = retur.reduce((sum, { amount }) => sum - amount, total);
  // The block brings its own closing rule, so an order without returns leaves no stray rule above
  // the payments.
  return [
    ...centredLines('DIKEMBALIKAN', width),
    ...retur.flatMap(({ name, satuan, quantity, amount }) =>
      labelAndAmount(`${formatQtyTimes(quantity, satuan)} ${name}`, formatReceiptMoney(-amount), width),
    ),
    ...labelAndAmount('Total setelah retur', formatReceiptMoney(left), width),
    rule,
  ];
}

function closingLines(state: readonly string[], width: number): string[] {
  return [...state, '', '~ Sorvena POS ~'].flatMap((line) => centredLines(line, width));
}

function paidLines(
  order: ReceiptOrder,
  outlet: Tables['outlets'],
  { bagianKe }: ReceiptOptions,
  width: number,
  rule: string,
): string[] {
  // A split order that came without its parts is treated like a single payment: an empty list
  // sends paidLines to paymentLines and equalShareLines.
  const parts = order.payment_method === 'split' ? (order.pembayaran ?? []) : [];
  const footer = (outlet.receipt_footer ?? '').split(/\r?\n/).slice(0, FOOTER_LINES);
  return [
    ...(parts.length > 0 ? partLines(parts, bagianKe ?? null, width) : paymentLines(order, width)),
    ...(parts.length > 0 ? [] : equalShareLines(order, width, rule)),
    '',
    ...(outlet.receipt_footer ? footer.flatMap((line) => centredLines(line, width)) : []),
    '',
    ...centredLines('~ Sorvena POS ~', width),
    ...centredLines(buildSettings.productUrl.replace(/^https?:\/\//, ''), width),
  ];
}

/** The payments of a divided bill, or only those of the guest whose receipt it is. */
function partLines(parts: readonly PaymentPart[], share: number | null, width: number): string[] {
  const pair = (label: string, value: number) => receiptPairLine(label, formatReceiptMoney(value), width);
  // The number of shares is taken from the first part that has one and holds for the whole bill.
  const shares = parts.find(({ bagian_dari }) => bagian_dari)?.bagian_dari;
  // Needs both the guest's share and a known number of shares. If either is missing, all payments
  // are printed under "Bayar: Campuran".
  const isOwn = Boolean(share && shares);
  const shown = isOwn ? parts.filter(({ bagian_ke }) => bagian_ke === share) : parts;
  // toSorted works on a copy, so the order's own list of payments keeps its sequence.
  return [
    isOwn ? `Bagian ${share} dari ${shares}` : 'Bayar: Campuran',
    ...shown
      .toSorted((a, b) => a.urutan - b.urutan)
      .flatMap((part) => {
        // On a guest's own receipt the heading already names the share, so the suffix appears only
        // where the payments of several shares can stand together.
        const whose = !isOwn && shares && part.bagian_ke ? ` (bagian ${part.bagian_ke})` : '';
        const cash = part.metode === 'cash' && part.diterima > 0;
        // Cash received and change are stored with each part and printed as they are, unlike in
        // paymentLines, which works the change out.
        return [
          pair(paymentMethodLabel(part.metode) + whose, part.jumlah),
          ...(cash ? [pair('  Diterima', part.diterima), pair('  Kembalian', part.kembalian)] : []),
        ];
      }),
  ];
}

function paymentLines(order: ReceiptOrder, width: number): string[] {
  const pair = (label: string, value: number) => receiptPairLine(label, formatReceiptMoney(value), width);
  const tendered = order.payment_method === 'cash' ? positiveOrZero(order.cash_tendered) : 0;
  // With 100000 tendered and 87000 due, the change is 13000. With 50000 tendered it is -37000, and
  // the line is left out; an exact payment prints a change of 0. The test on `tendered` keeps both
  // lines away from payments that aren't cash.
  const change = tendered - amountDueWithTip(order);
  return [
    `Bayar: ${paymentMethodLabel(order.payment_method)}`,
    ...(tendered > 0 ? [pair('Diterima', tendered)] : []),
    ...(tendered > 0 && change >= 0 ? [pair('Kembalian', change)] : []),
  ];
}

/** For guests who share the bill among themselves. */
function equalShareLines(order: ReceiptOrder, width: number, rule: string): string[] {
  // 0 means that the notes hold no equal split, so nothing is added, not even the rule.
  const people = parseEqualSplitNote(order.notes);
  if (people === 0) return [];
  // Divides the same amount that paymentLines measures the change against, and numbers the shares
  // from 1.
  return [
    rule,
    `Dibagi rata ${people} orang`,
    ...splitEvenly(amountDueWithTip(order), people).map((share, index) =>
      receiptPairLine(`Bagian ${index + 1} dari ${people}`, formatReceiptMoney(share), width),
    ),
  ];
}
