import { wibDateCompact } from '@/lib/time';

export interface OrderNumberParts {
  deviceCode: string;
  date?: Date | string;
  sequence: number;
}

/** The device code of a tablet that isn't registered. */
export const KODE_PERANGKAT_TUNGGAL = 'T1';

/** "T1-20261204-0007": the device, the business day, and the order's place in it. */
export function formatOrderNumber({ deviceCode, date = new Date(), sequence }: OrderNumberParts): string {
  return `${deviceCode}-${wibDateCompact(date)}-${String(sequence).padStart(4, '0')}`;
}

/** "T1-0007" of "T1-20261204-0007": what people call an order by. Each device has its own "0007". */
export function shortOrderNumber(number: string): string {
  return number.replace(/-\d{8}(?=-)/, '');
}
