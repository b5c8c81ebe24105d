import { formatQty } from '@/lib/money/quantity';
import type { PaperDelay } from '@/services/kitchen/paper-delay';

export interface KeptBill {
  /** What is new on the bill and has to be made, and all that is new: services are made by nobody. */
  toMake: number;
  added: number;
  /** What the floor plan is called, for a bill at a table: that is where to find it. */
  plan: string | null;
  /** Bills hold only what the kitchen has made. */
  isMadeOnly: boolean;
  kitchen: string;
  /** Why the kitchen has no paper of it yet. */
  paper: PaperDelay | null;
}

const PAPER: Readonly<Record<PaperDelay, string>> = {
  sambungan: ' Kertas dapurnya keluar begitu tablet ini tersambung.',
  pencetak:
    ' Belum ada tablet yang mencetaknya di dapur. Di tablet yang punya printer, nyalakan “Cetak pesanan dari tablet lain” di Pengaturan Printer.',
};

/** Where a bill has gone that will be paid later, and its dishes. */
export function keptBillText(name: string, bill: KeptBill): string {
  return placeText(name, bill) + paperText(bill);
}

function placeText(name: string, { toMake, added, plan, isMadeOnly, kitchen }: KeptBill): string {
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
export function addedToBillText(name: string, bill: Omit<KeptBill, 'plan'>): string {
  const { toMake, added, isMadeOnly, kitchen } = bill;
  if (toMake === 0) return `${formatQty(added)} menu masuk ke bill ${name}.`;
  const wait = isMadeOnly ? ' Masuk ke bill sesudah diterima.' : '';
  return `${formatQty(toMake)} menu untuk ${name} masuk ${kitchen}.${wait}${paperText(bill)}`;
}

const paperText = ({ toMake, paper }: Pick<KeptBill, 'toMake' | 'paper'>) =>
  toMake > 0 && paper ? PAPER[paper] : '';
