/** What the field says when it refuses an amount. */
export const RUPIAH_INPUT_MESSAGES = {
  pecahan: 'Rupiah tidak memakai sen. Tempel angka bulat, misalnya 20.000.',
  negatif: 'Nilai uang tidak boleh minus.',
  bukan_angka: 'Teks yang ditempel bukan angka rupiah.',
  ambigu: 'Teks yang ditempel bukan angka rupiah.',
  tidak_jelas: 'Angka yang masuk sekaligus tidak jelas terbaca. Kosongkan kolomnya lalu masukkan lagi.',
  sebagian:
    'Hanya sebagian angka yang dipilih. Pilih seluruh isi kolom atau kosongkan dulu lalu masukkan lagi.',
  bukan_di_akhir:
    'Kursor tidak berada di akhir angka. Pilih seluruh isi kolom atau kosongkan dulu lalu masukkan lagi.',
} as const;
export type RupiahRefusal = keyof typeof RUPIAH_INPUT_MESSAGES;

const MAX_DIGITS = 13;

export interface Selection {
  start: number;
  end: number;
}

/** The field's text and selection just before an edit. */
export interface Before extends Selection {
  text: string;
}

/**
 * New digits with the number of them left of the caret, a refusal, or nothing to report. `withComma` is the amount
 * as it was typed, which the field doesn't show: the next digits belong to that.
 */
export type RupiahEdit =
  | { digits: string; caret: number }
  | { refused: RupiahRefusal; withComma?: string }
  | { caret: number };

const IN_THOUSANDS = /^\d{1,3}([.,]\d{3})+$/;

export function formatRupiahInput(value: number | string | null | undefined): string {
  if (value === '' || value === null || value === undefined) return '';
  const number = Number(value);
  if (!Number.isFinite(number)) return '';
  const whole = Math.round(Math.abs(number));
  const dotted = String(whole).replace(/\B(?=(\d{3})+$)/g, '.');
  return number < 0 && whole !== 0 ? `-${dotted}` : dotted;
}

function digitsOf(text: string): string {
  return text.replace(/\D/g, '').replace(/^0+(?=\d)/, '');
}

/** A price as people paste it: "Rp 20.000,-", "20,000", "20.000,00". */
export function parsePastedRupiah(text: string): { digits: string } | { refused: RupiahRefusal } {
  let rest = text
    .replace(/[.,]\s*(-\s*)+$/, '')
    .trim()
    .replace(/^rp\.?/i, '')
    .replace(/\s/g, '');
  if (rest.startsWith('-')) return { refused: 'negatif' };
  if (rest.length > 3) rest = rest.replace(/[.,]00?$/, '');
  if (IN_THOUSANDS.test(rest)) rest = rest.replace(/[.,]/g, '');
  if (/^\d+[.,]\d+$/.test(rest)) return { refused: 'pecahan' };
  if (!/^\d+$/.test(rest)) return { refused: 'bukan_angka' };
  const digits = digitsOf(rest);
  return digits.length > MAX_DIGITS ? { refused: 'bukan_angka' } : { digits };
}

/** Pasting into the middle of a number would make another number than either. */
export function pastePositionRefusal({ text, start, end }: Before): RupiahRefusal | null {
  const whole = start === 0 && end === text.length;
  if (text === '' || text === '0' || whole || (start === end && end === text.length)) return null;
  return start === end ? 'bukan_di_akhir' : 'sebagian';
}

/** What one change of the field's text means. `withComma` is what the last key left, if it was refused. */
export function interpretRupiahEdit(
  before: Before,
  text: string,
  caret: number,
  withComma?: string,
): RupiahEdit {
  const typed = () => readTypedRupiah(text, caret, before.text, { withComma });
  const inserted = insertedAtSelection(before, text);
  if (inserted !== null) {
    if (inserted.length <= 1 || /^0+$/.test(inserted)) return typed();
    const refused = pastePositionRefusal(before);
    return refused ? { refused } : replaceValue(parsePastedRupiah(inserted));
  }
  const middle = changedMiddle(before.text, text);
  const occupied = before.text !== '' && before.text !== '0';
  if (/^\d{2,}$/.test(middle) && !/^0+$/.test(middle) && occupied) return { refused: 'tidak_jelas' };
  if (middle.length > 1 && /\D/.test(middle)) return replaceValue(pickInsertedNumber(middle, text));
  return typed();
}

/** Ordinary typing and deleting. While text is composed, `current` is what has been reported meanwhile. */
export function readTypedRupiah(
  typed: string,
  typedCaret: number,
  before: string,
  { current = before, withComma }: { current?: string; withComma?: string } = {},
): RupiahEdit {
  const added = changedMiddle(before, typed);
  let text = typed;
  let caret = typedCaret;
  if (added.includes(',') || (withComma && /\d/.test(added))) {
    const whole = added.includes(',') ? typed : withComma + added;
    // Without its comma, 17,5 would be ten times as much. A third digit behind it makes it thousands.
    const isAtEnd = typedCaret === typed.length;
    if (!isAtEnd || !IN_THOUSANDS.test(whole))
      return { refused: 'pecahan', withComma: isAtEnd ? whole : ',' };
    text = whole;
    caret = whole.length;
  }
  // A digit typed in front of a lone zero takes its place.
  if (before === '0' && /\d/.test(text[caret - 1] ?? '') && text[caret] === '0') {
    text = text.slice(0, caret) + text.slice(caret + 1);
  }
  const digits = digitsOf(text);
  const old = digitsOf(current);
  const dropped = text.replace(/\D/g, '').length - digits.length;
  const left = text.slice(0, caret).replace(/\D/g, '').length;
  if (digits === old) return { caret: Math.min(Math.max(0, left - dropped), digits.length) };
  if (digits.length > MAX_DIGITS && digits.length > old.length) {
    caret = Math.max(0, left - (digits.length - old.length));
    return { caret };
  }
  return { digits, caret: Math.min(Math.max(0, left - dropped), digits.length) };
}

/** The place in the shown text right after its n-th digit. */
export function caretIndexAfterDigits(shown: string, count: number): number {
  if (shown === '0') return 1;
  let seen = 0;
  for (let at = 0; at < shown.length; at++) {
    if (seen === count) return at;
    if (/\d/.test(shown[at]!)) seen += 1;
  }
  return shown.length;
}

/** Backspace and Delete reach the digit behind a dot, not the dot. */
export function caretSkipOverDot(key: string, text: string, caret: number): number {
  if (key === 'Backspace' && text[caret - 1] === '.') return caret - 1;
  if (key === 'Delete' && text[caret] === '.') return caret + 1;
  return caret;
}

function insertedAtSelection({ text: old, start, end }: Before, text: string): string | null {
  const length = text.length - (old.length - (end - start));
  if (length < 0) return null;
  const fits = text.startsWith(old.slice(0, start)) && text.slice(start + length) === old.slice(end);
  return fits ? text.slice(start, start + length) : null;
}

function changedMiddle(old: string, text: string): string {
  const shortest = Math.min(old.length, text.length);
  let start = 0;
  while (start < shortest && old[start] === text[start]) start += 1;
  let end = 0;
  while (end < shortest - start && old.at(-1 - end) === text.at(-1 - end)) end += 1;
  return text.slice(start, text.length - end);
}

function pickInsertedNumber(middle: string, whole: string): ReturnType<typeof parsePastedRupiah> {
  const [inner, outer] = [parsePastedRupiah(middle), parsePastedRupiah(whole)];
  if ('digits' in inner && 'digits' in outer && inner.digits !== outer.digits)
    return { refused: 'tidak_jelas' };
  return 'digits' in inner || 'refused' in outer ? inner : outer;
}

function replaceValue(read: ReturnType<typeof parsePastedRupiah>): RupiahEdit {
  return 'digits' in read ? { digits: read.digits, caret: read.digits.length } : read;
}
