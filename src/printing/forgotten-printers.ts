import { getFirst, query, run } from '@/db/database';
import { groupBy } from '@/lib/group-by';
import type { PrinterRole } from '@/lib/printer-roles';
import { nowIso } from '@/lib/time';
import { bluetooth } from '@/platform/bluetooth';
import type { PrinterConfig } from './printer-configs';
import { BLE_PRINTER_SERVICE_UUID, isSppDeviceId } from './printer-device';

export interface ForgottenPrinter extends Pick<PrinterConfig, 'device_id' | 'device_name'> {
  /** All that it prints. */
  roles: PrinterRole[];
  /** The browser's list shows another one by the same name. */
  hasNamesake: boolean;
}

const ROLES: readonly PrinterRole[] = ['kasir', 'dapur', 'bar', 'label'];

/** Most browsers forget printers with each page that they load: those that a person has to show them again. */
export async function listForgottenPrinters(
  roles: readonly PrinterRole[] = ROLES,
): Promise<ForgottenPrinter[]> {
  const { inBrowser, le, classic } = bluetooth;
  if (!inBrowser) return [];
  const configs = await query<PrinterConfig>(
    "SELECT * FROM printer_configs ORDER BY type <> 'kasir', device_id",
  );
  const hasPort = !classic.tersedia || (await classic.paired()).length > 0;
  const forgotten: ForgottenPrinter[] = [];
  for (const [id, own] of groupBy(configs, ({ device_id }) => device_id)) {
    const isSpp = isSppDeviceId(id);
    if (!own.some(({ type }) => roles.includes(type))) continue;
    if (isSpp ? hasPort : !le.tersedia || (await le.isKnown(id))) continue;
    const { device_name: name } = own[0]!;
    const isNamesake = (other: PrinterConfig) => other.device_id !== id && other.device_name === name;
    forgotten.push({
      device_id: id,
      device_name: name,
      roles: ROLES.filter((role) => own.some(({ type }) => type === role)),
      hasNamesake: !isSpp && configs.some(isNamesake),
    });
  }
  return forgotten;
}

/** Opens the browser's list, which it does once a tap. Gives the id that the printer has by now, if one was chosen. */
export async function choosePrinterAgain({
  device_id: id,
  device_name: name,
}: ForgottenPrinter): Promise<string | null> {
  const { le, classic } = bluetooth;
  if (isSppDeviceId(id)) return (await classic.choose?.()) ? id : null;
  const device = { id, name: name === id ? null : name };
  return (await le.chooseAgain?.(device, BLE_PRINTER_SERVICE_UUID)) ?? null;
}

/**
 * It counts as the printer that is set up already. By the id that it has now, a browser that lists its devices finds
 * it without anybody's help; where another role has that one already, somebody has mistaken it for this one.
 */
export async function keepPrinter({ device_id: id }: ForgottenPrinter, newId: string): Promise<void> {
  const isTaken = await getFirst('SELECT type FROM printer_configs WHERE device_id = ?', [newId]);
  // Whoever shows what is forgotten reads it anew.
  await run('UPDATE printer_configs SET device_id = ?, updated_at = ? WHERE device_id = ?', [
    isTaken ? id : newId,
    nowIso(),
    id,
  ]);
}

/** Another one was chosen. */
export function forgetPrinter({ device_id: id }: ForgottenPrinter): void {
  bluetooth.le.forget(id);
}
