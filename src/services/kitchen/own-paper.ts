import type { Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { readCategoryPrinterMap, readLabelCategories } from '@/printing/printer-configs';
import { kotDestination } from './kitchen-diff';

/** Of which categories all paper comes out of this tablet's own printers, so that nobody else need print their dishes. */
export async function readOwnPaper(read: Query): Promise<(categoryId: string | null) => boolean> {
  const [printers, categoryMap, labelled, outlets] = await Promise.all([
    read<Pick<Tables['printer_configs'], 'type'>>('SELECT type FROM printer_configs'),
    readCategoryPrinterMap(read),
    readLabelCategories(read),
    read('SELECT 1 FROM outlets WHERE cetak_label = 1 LIMIT 1'),
  ]);
  const roles = new Set(printers.map(({ type }) => type));
  return (categoryId) => {
    const station = kotDestination(categoryId, categoryMap);
    const getsLabel = outlets.length > 0 && labelled.has(categoryId ?? '');
    return (!station || roles.has(station)) && (!getsLabel || roles.has('label'));
  };
}
