import { create } from 'zustand';
import { createSequences } from '@/lib/one-at-a-time';
import type { PrinterRole } from '@/lib/printer-roles';
import {
  choosePrinterAgain,
  forgetPrinter,
  keepPrinter,
  listForgottenPrinters,
  type ForgottenPrinter,
} from '@/printing/forgotten-printers';
import { getPrinterConfig } from '@/printing/printer-configs';

/** A printer has just printed its test page: whoever sees where it came out tells whether it is the right one. */
export const usePrinterTrial = create<{
  trial: { printer: ForgottenPrinter; answer: (isRight: boolean) => void } | null;
}>()(() => ({ trial: null }));

const inSequence = createSequences();

/**
 * Lets a person show the browser the first printer of these roles that it has forgotten; false where nothing was
 * chosen. Of several with the same name only paper tells which it was: they choose until it is the right one.
 */
export function recallPrinter(roles?: readonly PrinterRole[]): Promise<boolean> {
  return inSequence(['printer'], () => recall(roles));
}

async function recall(roles?: readonly PrinterRole[]): Promise<boolean> {
  const [printer] = await listForgottenPrinters(roles);
  const id = printer && (await choosePrinterAgain(printer));
  if (!id) return false;
  if (printer.hasNamesake && !(await isRightOne(printer))) return recall(roles);
  await keepPrinter(printer, id);
  return true;
}

async function isRightOne(printer: ForgottenPrinter): Promise<boolean> {
  let isRight = false;
  try {
    const { printerSettingsOf, testPrinter } = await import('@/services/printing/printer-setup');
    const config = (await getPrinterConfig(printer.roles[0]!))!;
    await testPrinter(config, printerSettingsOf(config));
    isRight = await new Promise<boolean>((answer) =>
      usePrinterTrial.setState({ trial: { printer, answer } }),
    );
  } finally {
    usePrinterTrial.setState({ trial: null });
    if (!isRight) forgetPrinter(printer);
  }
  return isRight;
}
