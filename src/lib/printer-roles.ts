/** What a tablet may have one printer each for. */
export type PrinterRole = 'kasir' | 'dapur' | 'bar' | 'label';

/** What people call its paper, where a printer is told from another. */
export const PRINTER_WORK = {
  kasir: 'struk',
  dapur: 'dapur',
  bar: 'bar',
  label: 'label',
} satisfies Record<PrinterRole, string>;

/** Where the kitchen's paper goes, in the order in which it is printed and named. */
export const KITCHEN_STATIONS = ['dapur', 'bar'] as const;
export type KitchenStation = (typeof KITCHEN_STATIONS)[number];
/** Stickers follow the changes of an order as the kitchen's paper does. */
export type KitchenDestination = KitchenStation | 'label';

/** Where a menu category is sent. Only the two stations get paper. */
export type CategoryPrinter = 'kasir' | KitchenStation | 'none';

/** The languages of label printers; "escpos" is a receipt printer with sticker paper. */
export type LabelLanguage = 'escpos' | 'tspl' | 'zpl';
