import { isOwnerOrManager, type Role } from '@/lib/people/hak-akses';

export const MASKED_AMOUNT_TEXT = '••••••';

export interface OpenDrawer {
  id: string;
  opened_at: string;
}

/** Who counts a drawer must not see what should be in it. */
export function maySeeDrawerAmounts(shiftStatus: string | null, role: Role | null, isBlind = true): boolean {
  return !isBlind || shiftStatus !== 'open' || isOwnerOrManager(role);
}

export function cutRangeAtOpenDrawer(
  rangeEnd: string,
  earliest: string | null,
  showAll: boolean,
): { to: string; isCut: boolean } {
  if (showAll || earliest === null) return { to: rangeEnd, isCut: false };
  const opened = Date.parse(earliest);
  // A time that can't be read hides everything.
  if (Number.isNaN(opened)) return { to: new Date(0).toISOString(), isCut: true };
  const limit = opened - 1;
  if (Date.parse(rangeEnd) <= limit) return { to: rangeEnd, isCut: false };
  return { to: new Date(limit).toISOString(), isCut: true };
}

/** Whether the order's amounts would tell what is in a drawer that is still to be counted. */
export function isOrderInOpenDrawer(
  order: { shift_id: string | null; shift_id_asal: string | null; created_at: string | null },
  drawers: readonly OpenDrawer[] | null,
): boolean {
  if (drawers === null) return true;
  if (drawers.length === 0) return false;
  if (drawers.some(({ id }) => id === (order.shift_id ?? order.shift_id_asal))) return true;
  const opened = Math.min(...drawers.map(({ opened_at }) => Date.parse(opened_at)));
  const created = Date.parse(order.created_at ?? '');
  return Number.isNaN(opened) || Number.isNaN(created) || created >= opened;
}
