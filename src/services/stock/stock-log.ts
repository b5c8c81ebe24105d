import { logAction } from '@/db/audit';

/** Notes a change of a material or a supplier that is already stored. */
export function logStockChange(
  action: string,
  userId: string,
  targetId: string,
  detail?: Record<string, unknown>,
): void {
  void logAction({ category: 'stock', action, userId, targetId, detail });
}
