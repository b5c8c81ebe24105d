import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { PRINTER_WORK } from '@/lib/printer-roles';
import { usePrinterTrial } from '@/stores/recall-printer';

/** Asks whoever has just chosen one of several printers with the same name, wherever they did. */
export function PrinterTrial() {
  const trial = usePrinterTrial((state) => state.trial);
  if (!trial) return null;
  const { printer, answer } = trial;
  const work = printer.roles.map((role) => PRINTER_WORK[role]).join(' dan ');
  return (
    <ConfirmDialog
      title={`Kertas tes keluar di printer ${work}?`}
      message={`Ada beberapa printer bernama ${printer.device_name}. Lihat di mana kertas tesnya keluar.`}
      confirmLabel="Ya, benar"
      cancelLabel="Pilih lagi"
      onConfirm={() => answer(true)}
      onCancel={() => answer(false)}
    />
  );
}
