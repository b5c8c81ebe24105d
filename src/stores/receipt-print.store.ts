import { create } from 'zustand';
import { messageOf } from '@/lib/message-of';
import { denganBatasWaktu } from '@/lib/web/ambil-berbatas';
import type { PrintResult } from '@/services/printing/print-result';

export type ReceiptPrintState = PrintResult | { status: 'mencetak' };

interface ReceiptPrints {
  /** What became of each order's receipt since the app was started. */
  per: Record<string, ReceiptPrintState>;
  /** Prints a receipt, unless the same one is being printed. Never fails. */
  cetak: (orderId: string, options: ReceiptPrintOptions) => Promise<ReceiptPrintState>;
  pernahTercetak: (orderId: string) => boolean;
  /** Paid since the app was started: until it has come out once, its receipt is no copy. */
  isNew: (orderId: string) => boolean;
  notePaid: (orderId: string) => void;
}

interface ReceiptPrintOptions {
  /** A copy, which is written into the log. */
  ulang: boolean;
  actorId: string | null;
  /** By a tap, which can show the browser its printer again. */
  diminta?: boolean;
  /** What should be through first, whatever comes of it. */
  sesudah?: Promise<unknown>;
}

/** A dead kitchen printer must not keep the guest from the receipt. */
const LONGEST_WAIT_MS = 4000;

const printed = new Set<string>();
const paid = new Set<string>();

export const useReceiptPrintStore = create<ReceiptPrints>((set, get) => ({
  per: {},
  async cetak(orderId, { ulang, actorId, diminta, sesudah }) {
    const running = get().per[orderId];
    if (running?.status === 'mencetak') return running;
    const put = (state: ReceiptPrintState) => set(({ per }) => ({ per: { ...per, [orderId]: state } }));
    put({ status: 'mencetak' });
    if (sesudah) await denganBatasWaktu(sesudah, LONGEST_WAIT_MS, 'dapur').catch(() => undefined);
    const result = await print(orderId, { ulang, actorId, diminta });
    if (result.status === 'tercetak') printed.add(orderId);
    put(result);
    return result;
  },
  pernahTercetak: (orderId) => printed.has(orderId),
  isNew: (orderId) => paid.has(orderId),
  notePaid: (orderId) => void paid.add(orderId),
}));

async function print(
  orderId: string,
  { ulang, actorId, diminta }: Omit<ReceiptPrintOptions, 'sesudah'>,
): Promise<PrintResult> {
  try {
    if (diminta) await (await import('./recall-printer')).recallPrinter(['kasir']);
    const { cetakStrukNota } = await import('@/services/printing/receipt-print.service');
    return await cetakStrukNota(orderId, { ulang, actorId });
  } catch (error) {
    return { status: 'gagal', pesan: messageOf(error) };
  }
}
