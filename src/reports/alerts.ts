import { getFirst, query } from '@/db/background';
import { readSettings } from '@/db/settings';
import { pathOf } from '@/lib/shell/screens';
import { formatDateTime, parseStoredTime } from '@/lib/time';
import { hasBackupPassword } from '@/services/device/backup-keys';
import { LAST_BACKUP_KEY, localDate } from '@/services/device/backup.service';
import { sumOfBills, unmadeText } from '@/lib/order/unpaid-orders';
import { listInheritedOrders } from '@/services/order/lists/open-orders';

export type AlertType = 'low_stock' | 'shift_overdue' | 'pesanan_terbuka' | 'sync_warning' | 'backup_warning';

export interface DashboardAlert {
  type: AlertType;
  message: string;
  /** Without one, the screen itself has a list of what it is about. */
  linkPath?: string;
  linkLabel: string;
}

/** How far the tablet is with the central server. */
export interface SyncFacts {
  lastSyncAt: string | null;
  /** Rows that the server doesn't have yet, by table. */
  pendingBreakdown: Readonly<Record<string, number>>;
}

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
const OVERDUE_HOURS = 12;
const SYNC_LATE_HOURS = 3;
const BACKUP_LATE_DAYS = 3;

/** What the owner should look after, in the order of the list. */
export async function collectDashboardAlerts(
  outletId: string,
  userId: string,
  /** Counts what was never sent: on a tablet that sends nothing, that is all it has ever sold. */
  readSync: () => Promise<SyncFacts>,
  now = new Date(),
): Promise<DashboardAlert[]> {
  const settings = await readSettings(['shift_overdue_hours', 'mode', LAST_BACKUP_KEY], query);
  const [stock, shift, unpaid, late, backup] = await Promise.all([
    stockAlert(outletId),
    shiftAlert(
      outletId,
      userId,
      Number.parseInt(settings.shift_overdue_hours ?? '', 10) || OVERDUE_HOURS,
      now,
    ),
    unpaidAlert(outletId),
    settings.mode === 'online' ? readSync().then((sync) => syncAlert(sync, now)) : null,
    backupAlert(settings[LAST_BACKUP_KEY] ?? '', now),
  ]);
  return [stock, shift, unpaid, late, backup].filter((alert) => alert !== null);
}

async function stockAlert(outletId: string): Promise<DashboardAlert | null> {
  const row = await getFirst<{ low: number }>(
    `SELECT COUNT(*) AS low FROM outlet_stocks AS stok JOIN inventory_materials AS bahan ON bahan.id = stok.material_id
     WHERE stok.outlet_id = ? AND stok.quantity <= bahan.min_stock`,
    [outletId],
  );
  if (!row?.low) return null;
  const message = `${row.low} bahan baku di bawah stok minimum`;
  return { type: 'low_stock', message, linkPath: pathOf('stock'), linkLabel: 'Lihat Inventori' };
}

async function shiftAlert(
  outletId: string,
  userId: string,
  hours: number,
  now: Date,
): Promise<DashboardAlert | null> {
  const open = await query<{ id: string; user_id: string; opened_at: string }>(
    "SELECT id, user_id, opened_at FROM shifts WHERE outlet_id = ? AND status = 'open'",
    [outletId],
  );
  const overdue = open
    .map((shift) => ({ ...shift, opened: parseStoredTime(shift.opened_at) }))
    .filter(({ opened }) => now.getTime() - opened.getTime() >= hours * HOUR_MS)
    .toSorted((one, other) => one.opened.getTime() - other.opened.getTime());
  const [first] = overdue;
  if (!first) return null;
  const message = `Shift belum ditutup lebih dari ${hours} jam (sejak ${formatDateTime(first.opened)})`;
  // Somebody else's drawer is closed by force, from its summary.
  const linkPath = first.user_id === userId ? pathOf('closeShift') : pathOf('shiftSummary', first.id);
  return { type: 'shift_overdue', message, linkPath, linkLabel: 'Tutup Shift' };
}

async function unpaidAlert(outletId: string): Promise<DashboardAlert | null> {
  const left = await listInheritedOrders(outletId, query);
  if (left.length === 0) return null;
  const sum = sumOfBills(left);
  const unmade = unmadeText(sum);
  const message = `${left.length} pesanan dari shift sebelumnya belum dibayar, senilai Rp ${sum.total.toLocaleString('id-ID')}${unmade ? ` (${unmade})` : ''}`;
  return { type: 'pesanan_terbuka', message, linkLabel: 'Lihat Pesanan' };
}

function syncAlert({ lastSyncAt, pendingBreakdown }: SyncFacts, now: Date): DashboardAlert | null {
  const hours = (now.getTime() - parseStoredTime(lastSyncAt ?? '').getTime()) / HOUR_MS;
  if (hours <= SYNC_LATE_HOURS) return null;
  const since = Number.isNaN(hours) ? 'belum pernah' : `${Math.round(hours)} jam lalu`;
  const { orders = 0, shifts = 0, stock_mutations: movements = 0 } = pendingBreakdown;
  const message = `Belum sync ${since}. Ada ${orders + shifts + movements} transaksi pending.`;
  return { type: 'sync_warning', message, linkPath: pathOf('connection'), linkLabel: 'Sync Sekarang' };
}

async function backupAlert(lastBackup: string, now: Date): Promise<DashboardAlert | null> {
  const alert = { type: 'backup_warning', linkPath: pathOf('backup') } as const;
  // What can't be asked counts as set: the date tells then.
  if (!(await hasBackupPassword().catch(() => true))) {
    const message = 'Backup tidak berjalan karena sandi cadangan belum disetel. Owner perlu menyetelnya.';
    return { ...alert, message, linkLabel: 'Setel Sandi' };
  }
  if (lastBackup >= localDate(new Date(now.getTime() - BACKUP_LATE_DAYS * DAY_MS))) return null;
  const days = Math.round((now.getTime() - Date.parse(lastBackup)) / DAY_MS);
  const message = `Belum backup sejak ${Number.isNaN(days) ? 'belum pernah' : `${days} hari`}. Segera backup untuk keamanan data.`;
  return { ...alert, message, linkLabel: 'Backup Sekarang' };
}
