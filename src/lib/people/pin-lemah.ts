import { buildSettings } from '@/config/build-settings';

/** Six digits that anybody would try first. The length is tested elsewhere. */
export function isWeakPin(pin: string): boolean {
  if (!/^\d{6}$/.test(pin)) return false;
  const steps = Array.from(pin.slice(1), (digit, at) => Number(digit) - Number(pin[at]));
  const regular = [0, 1, -1].some((step) => steps.every((taken) => taken === step));
  return regular || buildSettings.builtInAccounts.some((account) => account.pin === pin);
}
