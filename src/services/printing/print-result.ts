import type { Tables } from '@/db/rows';
import { messageOf } from '@/lib/message-of';
import { getPrinterConfig } from '@/printing/printer-configs';
import { PrinterError, printDocuments } from '@/printing/transport';

/** What became of something that the cashier's printer was asked for. */
export type PrintResult =
  | { status: 'tercetak' }
  /** This tablet has no such printer. */
  | { status: 'tanpa-printer' }
  | { status: 'gagal'; pesan: string };

type Documents = readonly Uint8Array<ArrayBuffer>[];

export const PRINTER_SILENT = 'Printer tidak menjawab.';

/**
 * Makes the documents for the cashier's printer and prints them together. Never fails: whatever goes wrong is
 * a sentence to show.
 */
export async function printAtCounter(
  makeDocuments: (printer: Tables['printer_configs']) => Documents | Promise<Documents>,
): Promise<PrintResult> {
  try {
    const printer = await getPrinterConfig('kasir');
    if (!printer) return { status: 'tanpa-printer' };
    await printDocuments(printer, await makeDocuments(printer));
    return { status: 'tercetak' };
  } catch (error) {
    console.warn(`[AutoPrint] ${error instanceof PrinterError ? 'Printer' : 'Unexpected'} error:`, error);
    return { status: 'gagal', pesan: messageOf(error) || PRINTER_SILENT };
  }
}
