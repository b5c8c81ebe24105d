/*
 * Puts together a short page with the present time between rules and sends it as one piece through
 * writeToPrinter, using the printer's own width and cut setting.
 */
import { CUT, INIT, concatBytes, encodeText } from '@/lib/escpos';
import type { PrinterConfig } from './printer-configs';
import { RECEIPT_COLUMNS, centerReceiptText, repeatChar } from './receipt-lines';
import { writeToPrinter } from './transport';

/** Belongs into a job that has connected the printer. */
export function printTestPage(
  deviceId: string,
  widthMm: number,
  config?: Pick<PrinterConfig, 'enable_auto_cut' | 'chunk_send'> | null,
): Promise<void> {
  // Any width other than 80 is taken as 58.
  const width = RECEIPT_COLUMNS[widthMm === 80 ? 80 : 58];
  const rule = repeatChar('=', width);
  const centred = (text: string) => centerReceiptText(text, width);
  const now = new Date().toLocaleString('id-ID');
  const title = ['', rule, centred('TEST PRINT'), centred('Sorvena'), rule];
  const lines = [...title, centred(now), rule, centred('Printer OK!'), '', '', ''];
  const text = encodeText(lines.map((line) => `${line}\n`).join(''));
  // Only a stored 0 turns the cutter off; without a config the page is cut.
  return writeToPrinter(deviceId, concatBytes(INIT, text, CUT(config?.enable_auto_cut !== 0)), config);
}
