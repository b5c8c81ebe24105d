import { runBatch } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { textOf } from '@/lib/parse-object';
import { resolvePulledUserEmails, type ReleasedEmail } from '@/services/accounts/email-akun';
import type { PulledColumns } from '@/sync/ground/pulled-columns';
import { tagPullStatement, type PulledRow, type PullStatement } from '@/sync/ground/statement';
import { buildUpsert, ifClean } from '@/sync/ground/upsert';

export const userUnitKey = (id: unknown) => `users:${textOf(id)}`;

/** Accounts change places with each other's e-mail, so all releases come before the first new row. */
export async function accountStatements(
  columns: PulledColumns,
  users: readonly PulledRow[],
  permissions: readonly PulledRow[],
  isDirty: (table: string, row: PulledRow) => boolean,
): Promise<{ statements: PullStatement[]; dilepas: ReleasedEmail[] }> {
  if (users.length > 0) await runBatch([closeRefusedAccounts]);
  const clean = users.filter((user) => !isDirty('users', user));
  const { baris, sebelum, dilepas } = await resolvePulledUserEmails(
    clean.map((user): PulledRow & { id: string } => ({ ...user, id: textOf(user.id) })),
  );
  if (dilepas.length > 0) {
    console.info(
      '[sync] akun pusat masuk tanpa email karena emailnya dipegang akun lain di perangkat ini',
      dilepas.map(({ id, pemegang }) => ({ id, pemegang })),
    );
  }
  const tagged = (row: PulledRow, built: BatchStatement) =>
    tagPullStatement(built, 'users', row, userUnitKey(row.id));
  return {
    statements: [
      ...sebelum,
      ...baris
        .filter((user) => typeof user.sidik_sandi === 'string')
        .map((user) => tagged(user, forgetOldPassword(user))),
      ...baris.map((user) =>
        tagged(
          user,
          buildUpsert(columns, 'users', user, {
            overrides: { dikenal_pusat: 1 },
            updateCondition: ifClean('users'),
          }),
        ),
      ),
      ...users.map(({ id }) => ({
        statement: 'UPDATE users SET dikenal_pusat = 1 WHERE id = ? AND dikenal_pusat <> 1',
        values: [textOf(id)],
        unit: `${userUnitKey(id)}:dikenal`,
      })),
      ...permissions
        .filter((row) => !isDirty('user_permissions', row))
        .map((row) =>
          tagPullStatement(
            buildUpsert(columns, 'user_permissions', row, { updateCondition: ifClean('user_permissions') }),
            'user_permissions',
            row,
            userUnitKey(row.user_id),
          ),
        ),
    ],
    dilepas,
  };
}

/**
 * They aren't swept, since what they have sold names them. Their e-mail is free for the one that the dashboard has.
 * Owners stay: nobody else might get in.
 */
const closeRefusedAccounts: BatchStatement = {
  statement: `UPDATE users SET is_active = 0, email = NULL
    WHERE is_active = 1 AND role <> 'owner' AND ${ifClean('users')} AND dikenal_pusat = 0
      AND id IN (SELECT baris_id FROM usulan_tertunda WHERE tabel = 'users' AND status = 'ditolak')`,
};

/** The password was changed on the dashboard: the one that the tablet keeps no longer opens anything. */
function forgetOldPassword({ id, sidik_sandi }: PulledRow): BatchStatement {
  return {
    statement: `UPDATE users SET password_hash = NULL WHERE id = ? AND sidik_sandi <> ? AND ${ifClean('users')}`,
    values: [textOf(id), textOf(sidik_sandi)],
  };
}
