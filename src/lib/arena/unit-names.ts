import { withCapital } from '@/lib/text';

/** What stands on a unit's ball or badge: "12", "B", "VR". */
export function unitBadgeText(name: string, kind?: string): string {
  const digits = /\d+/.exec(name)?.[0];
  if (digits) return digits.slice(0, 3);
  const words = name.trim().split(/\s+/).filter(Boolean);
  const last = words.at(-1) ?? '';
  if (kind && kind !== 'billiard' && words.length > 1 && last.length <= 3) return last.toUpperCase();
  return words
    .slice(0, 2)
    .map((word) => word.charAt(0))
    .join('')
    .toUpperCase();
}

/** "Meja" as it reads within a sentence; abbreviations and names such as PS5 keep their capitals. */
export function nounInSentence(text: string | null | undefined): string {
  const words = (text ?? '').trim().split(/\s+/).filter(Boolean);
  return words.map((word) => (keepsCapitals(word) ? word : word.toLowerCase())).join(' ');
}

export function nounAtSentenceStart(text: string | null | undefined): string {
  return withCapital(nounInSentence(text));
}

function keepsCapitals(word: string): boolean {
  const letters = word.replace(/\P{L}/gu, '');
  if (letters.length === 1) return /\d/.test(word);
  return letters.length > 1 && letters === letters.toUpperCase();
}
