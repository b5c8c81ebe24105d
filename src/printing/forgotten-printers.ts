import { query, run } from '@/db/database';
import { marks } from '@/db/statements';
import type { PrinterRole } from '@/lib/printer-roles';
import { nowIso } from '@/lib/time';
import { bluetooth } from '@/platform/bluetooth';
import type { PrinterConfig } from './printer-configs';
import { BLE_PRINTER_SERVICE_UUID, isSppDeviceId } from './printer-device';

type ForgottenPrinter = Pick<PrinterConfig, 'device_id' | 'device_name'>;

const ROLES: readonly PrinterRole[] = ['kasir', 'dapur', 'bar', 'label'];

/** A browser forgets printers with each page that it loads: those that a person has to show it again. */
export async function listForgottenPrinters(
  roles: readonly PrinterRole[] = ROLES,
): Promise<ForgottenPrinter[]> {
  const { inBrowser, le, classic } = bluetooth;
  if (!inBrowser) return [];
  const printers = await query<ForgottenPrinter>(
    `SELECT device_id, MAX(device_name) AS device_name FROM printer_configs WHERE type IN (${marks(roles)})
     GROUP BY device_id ORDER BY MIN(type <> 'kasir'), device_id`,
    roles,
  );
  const hasPort = !classic.tersedia || (await classic.paired()).length > 0;
  return printers.filter(({ device_id: id }) =>
    isSppDeviceId(id) ? !hasPort : le.tersedia && !le.isKnown(id),
  );
}

/**
 * Opens the browser's list for the first of them, which it does once a tap; false where nothing was chosen. It then
 * counts as the printer that is set up already.
 */
export async function recallPrinter(roles?: readonly PrinterRole[]): Promise<boolean> {
  const [printer] = await listForgottenPrinters(roles);
  if (!printer) return false;
  const { device_id: id, device_name: name } = printer;
  const { le, classic } = bluetooth;
  const isChosen = isSppDeviceId(id)
    ? await classic.choose?.()
    : await le.chooseAgain?.({ id, name: name === id ? null : name }, BLE_PRINTER_SERVICE_UUID);
  // Whoever shows what is forgotten reads it anew.
  if (isChosen) await run('UPDATE printer_configs SET updated_at = ? WHERE device_id = ?', [nowIso(), id]);
  return isChosen ?? false;
}
