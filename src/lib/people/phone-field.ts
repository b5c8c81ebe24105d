/** The typed phone number as digits, with the country code read as a leading 0. */
export interface TidyPhone {
  hp: string;
  /** 8 to 15 digits. */
  sah: boolean;
}

export const PESAN_NOMOR_TANPA_KODE = 'Nomor ini tidak bisa dipakai untuk kode pribadi.';

const RISING = '1234567890123456789';
const FALLING = '9876543210987654321';

/** Empty, or 8 to 15 digits among the signs that people write into phone numbers. */
export function isPhoneEmptyOrValid(typed: string): boolean {
  const digits = typed.replace(/[\s\-+().]/g, '');
  return digits === '' || /^\d{8,15}$/.test(digits);
}

/** Blanks and dashes are typing, not part of the number. */
export function withoutBlanks(typed: string): string {
  return typed.replace(/[\s-]/g, '');
}

export function rapikanHP(typed: string): TidyPhone {
  const hp = typed.replace(/\D/g, '').replace(/^62/, '0');
  return { hp, sah: hp.length >= 8 && hp.length <= 15 };
}

/** All ways in which the same number may be stored: as typed, with a leading 0, and with the country's code. */
export function phoneSpellings(typed: string): string[] {
  const asTyped = withoutBlanks(typed);
  const { hp } = rapikanHP(typed);
  return [...new Set([asTyped, hp || asTyped, hp.replace(/^0/, '62') || asTyped])];
}

/** Whether the number may carry a personal code: it must look like one that somebody really has. */
export function hpBisaKodePribadi(typed: string): boolean {
  const { hp, sah } = rapikanHP(typed);
  return /^[\d\s+().-]+$/.test(typed.trim()) && sah && !nomorAsal(hp);
}

/** Whether tidied digits look made up: one digit over and over, or counting up or down. */
export function nomorAsal(hp: string): boolean {
  if (isOneDigitRepeated(hp.replace(/^0/, ''))) return true;
  if (hp.length >= 11 && hp.startsWith('0') && isOneDigitRepeated(hp.slice(4))) return true;
  const own = hp.slice(2);
  return hp.length >= 10 && hp.startsWith('08') && (RISING.includes(own) || FALLING.includes(own));
}

/** What the cashier hears about the personal code of a bill that has none yet. */
export function kabarKodeMenyusul(typed: string): string {
  if (!rapikanHP(typed).sah) return '';
  return hpBisaKodePribadi(typed)
    ? ' Kode pribadi pembeli tampil di Open Bill sesudah tablet tersambung.'
    : ` ${PESAN_NOMOR_TANPA_KODE}`;
}

function isOneDigitRepeated(digits: string): boolean {
  return /^(\d)\1+$/.test(digits);
}
