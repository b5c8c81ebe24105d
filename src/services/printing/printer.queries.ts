import { queryOptions } from '@tanstack/react-query';
import { readCategoryPrinterMap, readLabelCategories } from '@/printing/printer-configs';
import { readKotPrintRole } from '@/services/kitchen/printer-role';
import { listMenuCategories } from '@/services/menu/categories';
import { readPrinters } from './printer-setup';

export const printersQuery = queryOptions({
  queryKey: ['printer'],
  meta: { reads: ['printer_configs'] },
  queryFn: readPrinters,
});

/** Where each category's dishes are printed, and whether they get stickers. */
export const categoryPrintersQuery = queryOptions({
  queryKey: ['kategori-printer'],
  meta: { reads: ['menu_categories', 'category_printer_map', 'category_label_map'] },
  queryFn: async () => {
    const [categories, printers, labelled] = await Promise.all([
      listMenuCategories(),
      readCategoryPrinterMap(),
      readLabelCategories(),
    ]);
    return categories.map(({ id, name }) => ({
      id,
      name,
      printer: printers[id] ?? ('dapur' as const),
      hasLabels: labelled.has(id),
    }));
  },
});

export const kotRoleQuery = queryOptions({
  queryKey: ['peran-cetak-dapur'],
  meta: { reads: ['app_settings', 'outlets'] },
  queryFn: readKotPrintRole,
});
