import { couponPageToEscPos, type StyledLine } from './styled-line';
import { cutsPaper, getPrinterConfig, paperWidth } from './printer-configs';
import type { PaperWidth } from './receipt-lines';
import { printDocuments } from './transport';

/** Prints pages such as coupons on the cashier's printer. False when there is none. */
export async function printStyledPages(
  pagesFor: (width: PaperWidth) => readonly (readonly StyledLine[])[],
): Promise<boolean> {
  const printer = await getPrinterConfig('kasir');
  if (!printer) return false;
  const pages = pagesFor(paperWidth(printer));
  await printDocuments(
    printer,
    pages.map((lines) => couponPageToEscPos(lines, cutsPaper(printer))),
  );
  return true;
}
