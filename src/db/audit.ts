import type { Approval } from '@/lib/people/approval';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { getFirst, query, run, type BatchStatement, type SqlValue } from './database';
import type { Tables } from './rows';

export const AUDIT_CATEGORIES = [
  'auth',
  'menu',
  'order',
  'discount',
  'shift',
  'stock',
  'sync',
  'setting',
  'expense',
  'laci',
] as const;
export type AuditCategory = (typeof AUDIT_CATEGORIES)[number];

export interface AuditEntry {
  category: AuditCategory;
  action: string;
  userId: string | null;
  /** Read by `logAction` only; otherwise the name is looked up. */
  userName?: string | null;
  targetId?: string | null;
  targetType?: string | null;
  detail?: Record<string, unknown>;
  approvedBy?: Approval | null;
  shiftId?: string | null;
  deviceCode?: string | null;
  /** Amounts are read by `auditStatement` only. */
  amountBefore?: number | null;
  amountAfter?: number | null;
}

export interface AuditFilter {
  fromIso: string;
  toIso: string;
  category?: string;
  userId?: string;
}

/** An entry as people read it. */
export type ReadEntry = Tables['audit_log'] & {
  /** Whose PIN has allowed it; null where nobody else had to. */
  approver_name: string | null;
};

const ENTRIES_SQL = `SELECT *, (SELECT name FROM users WHERE id = approved_by AND approved_by IS NOT user_id)
  AS approver_name FROM audit_log`;

/** Records an action that is already done. A failure here must not undo or interrupt that action. */
export async function logAction(entry: AuditEntry): Promise<void> {
  try {
    const { statement, values } = entryStatement(entry, entry.userName ?? null);
    await run(statement, values);
  } catch (error) {
    console.warn('[audit] logAction gagal — diabaikan, transaksi utama tetap jalan:', error);
  }
}

/** The entry as part of the change that it records: both are stored or neither. */
export function auditStatement(entry: AuditEntry & { targetId: string }): BatchStatement {
  return entryStatement(entry, null, entry.amountBefore, entry.amountAfter);
}

export async function listAuditLog({
  limit = 100,
  offset = 0,
  ...filter
}: AuditFilter & { limit?: number; offset?: number }): Promise<{
  rows: ReadEntry[];
  total: number;
}> {
  const [where, values] = auditFilterClause(filter);
  const rows = await query<ReadEntry>(
    `${ENTRIES_SQL} WHERE ${where} ORDER BY created_at DESC LIMIT ? OFFSET ?`,
    [...values, limit, offset],
  );
  const counted = await getFirst<{ n: number }>(`SELECT COUNT(*) AS n FROM audit_log WHERE ${where}`, values);
  return { rows, total: counted?.n ?? 0 };
}

export async function exportAuditLogCsv(filter: AuditFilter): Promise<string> {
  const [where, values] = auditFilterClause(filter);
  const columns = ['timestamp', 'category', 'action', 'user', 'target_type', 'target_id', 'detail'];
  const rows = await query(
    `SELECT created_at AS timestamp, category, action, user_name AS user, target_type, target_id, detail
     FROM audit_log WHERE ${where} ORDER BY created_at DESC`,
    values,
  );
  // The entrance of the app waits for all that stands above.
  const { toCsv } = await import('@/lib/csv');
  return toCsv(rows, columns);
}

export function listAuditLogOfTarget(targetId: string, limit = 50): Promise<ReadEntry[]> {
  return query(`${ENTRIES_SQL} WHERE target_id = ? ORDER BY created_at DESC LIMIT ?`, [targetId, limit]);
}

function entryStatement(
  entry: AuditEntry,
  userName: string | null,
  amountBefore: number | null = null,
  amountAfter: number | null = null,
): BatchStatement {
  const detail = entry.detail && Object.keys(entry.detail).length > 0 ? JSON.stringify(entry.detail) : null;
  return {
    statement: `INSERT INTO audit_log (
        id, category, action, user_id, user_name, target_id, target_type, detail, approved_by, shift_id,
        device_code, amount_before, amount_after, created_at
      ) VALUES (?, ?, ?, ?, COALESCE(?, (SELECT name FROM users WHERE id = ?)), ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    values: [
      newId(),
      entry.category,
      entry.action,
      entry.userId,
      userName,
      entry.userId,
      entry.targetId ?? null,
      entry.targetType ?? null,
      detail,
      entry.approvedBy ?? null,
      entry.shiftId ?? null,
      entry.deviceCode ?? null,
      amountBefore,
      amountAfter,
      nowIso(),
    ],
  };
}

function auditFilterClause({ fromIso, toIso, category, userId }: AuditFilter): [string, SqlValue[]] {
  const parts: [string, SqlValue][] = [
    ['created_at >= ?', fromIso],
    ['created_at <= ?', toIso],
  ];
  // The plus keeps SQLite on the index of the dates: people look at days, and those are few.
  if (category) parts.push(['+category = ?', category]);
  if (userId) parts.push(['+user_id = ?', userId]);
  return [parts.map(([part]) => part).join(' AND '), parts.map(([, value]) => value)];
}
