import { beforeEach, expect, test } from 'vitest';
import { logAction } from '@/db/audit';
import { run } from '@/db/database';
import { addAccount } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { exportAuditLog, readAuditPage } from './audit-log';

const request = { outletId: 'o', fromIso: '2026-12-01T00:00:00.000Z', toIso: '2026-12-31T00:00:00.000Z' };

beforeEach(async () => {
  await openTestDatabase();
  await run(`INSERT INTO outlets (id, name, riwayat_per_shift) VALUES ('o', 'Warung', 1)`);
  await addAccount({ id: 'ibu', role: 'owner' });
  await addAccount({ id: 'ani', role: 'cashier', rights: ['can_view_audit_log', 'can_export_csv'] });
  await addAccount({ id: 'budi', role: 'cashier', rights: ['can_export_csv'] });
  await run(`INSERT INTO audit_log (id, category, action, user_id, detail, created_at) VALUES
    ('1', 'auth', 'lock', 'ibu', NULL, '2026-12-01T00:00:00.000Z'),
    ('2', 'order', 'void', 'ani', '{"alasan":"salah, ketik"}', '2026-12-02T00:00:00.000Z'),
    ('3', 'auth', 'lock', 'ibu', NULL, '2026-12-31T00:00:00.000Z')`);
});

test('a confined cashier reads and exports the own entries only, whatever the screen asks', async () => {
  const asked = { ...request, userId: 'ibu' };
  expect(await readAuditPage({ ...asked, viewerId: 'ani', page: 0 })).toMatchObject({
    total: 1,
    rows: [{ id: '2' }],
  });
  expect(await exportAuditLog({ ...request, viewerId: 'ani' })).toBe(
    'timestamp,category,action,user,target_type,target_id,detail\n' +
      '2026-12-02T00:00:00.000Z,order,void,,,,"{""alasan"":""salah, ketik""}"\n',
  );
  expect(await readAuditPage({ ...asked, viewerId: 'ibu', page: 0 })).toMatchObject({ total: 2 });
  await run('UPDATE outlets SET riwayat_per_shift = 0');
  expect(await readAuditPage({ ...request, viewerId: 'ani', page: 0 })).toMatchObject({ total: 3 });
});

test('of pages that are gone meanwhile, the last one that is left is shown', async () => {
  const asked = { ...request, viewerId: 'ibu' };
  expect(await readAuditPage({ ...asked, page: 2 })).toEqual(await readAuditPage({ ...asked, page: 0 }));
});

test('a category shows and exports what belongs to it, as it was written', async () => {
  await logAction({ category: 'laci', action: 'buka', userId: 'ibu' });
  const asked = { ...request, toIso: '9999', viewerId: 'ibu' };
  const found = async (category?: string) =>
    (await readAuditPage({ ...asked, category, page: 0 })).rows.map((row) => row.action);
  expect([await found('laci'), await found('order'), await found('menu')]).toEqual([['buka'], ['void'], []]);
  expect(await found()).toHaveLength(4);
  expect(await exportAuditLog({ ...asked, category: 'laci' })).toMatch(
    /^timestamp.*\n\S+,laci,buka,ibu,,,\n$/,
  );
});

test('entries made since a drawer was opened stay hidden from those who will count it', async () => {
  await run(`UPDATE outlets SET riwayat_per_shift = 0`);
  await run(`INSERT INTO shifts (id, outlet_id, user_id, status, opened_at)
    VALUES ('s', 'o', 'ani', 'open', '2026-12-02T00:00:00.000Z')`);
  const seenBy = async (viewerId: string) =>
    (await readAuditPage({ ...request, viewerId, page: 0 })).rows.map(({ id }) => id);
  expect(await seenBy('ani')).toEqual(['1']);
  expect(await seenBy('ibu')).toEqual(['3', '2', '1']);
  await run('UPDATE outlets SET hitung_buta = 0');
  expect(await seenBy('ani')).toEqual(['3', '2', '1']);
});

test('whoever lacks the right reads and exports nothing', async () => {
  await expect(readAuditPage({ ...request, viewerId: 'budi', page: 0 })).rejects.toThrow('tidak berhak');
  await expect(exportAuditLog({ ...request, viewerId: 'budi' })).rejects.toThrow('tidak berhak');
});

test('a day among a hundred thousand entries costs a day, also for one person', async () => {
  await run(`WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 100000)
    INSERT INTO audit_log (id, category, action, user_id, created_at)
    SELECT 'n' || i, 'order', 'x', 'ani', strftime('%Y-%m-%dT%H:%M:%fZ', 1764547200 + i * 20, 'unixepoch') FROM n`);
  const timeFrom = async (fromIso: string) => {
    const start = performance.now();
    await readAuditPage({ ...request, fromIso, userId: 'ani', viewerId: 'ibu', page: 0 });
    return performance.now() - start;
  };
  // The quickest of both in turn: a busy machine must not fail this.
  let [everything, day] = [Infinity, Infinity];
  for (let turn = 0; turn < 8; turn += 1) {
    everything = Math.min(everything, await timeFrom('2025-12-01'));
    day = Math.min(day, await timeFrom('2025-12-23'));
  }
  expect(day).toBeLessThan(everything / 3);
});
