import { expect, onTestFinished, test, vi } from 'vitest';
import { isToastShown, withdrawToast } from '@/components/ui/Toast';
import { run, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { notifySyncFinished } from '@/lib/sync-request';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { askServer } from '@/services/central/ask-server';
import { openTestDatabase } from '#test/database';
import { latePaperText, tellLatePaper } from './tell-late-paper';

test.each([
  ['it is still under way', true, 1, false],
  ['the line goes once it is there', false, 0, false],
  ['the line had just gone', false, 1, true],
])(
  'whoever was told that the kitchen has an order hears that it hasn’t only where that is so: %s',
  async (_, hasInternet, isDirty, isLate) => {
    await openTestDatabase({ sample: true });
    const settings = { device_id: 'ini', sync_server_ready: '1', mode: 'online' };
    await runBatch(Object.entries(settings).map(([key, value]) => settingUpsertStatement(key, value)));
    await run("UPDATE outlets SET kot_pencetak_tablet = 'lain'");
    await run(
      `INSERT INTO orders (id, outlet_id, local_order_number, order_type, is_dirty)
       SELECT 'nota', id, '1', 'takeaway', ? FROM outlets`,
      [isDirty],
    );
    vi.stubGlobal('navigator', { onLine: true });
    vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw));
    vi.stubGlobal('cancelAnimationFrame', clearTimeout);
    vi.stubGlobal('fetch', async () => {
      if (!hasInternet) throw new TypeError();
      return new Response();
    });
    onTestFinished(() => {
      // It would end by itself amid another test, which draws nothing.
      withdrawToast(latePaperText('Ratna'));
      vi.unstubAllGlobals();
    });
    tellLatePaper('nota', 'Ratna');
    await askServer({
      path: '/api/v1/mobile/versi-terbaru',
      as: { base: ALAMAT_SERVER_BAWAAN },
      limitMs: 1000,
    });
    notifySyncFinished();
    const isTold = () => isToastShown(latePaperText('Ratna'));
    if (isLate) return expect.poll(isTold, { timeout: 5000 }).toBe(true);
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(isTold()).toBe(false);
  },
);
