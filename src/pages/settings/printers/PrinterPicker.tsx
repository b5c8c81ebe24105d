import { printerSearch } from '@/printing/find-printers';
import { BrowserPrinterPicker } from './BrowserPrinterPicker';
import type { PickerProps } from './KnownPrinters';
import { ScanDialog } from './ScanDialog';

/** Finds a printer for a role: by the app's own list, or by those that the browser shows. */
export function PrinterPicker(props: PickerProps) {
  return printerSearch().inBrowser ? <BrowserPrinterPicker {...props} /> : <ScanDialog {...props} />;
}
