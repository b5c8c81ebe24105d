import type { CarWashTicket } from '@/lib/arena/car-wash';
import { buildCarWashTicket } from '@/printing/car-wash-ticket';
import { cutsPaper, paperWidth } from '@/printing/printer-configs';
import { qrPageToEscPos } from '@/printing/qr-page';
import { printAtCounter, type PrintResult } from '@/services/printing/print-result';

export function printCarWashTicket(
  ticket: CarWashTicket,
  business: string,
  link: string,
  hasCafe: boolean,
): Promise<PrintResult> {
  return printAtCounter(async (printer) => {
    const width = paperWidth(printer);
    const page = buildCarWashTicket(ticket, business, link, hasCafe, width);
    return [await qrPageToEscPos(page, link, width, cutsPaper(printer))];
  });
}
