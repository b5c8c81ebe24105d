import { logAction } from '@/db/audit';

/** Notes a change that is already stored. */
export function logMenuChange(action: string, userId: string, targetId: string, data?: object): void {
  void logAction({
    category: 'menu',
    action,
    userId,
    targetId,
    detail: data && { data: JSON.stringify(data) },
  });
}
