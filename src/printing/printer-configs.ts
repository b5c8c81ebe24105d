import { getFirst, query, run, type Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { upsertQuietly } from '@/db/statements';
import type { CategoryPrinter, PrinterRole } from '@/lib/printer-roles';
import { nowIso } from '@/lib/time';
import type { PaperWidth } from './receipt-lines';

export type PrinterConfig = Tables['printer_configs'];
/** By category; one that isn't in it belongs to the kitchen. */
export type CategoryPrinterMap = Readonly<Partial<Record<string, CategoryPrinter>>>;

/** This tablet's printer for a role. Read for every print, so that a change counts from the next one on. */
export function getPrinterConfig(role: PrinterRole): Promise<PrinterConfig | null> {
  return getFirst('SELECT * FROM printer_configs WHERE type = ?', [role]);
}

/** `created_at` tells since when the role has had a printer: exchanging it doesn't start anew. */
export async function savePrinterConfig(
  config: Omit<Partial<PrinterConfig>, 'created_at' | 'updated_at'> &
    Pick<PrinterConfig, 'type' | 'device_id'>,
): Promise<void> {
  const now = nowIso();
  const since = (await getPrinterConfig(config.type))?.created_at ?? now;
  const row = {
    type: config.type,
    device_id: config.device_id,
    device_name: config.device_name ?? null,
    width_mm: config.width_mm ?? 58,
    enable_auto_cut: config.enable_auto_cut ?? 1,
    chunk_send: config.chunk_send ?? 1,
    label_bahasa: config.label_bahasa ?? null,
    label_lebar_mm: config.label_lebar_mm ?? null,
    label_tinggi_mm: config.label_tinggi_mm ?? null,
    label_celah_mm: config.label_celah_mm ?? null,
    label_dpi: config.label_dpi ?? null,
    created_at: since,
    updated_at: now,
  };
  // Printers belong to the tablet and are never sent.
  const { statement, values } = upsertQuietly('printer_configs', row, 'type');
  await run(statement, values);
}

/**
 * A clock that was ahead when a printer was chosen would have it owe nothing until that time has come: it has been
 * there since this order at the latest. Stickers have a baseline of their own, which hangs on the time as it is.
 */
export async function correctPrinterTimes(
  printers: readonly PrinterConfig[],
  orderId: string,
): Promise<void> {
  const now = nowIso();
  if (!printers.some(({ created_at: since }) => since && since > now)) return;
  await run(
    `UPDATE printer_configs SET created_at = MIN(?1, COALESCE((SELECT created_at FROM orders WHERE id = ?2), ?1))
     WHERE created_at > ?1 AND type <> 'label'`,
    [now, orderId],
  );
}

export function deletePrinterConfig(role: PrinterRole): Promise<void> {
  return run('DELETE FROM printer_configs WHERE type = ?', [role]);
}

export async function readCategoryPrinterMap(read: Query = query): Promise<CategoryPrinterMap> {
  const rows = await read<Tables['category_printer_map']>('SELECT * FROM category_printer_map');
  return Object.fromEntries(rows.map(({ category_id, printer_type }) => [category_id, printer_type]));
}

export async function setCategoryPrinter(categoryId: string, printer: CategoryPrinter): Promise<void> {
  const row = { category_id: categoryId, printer_type: printer };
  const { statement, values } = upsertQuietly('category_printer_map', row, 'category_id');
  await run(statement, values);
}

/** The categories whose portions get a sticker each. */
export async function readLabelCategories(read: Query = query): Promise<ReadonlySet<string>> {
  const rows = await read<{ category_id: string }>(
    'SELECT category_id FROM category_label_map WHERE pakai = 1',
  );
  return new Set(rows.map(({ category_id }) => category_id));
}

export async function setCategoryLabel(categoryId: string, on: boolean): Promise<void> {
  const row = { category_id: categoryId, pakai: on ? 1 : 0 };
  const { statement, values } = upsertQuietly('category_label_map', row, 'category_id');
  await run(statement, values);
}

/** The label printer, while the outlet prints labels at all. */
export async function getLabelPrinterConfig(outletId: string | null): Promise<PrinterConfig | null> {
  const outlet = await getFirst('SELECT id FROM outlets WHERE id = ? AND cetak_label = 1', [outletId]);
  return outlet ? getPrinterConfig('label') : null;
}

/** Whatever isn't 80 mm wide prints as 58. */
export function paperWidth({ width_mm }: Pick<PrinterConfig, 'width_mm'>): PaperWidth {
  return width_mm === 80 ? 80 : 58;
}

export function cutsPaper({ enable_auto_cut }: Pick<PrinterConfig, 'enable_auto_cut'>): boolean {
  return enable_auto_cut === 1;
}
