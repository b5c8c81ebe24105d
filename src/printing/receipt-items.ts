/*
 * Turns one dish of an order into the text lines of a receipt, in one of five layouts. The
 * discount is settled first, and the chosen layout gets only what is left to pay, or null for a
 * dish that costs nothing. Lines for the discount, the contents of a bundle and the note follow in
 * the same way under each layout. The table layout counts its own columns, so its header and its
 * rows have to share the same widths.
 */
import type { Tables } from '@/db/rows';
import { teksAmanPrinter } from '@/lib/escpos';
import { positiveOrZero } from '@/lib/money/order-totals';
import { formatQty, formatQtyTimes, formatQtyUnit } from '@/lib/money/quantity';
import {
  formatReceiptMoney,
  formatReceiptNumber,
  labelAndAmount,
  receiptPairLine,
  wrapReceiptText,
} from './receipt-lines';

export const RECEIPT_TEMPLATES = ['ringkas', 'nama-dulu', 'rinci', 'tabel', 'satuan'] as const;
export type ReceiptTemplate = (typeof RECEIPT_TEMPLATES)[number];

export const RECEIPT_TEMPLATE_INFO: Record<ReceiptTemplate, { name: string; description: string }> = {
  ringkas: {
    name: 'Ringkas',
    description: 'Jumlah di depan nama, total di kanan. Nama panjang dilipat ke baris berikutnya.',
  },
  'nama-dulu': {
    name: 'Nama Dulu',
    description: 'Nama, lalu jumlah dan total dalam satu baris. Nama yang tidak muat dipotong.',
  },
  rinci: {
    name: 'Rinci',
    description: 'Nama selebar kertas, lalu "jumlah x harga = total". Harga satuan selalu tampak.',
  },
  tabel: {
    name: 'Tabel',
    description: 'Kolom Item / Qty / Total dengan kepala kolom, gaya minimarket. Di 80mm ada kolom Harga.',
  },
  satuan: {
    name: 'Satuan',
    description: 'Seperti Ringkas, ditambah baris "@ harga satuan" bila jumlahnya lebih dari satu.',
  },
};

/**
 * `itemLines` prints a dish whatever its `cancelled` says, so leaving such dishes out is up to the
 * caller.
 */
export interface ReceiptItem
  extends
    Pick<Tables['order_items'], 'name' | 'quantity' | 'unit_price' | 'subtotal'>,
    Partial<Pick<Tables['order_items'], 'satuan' | 'discount_amount' | 'notes' | 'cancelled'>> {
  /** What is in a bundle. */
  komponen?: readonly { name: string; quantity: number }[];
}

/**
 * From this many letters on, which is 80 mm paper, the table has a column for the unit price.
 */
const WIDE = 48;
/**
 * Least widths, not limits: `padStart` fills up to them but doesn't cut what is longer.
 */
const QTY_COLUMN = 3;
const PRICE_COLUMN = 9;

/**
 * Null and names that aren't in the list become 'ringkas', so looking up the result in `TEMPLATES`
 * can't miss.
 */
export function receiptTemplateOrDefault(value: string | null | undefined): ReceiptTemplate {
  return RECEIPT_TEMPLATES.find((template) => template === value) ?? 'ringkas';
}

/** A dish with all that is said of it. */
export function itemLines(item: ReceiptItem, template: ReceiptTemplate, width: number): string[] {
  const discount = positiveOrZero(item.discount_amount);
  // The dish's own line already shows this net amount: 74.000 less 4.000 prints as 70.000, and the
  // "Diskon" line only explains it.
  const amount = item.subtotal - discount;
  const isFree = amount <= 0;
  // The indent is as wide as the leads "  - " and "  * ", so that folded text stands under its own
  // beginning.
  const hanging = (lead: string, text: string) => wrapReceiptText(text, width, '    ', lead);
  return [
    ...TEMPLATES[template](item, isFree ? null : amount, width),
    ...(discount > 0 && !isFree ? [receiptPairLine('  Diskon', formatReceiptMoney(-discount), width)] : []),
    ...(item.komponen ?? []).flatMap(({ name, quantity }) =>
      hanging('  - ', name + timesUnlessOne(quantity)),
    ),
    ...(item.notes ? hanging('  * ', item.notes) : []),
  ];
}

export function timesUnlessOne(quantity: number): string {
  return quantity === 1 ? '' : ` x${formatQty(quantity)}`;
}

/** The amount is null for what costs nothing. */
type TemplateLines = (item: ReceiptItem, amount: number | null, width: number) => string[];

const TEMPLATES: Record<ReceiptTemplate, TemplateLines> = {
  ringkas: ({ name, quantity, satuan }, amount, width) =>
    labelAndAmount(`${formatQtyTimes(quantity, satuan)} ${name}`, moneyOrFree(amount), width),
  'nama-dulu': ({ name, quantity, satuan }, amount, width) => {
    // Filling both up keeps the figures of all dishes in line. On 32 columns they take 3 + 1 + 9 =
    // 13 letters, which leaves the name 18 after the blank between them.
    const value = numberOrFree(amount).padStart(PRICE_COLUMN);
    const count = formatQtyTimes(quantity, satuan).padStart(QTY_COLUMN);
    return [receiptPairLine(name, `${count} ${value}`, width)];
  },
  rinci: ({ name, quantity, satuan, unit_price: price }, amount, width) => {
    const sum = `  ${formatQtyUnit(quantity, satuan)} x ${formatReceiptNumber(price)} =`;
    return [...wrapReceiptText(name, width), receiptPairLine(sum, numberOrFree(amount), width)];
  },
  tabel: ({ name, quantity, satuan, unit_price: price }, amount, width) => [
    tableTemplateItemLine(name, formatQtyUnit(quantity, satuan), price, numberOrFree(amount), width),
  ],
  satuan: (item, amount, width) => {
    const { quantity, satuan, unit_price: price } = item;
    const each = `  @ ${formatReceiptMoney(price)}`;
    // What is sold by a unit shows its price even for a quantity of 1, other dishes only above
    // that.
    const unit = satuan ? [`${each} per ${satuan}`] : quantity > 1 ? [each] : [];
    return [...TEMPLATES.ringkas(item, amount, width), ...(amount === null ? [] : unit)];
  },
};

export function tableTemplateHeader(width: number): string {
  const price = width >= WIDE ? ` ${'Harga'.padStart(PRICE_COLUMN)}` : '';
  // On 32 columns this takes 1 + 3 + 1 + 9 = 14 letters and leaves 18 for "Item"; on 48 it takes
  // 26 and leaves 22.
  const right = ` ${'Qty'.padStart(QTY_COLUMN)}${price} ${'Total'.padStart(totalColumn(width))}`;
  return 'Item'.padEnd(width - right.length) + right;
}

export function tableTemplateItemLine(
  name: string,
  quantity: string | number,
  unitPrice: number,
  total: string,
  width: number,
): string {
  const price = width >= WIDE ? ` ${formatReceiptNumber(unitPrice).padStart(PRICE_COLUMN)}` : '';
  const right = ` ${String(quantity).padStart(QTY_COLUMN)}${price} ${total.padStart(totalColumn(width))}`;
  // The name pays for a wide figure: a quantity of 6 letters instead of 3 leaves it 15 of its 18
  // on 32 columns.
  const room = Math.max(0, width - right.length);
  // Made printable before it is cut and filled, so that `room` counts the letters that really
  // print.
  return teksAmanPrinter(name).slice(0, room).padEnd(room) + right;
}

function totalColumn(width: number): number {
  return width >= WIDE ? 11 : 9;
}

function moneyOrFree(amount: number | null): string {
  return amount === null ? 'GRATIS' : formatReceiptMoney(amount);
}

function numberOrFree(amount: number | null): string {
  return amount === null ? 'GRATIS' : formatReceiptNumber(amount);
}
