import { query, type Query } from '@/db/database';
import type { Voucher } from './promo-period';

export function listActiveVouchers(read: Query = query): Promise<Voucher[]> {
  return read('SELECT * FROM vouchers WHERE is_active = 1 ORDER BY rowid');
}
