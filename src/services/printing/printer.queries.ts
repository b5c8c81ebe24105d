import { queryOptions } from '@tanstack/react-query';
import { listForgottenPrinters } from '@/printing/forgotten-printers';
import { readCategoryPrinterMap, readLabelCategories } from '@/printing/printer-configs';
import { readKotPrintRole } from '@/services/kitchen/printer-role';
import { listMenuCategories } from '@/services/menu/categories';
import { readPrinters } from './printer-setup';

export const printersQuery = queryOptions({
  queryKey: ['printer'],
  queryFn: readPrinters,
});

/** Those that a person has to show the browser again. */
export const forgottenPrintersQuery = queryOptions({
  queryKey: ['printer-terlupa'],
  queryFn: () => listForgottenPrinters(),
});

/** Where each category's dishes are printed, and whether they get stickers. */
export const categoryPrintersQuery = queryOptions({
  queryKey: ['kategori-printer'],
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
  queryFn: () => readKotPrintRole(),
});
