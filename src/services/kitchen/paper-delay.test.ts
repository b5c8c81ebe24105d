import { expect, onTestFinished, test, vi } from 'vitest';
import { execute, runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { printedDishId } from '@/lib/order/printed-dish';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { savePrinterConfig } from '@/printing/printer-configs';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { askServer } from '@/services/central/ask-server';
import { openTestDatabase } from '#test/database';
import { findPaperDelay } from './paper-delay';

test.each<
  [
    string,
    {
      printer?: boolean;
      mode?: string;
      named?: string;
      dish?: string;
      onLine?: boolean;
      hasInternet?: boolean;
    },
    string | null,
  ]
>([
  ['which cooks from the screen', { dish: newId() }, null],
  ['where another tablet prints only its own orders', {}, 'pencetak'],
  ['where this tablet has a printer', { printer: true }, null],
  ['that works without a server', { mode: 'offline' }, null],
  ['where another tablet prints for all', { named: 'lain' }, null],
  ['where that one can’t be reached', { named: 'lain', onLine: false }, 'sambungan'],
  ['where only the Wi-Fi works', { named: 'lain', hasInternet: false }, 'sambungan'],
  ['where this tablet is named, and has no printer any more', { named: 'ini' }, 'pencetak'],
])('in an outlet %s, what keeps the kitchen’s paper is known', async (_, facts, delay) => {
  const { printer, mode = 'online', named = '', dish = printedDishId(newId()) } = facts;
  const { onLine = true, hasInternet = true } = facts;
  vi.stubGlobal('navigator', { onLine });
  const answer = () => (hasInternet ? Promise.resolve(new Response()) : Promise.reject(new TypeError()));
  vi.stubGlobal('fetch', answer);
  onTestFinished(() => void vi.unstubAllGlobals());
  await openTestDatabase({ sample: true });
  const settings = { device_id: 'ini', sync_server_ready: '1', mode };
  await runBatch(Object.entries(settings).map(([key, value]) => settingUpsertStatement(key, value)));
  await execute(`UPDATE outlets SET kot_pencetak_tablet = '${named}';
    INSERT INTO orders (id, local_order_number, order_type, status, owner_device_id, created_at)
      VALUES ('nota', 'K2-1', 'takeaway', 'open', 'lain', '${nowIso()}');
    INSERT INTO order_items (id, order_id, name, quantity, unit_price, subtotal)
      VALUES ('${dish}', 'nota', 'Teh', 1, 5000, 5000)`);
  await askServer({
    path: '/api/v1/mobile/versi-terbaru',
    as: { base: ALAMAT_SERVER_BAWAAN },
    limitMs: 1000,
  });
  if (printer) await savePrinterConfig({ type: 'dapur', device_id: 'dapur' });
  expect(await findPaperDelay()).toBe(delay);
});
