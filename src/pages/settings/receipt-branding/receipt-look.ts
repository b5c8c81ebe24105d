/*
 * Defines the part of an outlet's row that decides how its receipts look, and turns such a look
 * into sample text. The look passes through lookChanges, is laid over the outlet's row and goes to
 * the receipt builder with a fixed sample order. The item lines of a single template are then cut
 * out of that preview.
 */
import type { Tables } from '@/db/rows';
import { RECEIPT_COLUMNS } from '@/printing/receipt-lines';
import type { ReceiptItem, ReceiptTemplate } from '@/printing/receipt-items';
import { buildReceiptText, type ReceiptOrder } from '@/printing/receipt-text';
import type { OutletChanges } from '@/services/settings/outlet-settings.service';

export type Outlet = Tables['outlets'];

/** What a receipt looks like, apart from the logo's picture. */
export type ReceiptLook = Pick<
  Outlet,
  | 'receipt_business_name'
  | 'receipt_tagline'
  | 'receipt_instagram'
  | 'receipt_website'
  | 'receipt_npwp'
  | 'receipt_title'
  | 'receipt_footer'
  | 'receipt_logo_enabled'
  | 'receipt_show_service'
  | 'receipt_show_tax'
  | 'receipt_show_rounding'
  | 'receipt_show_cashier'
  | 'receipt_show_table'
  | 'receipt_show_order_number'
  | 'receipt_template'
>;

export const RECEIPT_TITLE_OPTIONS = ['NOTA PEMBAYARAN', 'STRUK PEMBELIAN', 'INVOICE'] as const;
export const FOOTER_LINES = 3;

export const DEFAULT_LOOK: ReceiptLook = {
  receipt_business_name: null,
  receipt_tagline: null,
  receipt_instagram: null,
  receipt_website: null,
  receipt_npwp: null,
  receipt_title: 'NOTA PEMBAYARAN',
  receipt_footer: null,
  receipt_logo_enabled: 0,
  receipt_show_service: 1,
  receipt_show_tax: 1,
  receipt_show_rounding: 1,
  receipt_show_cashier: 1,
  receipt_show_table: 1,
  receipt_show_order_number: 1,
  receipt_template: 'ringkas',
};

const SAMPLE_CASHIER = 'Rina';
const PREVIEW_ORDER_ITEMS: readonly ReceiptItem[] = [
  {
    name: 'Nasi Goreng Spesial Seafood',
    quantity: 2,
    unit_price: 18_000,
    subtotal: 36_000,
    notes: 'Extra pedas',
  },
  { name: 'Es Teh Manis', quantity: 1, unit_price: 7000, subtotal: 7000 },
];

/** Texts that are left empty are stored as none. */
export function lookChanges(look: ReceiptLook): OutletChanges {
  // Only an empty string becomes null: a footer of '' turns into null, while a flag of 0 stays 0
  // and a text of spaces stays as typed.
  return Object.fromEntries(
    Object.entries(look).map(([column, value]) => [column, value === '' ? null : value]),
  );
}

/** A receipt of this look, by the same code that lays out the printed one. */
export function previewText(outlet: Outlet, look: ReceiptLook, cashierName = SAMPLE_CASHIER): string {
  const options = { widthMm: 58, cashierName, tableNumber: 'T1' } as const;
  // The look is spread after the outlet, so its values win over those stored in the row.
  return buildReceiptText(previewOrder(), PREVIEW_ORDER_ITEMS, { ...outlet, ...lookChanges(look) }, options)
    .textContent;
}

/** How a template prints the dishes: what stands between the receipt's two thin rules. */
export function templateExample(outlet: Outlet, look: ReceiptLook, template: ReceiptTemplate): string {
  const rule = '-'.repeat(RECEIPT_COLUMNS[58]);
  const lines = previewText(outlet, { ...look, receipt_template: template }, '').split('\n');
  // Both searches need a line made of exactly these dashes, so the width of the rule must stay the
  // one for the 58 mm used in previewText.
  return lines.slice(lines.indexOf(rule) + 1, lines.lastIndexOf(rule)).join('\n');
}

function previewOrder(): ReceiptOrder {
  // The amounts agree with the sample items and with each other: 36,000 + 7,000 = 43,000, and
  // 43,000 + 2,150 + 4,315 + 535 = 50,000. Change them together.
  return {
    id: 'contoh',
    local_order_number: 'T1-20260602-0042',
    created_at: new Date().toISOString(),
    order_type: 'dine_in',
    table_id: 'T1',
    subtotal: 43_000,
    service_charge_amount: 2150,
    tax_amount: 4315,
    rounding_amount: 535,
    total: 50_000,
    payment_method: 'cash',
    cash_tendered: 50_000,
  };
}
