import { subtractQty } from '@/lib/money/quantity';
import { namaPembeli } from '@/lib/people/buyer-name';
import type { QueueLine } from './kitchen-queue';

/** What one order sent at one time. */
export interface QueueGroup {
  kunci: string;
  orderId: string;
  tambahan: boolean;
  nomor: string;
  nama: string | null;
  meja: string | null;
  mejaArena: string | null;
  /** The guest bill's code as people know it: "T-182". */
  tagihan: string | null;
  lunas: boolean;
  pada: string;
  menu: QueueLine[];
}

/** The portions that still have to be made. */
export function remainingPortions({ quantity, porsi }: Pick<QueueLine, 'quantity' | 'porsi'>): number {
  return Math.max(0, subtractQty(quantity, Math.max(0, porsi)));
}

export function groupQueue(lines: readonly QueueLine[]): QueueGroup[] {
  const groups = new Map<string, QueueGroup>();
  for (const line of lines) {
    const kunci = `${line.order_id}|${line.dikirim}`;
    const group = groups.get(kunci);
    if (group) group.menu.push(line);
    else {
      groups.set(kunci, {
        kunci,
        orderId: line.order_id,
        tambahan: line.tambahan,
        nomor: line.order_number,
        nama: line.arena_meja ? namaPembeli(line.customer_name, line.arena_meja) : line.customer_name,
        meja: line.table_number,
        mejaArena: line.arena_meja,
        tagihan: line.tagihan_kode ? `T-${line.tagihan_kode}` : null,
        lunas: line.order_status === 'paid',
        pada: line.dikirim,
        menu: [line],
      });
    }
  }
  return [...groups.values()];
}
