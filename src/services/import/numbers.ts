import { trimUnicodeSpace } from './cell-text';
import type { ImportColumn } from './specs';

/** Why a cell isn't the number that its column needs. People read the sentence of `importValueMessage`. */
export class GalatAngkaImpor extends Error {
  override readonly name = 'GalatAngkaImpor';
  constructor(readonly jenis: 'negatif' | 'pecahan' | 'bukan_angka' | 'ambigu') {
    super(jenis);
  }
}

const MAX_RUPIAH = 1e13;
const MAX_RUPIAH_DIGITS = 13;
/** No number is this long; more of a hostile cell would only fill the screen. */
const MAX_QUOTED = 100;

/** As workbooks store numbers, whatever language they show them in. */
const PLAIN_NUMBER = /^\+?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i;
const GROUPED = /^\d{1,3}([.,]\d{3})+$/;

/** Whole rupiah, in any way people write them. */
export function parseImportRupiah(typed: string, isNumeric = false): number {
  const text = numberText(typed);
  const stored = isNumeric ? storedNumber(text) : null;
  if (stored !== null) {
    if (!Number.isInteger(stored)) throw new GalatAngkaImpor('pecahan');
    if (stored > MAX_RUPIAH) throw new GalatAngkaImpor('bukan_angka');
    return stored;
  }
  const whole = text.length > 3 ? text.replace(/[.,]0{1,2}$/, '') : text;
  const digits = GROUPED.test(whole) ? whole.replace(/[.,]/g, '') : whole;
  if (/^\d+[.,]\d+$/.test(digits)) throw new GalatAngkaImpor('pecahan');
  if (!/^\d+$/.test(digits) || digits.length > MAX_RUPIAH_DIGITS) throw new GalatAngkaImpor('bukan_angka');
  return Number(digits);
}

/** A quantity. "2.500" could be two and a half or two thousand five hundred, so it is refused. */
export function parseImportNumber(typed: string, isNumeric = false): number {
  const text = numberText(typed);
  const number = (isNumeric ? storedNumber(text) : null) ?? Number(plainDecimal(text));
  if (!Number.isFinite(number)) throw new GalatAngkaImpor('bukan_angka');
  return number;
}

/** The value between quotes, with everything visible that could make it unreadable. */
export function quoteImportValue(text: string): string {
  return `"${Array.from(text, quotedCharacter).join('')}"`;
}

export function importValueMessage(
  { judul, tipe }: ImportColumn,
  text: string,
  { jenis }: GalatAngkaImpor,
): string {
  const characters = Array.from(text.slice(0, 2 * MAX_QUOTED));
  const isLong = characters.length > MAX_QUOTED;
  const quoted = quoteImportValue(isLong ? `${characters.slice(0, MAX_QUOTED).join('')}…` : text);
  switch (jenis) {
    case 'negatif':
      return `${judul} tidak boleh minus.`;
    case 'pecahan':
      return `${judul} harus rupiah bulat tanpa desimal, misalnya 15000. Tertulis ${quoted}.`;
    case 'ambigu':
      return `${judul} ${quoted} bisa dibaca dua cara. Tulis tanpa pemisah ribuan, misalnya 2500 atau 2,5.`;
    case 'bukan_angka':
      return tipe === 'rupiah'
        ? `${judul} harus berupa angka rupiah, misalnya 15000. Tertulis ${quoted}.`
        : `${judul} harus berupa angka, misalnya 2,5. Tertulis ${quoted}.`;
  }
}

/** Without "Rp", blanks, and the dash that closes a price. */
function numberText(typed: string): string {
  let text = trimUnicodeSpace(typed.replaceAll('\u00A0', ' '));
  if (/^rp/i.test(text)) text = trimUnicodeSpace(text.slice(2)).replace(/^\./, '');
  text = text.replaceAll(' ', '').replace(/,-$/, '');
  if (text.startsWith('-')) throw new GalatAngkaImpor('negatif');
  return text;
}

function storedNumber(text: string): number | null {
  const number = PLAIN_NUMBER.test(text) ? Number(text) : Number.NaN;
  return Number.isFinite(number) ? number : null;
}

/** The same number with a point before its fraction and no other separator. */
function plainDecimal(text: string): string {
  if (/^\d+$/.test(text)) return text;
  if (/^\d{1,3}(\.\d{3})+,\d+$/.test(text)) return text.replaceAll('.', '').replace(',', '.');
  if (/^\d{1,3}(,\d{3})+\.\d+$/.test(text)) return text.replaceAll(',', '');
  if (GROUPED.test(text)) {
    if (text.match(/[.,]/g)!.length === 1) throw new GalatAngkaImpor('ambigu');
    return text.replace(/[.,]/g, '');
  }
  if (/^\d+[.,]\d+$/.test(text)) return text.replace(',', '.');
  throw new GalatAngkaImpor('bukan_angka');
}

const NAMED_CHARACTERS: Record<string, string> = {
  '"': '\\"',
  '\\': '\\\\',
  '\n': '\\n',
  '\t': '\\t',
  '\r': '\\r',
  '\u0007': '\\a',
  '\b': '\\b',
  '\f': '\\f',
  '\v': '\\v',
};

function quotedCharacter(character: string): string {
  const named = NAMED_CHARACTERS[character];
  if (named) return named;
  const code = character.codePointAt(0)!;
  const hex = (digits: number) => code.toString(16).padStart(digits, '0');
  if (code < 32 || code === 127) return `\\x${hex(2)}`;
  if (/^[\p{L}\p{M}\p{N}\p{P}\p{S} ]$/u.test(character)) return character;
  return code > 0xffff ? `\\U${hex(8)}` : `\\u${hex(4)}`;
}
