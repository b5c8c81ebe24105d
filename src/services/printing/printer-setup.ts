import { runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import type { LabelLanguage, PrinterRole } from '@/lib/printer-roles';
import {
  DEFAULT_LABEL_SIZE,
  labelSetupFromPrinter,
  normalizeLabelSize,
  renderLabelProgram,
  sampleLabelUnit,
  type LabelSize,
} from '@/printing/label-programs';
import {
  deletePrinterConfig,
  getPrinterConfig,
  savePrinterConfig,
  type PrinterConfig,
} from '@/printing/printer-configs';
import { enqueuePrint } from '@/printing/print-queue';
import { printTestPage } from '@/printing/test-page';
import { connectPrinter, disconnectPrinter, printDocuments } from '@/printing/transport';
import { syncLabelBaseline } from '@/services/kitchen/label-baseline';

/** How a printer is to print, as somebody is setting it. */
export interface PrinterSettings extends LabelSize {
  width: 58 | 80;
  autoCut: boolean;
  chunkSend: boolean;
  bahasa: LabelLanguage;
}

/** The settings of a role's printer, or those with which a first one starts. */
export function printerSettingsOf(config: PrinterConfig | null): PrinterSettings {
  if (!config) {
    return { width: 58, autoCut: true, chunkSend: true, bahasa: 'tspl', ...DEFAULT_LABEL_SIZE };
  }
  const { ukuran, bahasa, lebarKertas } = labelSetupFromPrinter(config);
  return {
    width: lebarKertas,
    autoCut: config.enable_auto_cut === 1,
    chunkSend: config.chunk_send === 1,
    bahasa,
    ...ukuran,
  };
}

/** Each role's printer, where it has one. */
export type Printers = Record<PrinterRole, PrinterConfig | null>;

export async function readPrinters(): Promise<Printers> {
  const [kasir, dapur, bar, label] = await Promise.all([
    getPrinterConfig('kasir'),
    getPrinterConfig('dapur'),
    getPrinterConfig('bar'),
    getPrinterConfig('label'),
  ]);
  return { kasir, dapur, bar, label };
}

/** Gives a role its printer, or the one that it has other settings. */
export async function setUpPrinter(
  role: PrinterRole,
  device: { id: string; name: string | null },
  settings: PrinterSettings,
  outletId: string | null,
): Promise<void> {
  await savePrinterConfig({
    type: role,
    device_id: device.id,
    device_name: device.name || device.id,
    ...columnsOf(role, settings),
  });
  if (role === 'label') await syncLabelBaseline(outletId);
}

/** The screen doesn't wait for the printer to be let go: it may be off. */
export async function removePrinter(
  { type, device_id: deviceId }: PrinterConfig,
  outletId: string | null,
): Promise<void> {
  void disconnectPrinter(deviceId);
  await deletePrinterConfig(type);
  if (type === 'label') await syncLabelBaseline(outletId);
}

/** Stickers are tried with what the screen shows, so that the size can be found by trying. */
export async function testPrinter(config: PrinterConfig, settings: PrinterSettings): Promise<void> {
  if (config.type === 'label') {
    const setup = labelSetupFromPrinter({ ...config, ...columnsOf('label', settings) });
    return printDocuments(config, [renderLabelProgram([sampleLabelUnit(new Date())], setup)]);
  }
  await enqueuePrint(async () => {
    await connectPrinter(config.device_id);
    await printTestPage(config.device_id, config.width_mm, config);
  }, config.device_id);
}

export function saveReceiptSwitch(
  key: 'struk_cetak_otomatis' | 'struk_link_digital',
  on: boolean,
): Promise<void> {
  return runBatch([settingUpsertStatement(key, on ? '1' : '0')]);
}

function columnsOf(role: PrinterRole, settings: PrinterSettings) {
  const { lebarMm, tinggiMm, celahMm, dpi } = normalizeLabelSize(settings);
  return {
    width_mm: settings.width,
    enable_auto_cut: settings.autoCut ? 1 : 0,
    chunk_send: settings.chunkSend ? 1 : 0,
    ...(role === 'label' && {
      label_bahasa: settings.bahasa,
      label_lebar_mm: lebarMm,
      label_tinggi_mm: tinggiMm,
      label_celah_mm: celahMm,
      label_dpi: dpi,
    }),
  };
}
