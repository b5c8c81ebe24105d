import { expect, onTestFinished, test } from 'vitest';
import { payAsGuest } from '#test/central-server/guest-payments';
import { startCentralServer } from '#test/central-server/server';
import { WITH_DATABASE } from './app';
import { addFirstItem, buyerName, openShift, OWNER_PIN, tapPin } from './business';
import { openBusiness } from './for-test';
import { linkTablet, reachServer } from './linked-tablet';

test('a guest who has paid from the phone comes up on the screen, and a tap settles the bill', async () => {
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await addFirstItem(page);
  await page.getByLabel('Mode order').selectOption('takeaway');
  await (await buyerName(page)).fill('Ratna');
  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  await page.getByText('Pesanan atas nama Ratna tersimpan').waitFor();
  const [bill] = await page.evaluate(async () => {
    await appDatabase.run('UPDATE outlets SET tagih_hanya_dibuat = 0');
    return appDatabase.query<{ id: string; total: number; outlet_id: string }>(
      'SELECT id, total, outlet_id FROM orders',
    );
  });

  const { id, total, outlet_id } = bill!;
  const payment = payAsGuest(server.business, { nota: [id], nominal: total, nama: 'Ratna' });
  await reachServer(page, server);
  const tablet = { device_id: 'perangkat-1', device_code: 'K1', outlet_id };
  await linkTablet(page, { sync_server_ready: '1', mode: 'online', ...tablet });
  await page.reload();
  await tapPin(page, OWNER_PIN);
  const card = page.getByRole('alert', { name: 'Pembayaran tamu' });
  await card.getByRole('heading', { name: /^Ratna sudah bayar QRIS/ }).waitFor();
  await card.getByRole('button', { name: 'Terima' }).click();
  await page.getByText(/^Bill T-182 lunas QRIS/).waitFor();
  await card.waitFor({ state: 'detached' });
  expect(payment).toMatchObject({ hasil: 'diterima', order_id: id });
});
