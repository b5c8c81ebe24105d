/*
 * Lets somebody pick a printer for a role when the app runs in a browser. printerSearch tells
 * which ways of searching to offer and whether there is a refusal to show. Both searches go
 * through one useSave, which keeps the error for the line at the bottom; printers saved for other
 * roles can be chosen without a search.
 */
import { Bluetooth, Cable } from 'lucide-react';
import { ListRow } from '@/components/ui/ListRow';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { Notice } from '@/components/ui/Notice';
import { ResultLine } from '@/components/ui/ResultLine';
import { useSave } from '@/components/use-save';
import {
  choosePairedPrinter,
  printerSearch,
  scanPrinters,
  type ScannedPrinter,
} from '@/printing/find-printers';
import { KnownPrinters, PrinterRows, type PickerProps } from './KnownPrinters';
import { ROLE_TITLES } from './role-titles';

/** A browser shows the devices in lists of its own; what is chosen there is taken at once. */
export function BrowserPrinterPicker({ role, printers, onChoose, onClose }: PickerProps) {
  const { ble, classic, refusal } = printerSearch();
  // Takes the search itself as its argument, so that both rows share one error line.
  const asking = useSave(
    async (ask: () => Promise<ScannedPrinter | null | undefined>) => {
      const printer = await ask();
      // No printer means that nothing was chosen: the dialog stays as it is and no error appears.
      if (printer) onChoose({ id: printer.deviceId, name: printer.name });
    },
    { fallback: 'Gagal scan printer' },
  );
  // Takes the first Bluetooth LE device of the scan and passes over other transports; undefined
  // when there is none.
  const nearby = async () => (await scanPrinters()).find(({ transport }) => transport === 'ble');
  return (
    <ModalDialog
      role="dialog"
      title={`Pilih Printer — ${ROLE_TITLES[role]}`}
      closeLabel="Tutup"
      onClose={onClose}
    >
      {refusal && <Notice tone="awas">{refusal}</Notice>}
      <PrinterRows>
        {ble && (
          <ListRow
            before={<Bluetooth className="size-5.5 shrink-0" aria-hidden />}
            title="Cari printer Bluetooth"
            detail="Nyalakan printernya lalu pilih di daftar browser"
            onClick={() => asking.save(nearby)}
          />
        )}
        {classic && (
          <ListRow
            before={<Cable className="size-5.5 shrink-0" aria-hidden />}
            title="Printer yang dipasangkan"
            detail="Dari setelan Bluetooth komputer ini"
            onClick={() => asking.save(choosePairedPrinter)}
          />
        )}
      </PrinterRows>
      <KnownPrinters printers={printers} onChoose={onChoose} />
      <ResultLine error={asking.error} />
    </ModalDialog>
  );
}
