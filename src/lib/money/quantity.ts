/** The units that an item may be sold in by measure. An ordinary item has none, and whole quantities. */
export const MEASURE_UNITS = ['kg', 'gram', 'meter', 'liter'] as const;
export type MeasureUnit = (typeof MEASURE_UNITS)[number];

export const MAX_QTY_DECIMALS = 3;
export const MAX_LINE_QTY = 10_000;

export type ParsedQuantity = { mili: number; teks: string } | { pesan: string };

const NO_THOUSANDS_POINT = 'Tanpa titik ribuan: tulis 1250, atau 1,25 bila maksudnya desimal.';

/** Reads a typed quantity into thousandths, which is how fractions are compared and priced. */
export function parseQuantityText(typed: string): ParsedQuantity {
  const text = typed.trim();
  if (hasThousandsPoint(text)) {
    return { pesan: NO_THOUSANDS_POINT };
  }
  const match = /^(\d+)(?:\.(\d+))?$/.exec(text.replace(',', '.'));
  if (!match) return { pesan: 'Jumlah harus berupa angka.' };
  const [, whole = '', fraction = ''] = match;
  const decimals = fraction.replace(/0+$/, '');
  if (decimals.length > MAX_QTY_DECIMALS) {
    return { pesan: `Jumlah paling banyak ${MAX_QTY_DECIMALS} angka di belakang koma.` };
  }
  if (whole.length > 9) return { pesan: 'Jumlah terlalu besar.' };
  const mili = Number(whole) * 1000 + Number(decimals.padEnd(3, '0'));
  if (mili <= 0) return { pesan: 'Jumlah harus lebih dari 0.' };
  if (mili > MAX_LINE_QTY * 1000) return { pesan: 'Jumlah satu baris paling banyak 10.000.' };
  return { mili, teks: milliToText(mili) };
}

/** A number as people type it, "2,5" or "2.5"; null when it is none, or could be two. */
export function parseDecimal(typed: string): number | null {
  const text = typed.trim();
  const number = text.replace(',', '.');
  return /^\d+(\.\d+)?$/.test(number) && !hasThousandsPoint(text) ? Number(number) : null;
}

/** So much of something, in any fraction. Throws the sentence that refuses what was typed. */
export function readAmount(typed: string): number {
  const unclear = unclearAmount(typed);
  if (unclear) throw new Error(unclear);
  const amount = parseDecimal(typed);
  if (!amount) throw new Error('Jumlah harus lebih dari 0.');
  return amount;
}

/** Says how to type an amount that could be two; null for a clear one. */
export function unclearAmount(typed: string): string | null {
  const text = typed.trim();
  if (hasThousandsPoint(text)) return NO_THOUSANDS_POINT;
  // "12,000" of something in ml: nobody needs zeros behind a comma.
  const [, whole] = /^([1-9]\d{0,2})(?:,000)+$/.exec(text) ?? [];
  return whole
    ? `${text} bisa berarti ${whole} atau ${text.replaceAll(',', '')}. Tulis salah satunya.`
    : null;
}

/** "1.250" is twelve hundred and fifty to some and one and a quarter to others; "0.250" is clear. */
export function hasThousandsPoint(text: string): boolean {
  return /^[1-9]\d{0,2}(\.\d{3})+$/.test(text);
}

export function toMilli(quantity: number): number {
  return Math.round(quantity * 1000);
}

export function milliToText(mili: number): string {
  const rest = String(mili % 1000)
    .padStart(3, '0')
    .replace(/0+$/, '');
  const whole = Math.trunc(mili / 1000);
  return rest ? `${whole}.${rest}` : String(whole);
}

/** Stock can be below zero, sold quantities never are. */
export function formatQty(quantity: number): string {
  const mili = toMilli(quantity);
  return `${mili < 0 ? '-' : ''}${milliToText(Math.abs(mili)).replace('.', ',')}`;
}

export function formatQtyUnit(quantity: number, unit?: string | null): string {
  return unit ? `${formatQty(quantity)} ${unit}` : formatQty(quantity);
}

/** As it was typed where that is known: "100 gram" rather than "0,1 kg". */
export function typedAmountText({
  quantity,
  unit,
  qty_input,
  satuan_input,
}: {
  quantity: number;
  unit: string;
  qty_input: number | null;
  satuan_input: string | null;
}): string {
  const [amount, name] = qty_input !== null && satuan_input ? [qty_input, satuan_input] : [quantity, unit];
  return `${amount.toLocaleString('id-ID', { maximumFractionDigits: 6, useGrouping: false })} ${name}`;
}

export function formatQtyTimes(quantity: number, unit?: string | null): string {
  return unit ? formatQtyUnit(quantity, unit) : `${formatQty(quantity)}x`;
}

export function formatQtyTimesSign(quantity: number, unit?: string | null): string {
  return unit ? formatQtyUnit(quantity, unit) : `${formatQty(quantity)}×`;
}

export function isMeasureUnit(unit: unknown): unit is MeasureUnit {
  return MEASURE_UNITS.some((known) => known === unit);
}

export function isSoldByMeasure(item: {
  jual_pecahan: number | null;
  satuan_jual: string | null;
  is_bundle?: number | null;
}): boolean {
  return item.jual_pecahan === 1 && isMeasureUnit(item.satuan_jual) && item.is_bundle !== 1;
}

export function isValidQty(quantity: number, unit?: string | null): boolean {
  if (!Number.isFinite(quantity) || quantity <= 0) return false;
  if (!unit) return Number.isInteger(quantity);
  const exact = Math.abs(toMilli(quantity) - quantity * 1000) < 0.000001;
  return isMeasureUnit(unit) && exact && quantity <= MAX_LINE_QTY;
}

export function subtractQty(a: number, b: number): number {
  return (toMilli(a) - toMilli(b)) / 1000;
}

/** A line's amount: exact for whole units, whole rupiah for measured ones. */
export function priceTimesQty(price: number, quantity: number): number {
  if (Number.isInteger(quantity)) return price * quantity;
  const rupiah = Math.round(price);
  const mili = toMilli(quantity);
  if (rupiah <= 0 || mili <= 0) return 0;
  return rupiah * Math.trunc(mili / 1000) + Math.floor((rupiah * (mili % 1000) + 500) / 1000);
}
