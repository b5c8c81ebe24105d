import { isToastShown, showToast, withdrawToast } from './ui/Toast';

/** Whoever scans one article after the other, or taps on, looks up only at the end. */
const SHOWN_MS = 10_000;

let missing = { codes: [] as readonly string[], advice: '', text: '' };

/** Scanned, but not in the cart. It is said together with those before it that can still be read. */
export function tellMissing(code: string, advice: string): void {
  tell([...othersThan(code), code], advice);
}

/** It is in the cart by now. */
export function noteFound(code: string): void {
  if (missing.codes.includes(code)) tell(othersThan(code), missing.advice);
}

function othersThan(code: string): readonly string[] {
  return isToastShown(missing.text) ? missing.codes.filter((other) => other !== code) : [];
}

function tell(codes: readonly string[], advice: string): void {
  withdrawToast(missing.text);
  missing = { codes, advice, text: `${codes.join(', ')} belum masuk keranjang. ${advice}` };
  if (codes.length > 0) showToast(missing.text, { failed: true, ms: SHOWN_MS, stays: true });
}
