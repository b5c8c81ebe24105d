import { showToast, withdrawToast } from '@/components/ui/Toast';

const SHOWN_MS = 8000;
let told = '';

/** Whoever has gone on taps on, and would take the order for paid or kept: it stays until somebody tries again. */
export function tellNotStored(text: string): void {
  told = text;
  showToast(text, { failed: true, ms: SHOWN_MS, stays: true });
}

export const forgetNotStored = () => withdrawToast(told);
