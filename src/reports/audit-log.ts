import {
  AUDIT_CATEGORIES,
  exportAuditLogCsv,
  listAuditLog,
  type AuditFilter,
  type ReadEntry,
} from '@/db/audit';
import { getFirst } from '@/db/database';
import { muatPelakuStaf, requireRight } from '@/services/accounts/rights/person';
import { cutRangeAtOpenDrawer } from '@/lib/cash/blind-count';
import {
  canExportData,
  holdsPermission,
  isOwnerOrManager,
  PESAN_TANPA_HAK_EKSPOR,
} from '@/lib/people/hak-akses';
import { earliestOpenDrawerTime, isBlindCountOn } from '@/services/cash/open-drawers.service';

const AUDIT_PAGE_SIZE = 50;
export const AUDIT_CATEGORY_CHOICES: readonly string[] = AUDIT_CATEGORIES;

export interface AuditRequest extends AuditFilter {
  /** Who reads: some see only their own entries. */
  viewerId: string;
  outletId: string;
}

/** Where fewer entries are left than there were, the last page that there is. */
export async function readAuditPage({
  page,
  ...request
}: AuditRequest & { page: number }): Promise<{ rows: ReadEntry[]; total: number }> {
  const filter = await allowedFilter(request);
  const read = (wanted: number) =>
    listAuditLog({ ...filter, limit: AUDIT_PAGE_SIZE, offset: wanted * AUDIT_PAGE_SIZE });
  const found = await read(page);
  return found.rows.length > 0 || page === 0 ? found : read(countAuditPages(found.total) - 1);
}

export function countAuditPages(total: number): number {
  return Math.max(1, Math.ceil(total / AUDIT_PAGE_SIZE));
}

/** Every matching entry as CSV text, not only the page that is shown. */
export async function exportAuditLog(request: AuditRequest): Promise<string> {
  await requireRight(request.viewerId, canExportData, PESAN_TANPA_HAK_EKSPOR);
  return exportAuditLogCsv(await allowedFilter(request));
}

/** Whether the outlet shows cashiers and waiters only what they did themselves. */
export async function isHistoryPerShift(outletId: string): Promise<boolean> {
  const outlet = await getFirst<{ riwayat_per_shift: unknown }>(
    'SELECT riwayat_per_shift FROM outlets WHERE id = ?',
    [outletId],
  );
  return Number(outlet?.riwayat_per_shift) === 1;
}

/** Decided here as well as on the screen, which may not know the outlet's rules or its drawers yet. */
async function allowedFilter({ viewerId, outletId, ...filter }: AuditRequest): Promise<AuditFilter> {
  const viewer = await muatPelakuStaf(viewerId);
  if (!viewer || !holdsPermission(viewer, viewer.permissions, 'can_view_audit_log')) {
    throw new Error('Anda tidak berhak melihat log aktivitas. Minta owner membukanya di menu Karyawan.');
  }
  if (isOwnerOrManager(viewer.role)) return filter;
  const [confined, blind, drawerOpened] = await Promise.all([
    isHistoryPerShift(outletId),
    isBlindCountOn(outletId),
    earliestOpenDrawerTime(outletId),
  ]);
  const { to } = cutRangeAtOpenDrawer(filter.toIso, drawerOpened, !blind);
  return { ...filter, toIso: to, ...(confined && { userId: viewerId }) };
}
