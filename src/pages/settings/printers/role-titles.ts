/*
 * Maps each printer role to the title its panel and dialogs show.
 */
import type { PrinterRole } from '@/lib/printer-roles';

export const ROLE_TITLES: Record<PrinterRole, string> = {
  kasir: 'Printer Kasir (Struk)',
  dapur: 'Printer Dapur (KOT)',
  bar: 'Printer Bar (Opsional)',
  label: 'Printer Label Kemasan',
};
