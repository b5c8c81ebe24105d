/** Empty, or 8 to 15 digits among the signs that people write into phone numbers. */
export function isPhoneEmptyOrValid(typed: string): boolean {
  const digits = typed.replace(/[\s\-+().]/g, '');
  return digits === '' || /^\d{8,15}$/.test(digits);
}
