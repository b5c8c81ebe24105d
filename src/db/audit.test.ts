import { beforeEach, expect, test, vi } from 'vitest';
import { openTestDatabase } from '#test/database';
import { approvalBy } from '#test/accounts';
import { auditPeople } from '@/lib/audit-labels';
import { auditStatement, listAuditLogOfTarget, logAction, type AuditEntry } from './audit';
import { query, run, runBatch } from './database';

beforeEach(async () => {
  await openTestDatabase();
  await run(`INSERT INTO users (id, name, email, role) VALUES ('ani', 'Ani', 'ani@x.id', 'owner')`);
});

const entry: AuditEntry = { category: 'order', action: 'refund', userId: 'ani' };
const entries = () => query('SELECT user_name, detail, amount_before, amount_after, is_dirty FROM audit_log');

test('an action is recorded with the name of its time', async () => {
  await logAction({ ...entry, userName: 'Ani yang dulu', detail: {} });
  await logAction({ ...entry, detail: { alasan: 'tumpah' } });
  const common = { amount_before: null, amount_after: null, is_dirty: 1 };
  expect(await entries()).toEqual([
    { user_name: 'Ani yang dulu', detail: null, ...common },
    { user_name: 'Ani', detail: '{"alasan":"tumpah"}', ...common },
  ]);
});

test('a record that fails never disturbs the action', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  await logAction({ ...entry, userId: 'tidak ada' });
  expect(await entries()).toEqual([]);
  expect(warned.mock.calls[0]?.[0]).toMatch(/^\[audit\] logAction gagal/);
});

test('the trace of a money change is stored with it or not at all', async () => {
  const trace = auditStatement({ ...entry, targetId: 'o1', amountBefore: 50000, amountAfter: 0 });
  await expect(runBatch([trace, { statement: 'UPDATE tidak_ada SET x = 1', values: [] }])).rejects.toThrow();
  expect(await entries()).toEqual([]);
  await runBatch([trace]);
  expect(await entries()).toEqual([
    { user_name: 'Ani', detail: null, amount_before: 50000, amount_after: 0, is_dirty: 1 },
  ]);
});

test('who has allowed what somebody else did is named beside them', async () => {
  await run(`INSERT INTO users (id, name, email, role) VALUES ('sari', 'Sari', 'sari@x.id', 'cashier')`);
  const approvedBy = approvalBy('ani');
  const named: string[] = [];
  for (const userId of ['sari', 'ani']) {
    await runBatch([auditStatement({ ...entry, userId, approvedBy, targetId: userId })]);
    named.push(...(await listAuditLogOfTarget(userId)).map(auditPeople));
  }
  expect(named).toEqual(['Sari, disetujui Ani', 'Ani']);
});
