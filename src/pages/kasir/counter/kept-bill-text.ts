import { formatQty } from '@/lib/money/quantity';

export interface KeptBill {
  /** What is new on the bill and has to be made, and all that is new: services are made by nobody. */
  toMake: number;
  added: number;
  /** What the floor plan is called, for a bill at a table: that is where to find it. */
  plan: string | null;
  /** Bills hold only what the kitchen has made. */
  isMadeOnly: boolean;
  kitchen: string;
}

/** Where a bill has gone that will be paid later, and its dishes. */
export function keptBillText(name: string, { toMake, added, plan, isMadeOnly, kitchen }: KeptBill): string {
  const named = name ? ` atas nama ${name}` : '';
  if (added === 0) return `Bill${named} diperbarui${plan ? '' : ' di Open Bill'}.`;
  const sent = toMake > 0 ? ` ${formatQty(toMake)} menu masuk ${kitchen}` : '';
  if (plan) return `Pesanan${named} tersimpan di ${plan}.${sent && `${sent}.`}`;
  if (isMadeOnly && toMake === added) {
    return `Pesanan${named} tersimpan.${sent} dan tampil di Open Bill sesudah dibuat.`;
  }
  return `Pesanan${named} tersimpan di Open Bill.${sent && `${sent}.`}`;
}

/** The same for what was added to the bill of somebody who has one. */
export function addedToBillText(
  name: string,
  { toMake, added, isMadeOnly, kitchen }: Omit<KeptBill, 'plan'>,
): string {
  if (toMake === 0) return `${formatQty(added)} menu masuk ke bill ${name}.`;
  const wait = isMadeOnly ? ' Masuk ke bill sesudah diterima.' : '';
  return `${formatQty(toMake)} menu untuk ${name} masuk ${kitchen}.${wait}`;
}
