/*
 * Turns a stored outlet row into the text, booleans and choices that a settings form edits, judges
 * that form, and turns it back into the changes to save. storedOutletForm is the way in and
 * outletChanges the way out; the stored form also serves as the baseline for telling which payment
 * settings were touched. Nothing here holds state: the caller passes form, outlet and picture each
 * time. outletChanges does no validation, so outletFormProblem has to return null first, or an
 * unreadable rate would go out as NaN.
 */
import type { RoundingMode, TaxType } from '@/lib/money/order-totals';
import { qrisAmountWarning } from '@/lib/money/qris';
import type { OutletQris } from '@/services/payment/qris-code.queries';
import type { OutletChanges } from '@/services/settings/outlet-settings.service';
import { pickQrisMerchantFields } from '@/services/settings/qris-picture.service';
import type { useAppStore } from '@/stores/app.store';

export type Outlet = NonNullable<ReturnType<typeof useAppStore.getState>['outlet']>;

/**
 * The keys double as field names in the form and as column names in the saved changes. A method
 * added here therefore needs its line in storedOutletForm too, and the type checker asks for it
 * through PaymentKey.
 */
export const PAYMENT_METHODS = [
  { key: 'payment_cash', label: 'Tunai (Cash)' },
  { key: 'payment_qris', label: 'QRIS' },
  { key: 'payment_edc', label: 'Kartu (EDC)' },
  { key: 'payment_transfer', label: 'Transfer Bank' },
  { key: 'payment_credit', label: 'Bon (Piutang)' },
] as const;
type PaymentKey = (typeof PAYMENT_METHODS)[number]['key'];

export const TAX_RATES: Partial<Record<TaxType, string>> = { pb1: '10', ppn: '11' };

export interface OutletForm extends Record<PaymentKey, boolean> {
  name: string;
  address: string;
  phone: string;
  taxType: TaxType;
  /**
   * Kept as typed, so a half-finished number or one with a comma survives until percentage reads
   * it; the same goes for serviceRate.
   */
  taxRate: string;
  serviceRate: string;
  priceMode: 'exclude' | 'include';
  roundingStep: number;
  roundingMode: RoundingMode;
  qrisMode: 'static' | 'dynamic';
  merchantName: string;
  bankName: string;
  accountNumber: string;
  accountName: string;
  showService: boolean;
  showTax: boolean;
  showRounding: boolean;
}

/** What each part of the settings screen gets. */
export interface OutletSectionProps {
  form: OutletForm;
  /** Who sets these values, when it isn't this tablet. */
  lockedBy?: string;
  change: (changes: Partial<OutletForm>) => void;
}

/**
 * Nulls become empty strings, and a flag counts as on only when it is exactly 1. Any price mode
 * other than 'include' reads as 'exclude', and any QRIS mode other than 'dynamic' as 'static'.
 */
export function storedOutletForm(outlet: Outlet): OutletForm {
  return {
    name: outlet.name,
    address: outlet.address ?? '',
    phone: outlet.phone ?? '',
    taxType: outlet.tax_type as TaxType,
    taxRate: String(outlet.tax_rate),
    serviceRate: String(outlet.service_charge_rate),
    priceMode: outlet.price_mode === 'include' ? 'include' : 'exclude',
    roundingStep: outlet.rounding_to,
    roundingMode: outlet.rounding_mode as RoundingMode,
    payment_cash: outlet.payment_cash === 1,
    payment_qris: outlet.payment_qris === 1,
    payment_edc: outlet.payment_edc === 1,
    payment_transfer: outlet.payment_transfer === 1,
    payment_credit: outlet.payment_credit === 1,
    qrisMode: outlet.qris_mode === 'dynamic' ? 'dynamic' : 'static',
    merchantName: outlet.qris_merchant_name ?? '',
    bankName: outlet.transfer_bank_name ?? '',
    accountNumber: outlet.transfer_account_number ?? '',
    accountName: outlet.transfer_account_name ?? '',
    showService: outlet.receipt_show_service === 1,
    showTax: outlet.receipt_show_tax === 1,
    showRounding: outlet.receipt_show_rounding === 1,
  };
}

/** What is wrong with a single value, said at its field. */
export function fieldProblems(form: OutletForm) {
  return {
    name: form.name.trim() ? null : 'Nama outlet wajib diisi.',
    taxRate: isPercentage(form.taxRate) ? null : 'Tarif pajak harus berupa angka 0–100%.',
    serviceRate: isPercentage(form.serviceRate) ? null : 'Service charge harus berupa angka 0–100%.',
  };
}

/** The QRIS picture as far as it is known: being read, or read. */
export interface QrisPicture {
  isBusy: boolean;
  found: OutletQris | null;
}

/** The first thing that keeps the form from being saved. */
export function outletFormProblem(form: OutletForm, outlet: Outlet, picture: QrisPicture): string | null {
  // Problems come up in the order in which fieldProblems lists them: name, then tax rate, then
  // service charge.
  const field = Object.values(fieldProblems(form)).find(Boolean);
  if (field) return field;
  if (PAYMENT_METHODS.every(({ key }) => !form[key])) return 'Aktifkan minimal satu metode pembayaran.';
  const asksQris = isTouched(form, outlet, 'payment_qris', ['qrisMode', 'merchantName']);
  const qris = asksQris ? qrisProblem(form, outlet, picture) : null;
  if (qris) return qris;
  const bankFields = ['bankName', 'accountNumber', 'accountName'] as const;
  const asksTransfer = isTouched(form, outlet, 'payment_transfer', bankFields);
  // Blanks count as missing, so a bank name of three spaces stops the save just like an empty one.
  if (asksTransfer && bankFields.some((field) => !form[field].trim())) {
    return 'Pembayaran transfer membutuhkan nama bank, nomor rekening, dan nama owner.';
  }
  // This is the same merge that outletChanges saves, so the check below covers what comes from the
  // picture and the stored row as well as the typed name.
  const merchant = Object.values(merchantOf(form, outlet, picture));
  if (asksQris && form.qrisMode === 'dynamic' && merchant.some((text) => !text?.trim())) {
    return 'QRIS dinamis membutuhkan NMID, nama merchant, dan kota merchant. Unggah ulang gambar QRIS dari penerbit.';
  }
  return null;
}

/**
 * Whether a payment method has to prove itself: it is being switched on, or what it needs is being changed. A new
 * outlet has methods on that nobody has set up yet, and its phone number can be saved all the same.
 */
function isTouched(
  form: OutletForm,
  outlet: Outlet,
  method: PaymentKey,
  fields: readonly (keyof OutletForm)[],
): boolean {
  const stored = storedOutletForm(outlet);
  // The method is in the list itself, so going from off to on counts as a change even when its
  // fields stay the same. A method that is off in the form gives false whatever else was edited.
  return form[method] && [method, ...fields].some((field) => form[field] !== stored[field]);
}

/**
 * Dynamic mode needs a picture that was read successfully, while static mode makes do with a
 * stored path or URL. A good dynamic reading still goes on to the last check, so the outlet row
 * must hold an image in both modes.
 */
function qrisProblem(form: OutletForm, outlet: Outlet, { isBusy, found }: QrisPicture): string | null {
  const reading = found?.reading;
  if (form.qrisMode === 'dynamic') {
    // Asked before the reading is judged, so someone whose picture is still being read is told to
    // wait and not to upload one.
    if (isBusy) return 'Tunggu sebentar, gambar QRIS sedang dibaca.';
    if (!reading?.ok) {
      return `Nominal otomatis membutuhkan gambar QRIS dari penerbit yang terbaca sah. ${reading?.alasan ?? 'Unggah gambar QRIS dulu.'}`;
    }
  }
  const warning = form.qrisMode === 'static' && reading?.ok ? qrisAmountWarning(reading) : null;
  if (warning) return warning;
  return outlet.qris_image_path || outlet.qris_image_url
    ? null
    : 'Upload gambar QRIS statis di tablet ini atau di dasbor sebelum mengaktifkan pembayaran QRIS.';
}

/**
 * Only the name comes from the form; NMID and city have no field there and are taken from the
 * stored row. Until a picture is found, its reading and origin go in as null.
 */
function merchantOf(form: OutletForm, outlet: Outlet, { found }: QrisPicture) {
  return pickQrisMerchantFields(found?.reading ?? null, found?.asal ?? null, outlet, {
    nama: form.merchantName,
    nmid: outlet.qris_nmid ?? '',
    kota: outlet.qris_merchant_city ?? '',
  });
}

/**
 * Undoes storedOutletForm: empty text becomes null again and booleans become 1 or 0. The name has
 * no null fallback because fieldProblems requires it.
 */
export function outletChanges(form: OutletForm, outlet: Outlet, picture: QrisPicture): OutletChanges {
  return {
    name: form.name,
    address: form.address || null,
    phone: form.phone || null,
    tax_type: form.taxType,
    tax_rate: percentage(form.taxRate),
    service_charge_rate: percentage(form.serviceRate),
    price_mode: form.priceMode,
    rounding_to: form.roundingStep,
    rounding_mode: form.roundingMode,
    ...(Object.fromEntries(PAYMENT_METHODS.map(({ key }) => [key, Number(form[key])])) as Record<
      PaymentKey,
      number
    >),
    ...merchantOf(form, outlet, picture),
    qris_mode: form.qrisMode,
    transfer_bank_name: form.bankName || null,
    transfer_account_number: form.accountNumber || null,
    transfer_account_name: form.accountName || null,
    receipt_show_service: Number(form.showService),
    receipt_show_tax: Number(form.showTax),
    receipt_show_rounding: Number(form.showRounding),
  };
}

/** Indonesians write the fraction after a comma; an empty field is zero. */
function percentage(text: string): number {
  // Only the first comma is replaced: '2,5' gives 2.5 and '' gives 0, but '1,2,5' becomes '1.2,5'
  // and so NaN.
  return Number(text.trim().replace(',', '.'));
}

function isPercentage(text: string): boolean {
  const value = percentage(text);
  // NaN fails both comparisons, so unreadable text is refused without a test of its own. The
  // bounds 0 and 100 are themselves accepted.
  return value >= 0 && value <= 100;
}
