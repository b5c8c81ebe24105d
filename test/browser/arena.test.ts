import { expect, onTestFinished, test } from 'vitest';
import { startCentralServer } from '#test/central-server/server';
import { SCREENS, WITH_DATABASE } from './app';
import { addFirstItem, openShift } from './business';
import { openBusiness } from './for-test';
import { joinServer, shareMasters } from './linked-tablet';

const HOUR_MS = 3_600_000;
const GAMES = '/api/v1/mobile/sync/arena/meja';

test('guests play by the minute and for a package, eat meanwhile, and pay each once', async () => {
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  const { hall } = server.business;
  hall.tariffs = [{ name: '', perHour: 30_000 }];
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await page.evaluate(() => appDatabase.run('UPDATE outlets SET tagih_hanya_dibuat = 0'));
  await shareMasters(page, server);
  await joinServer(page, server);
  const sheet = page.getByRole('dialog');
  const openHall = () => page.evaluate(() => (location.hash = '/kasir/arena'));
  const startAt = async (unit: string, guest: string) => {
    await page.getByRole('button', { name: `${unit}, Tersedia` }).click();
    await sheet.getByLabel('Nama tamu').fill(guest);
    await page.keyboard.press('Enter');
    await page.keyboard.type('0812 3456 7890');
    // How they play is still to be chosen.
    await page.keyboard.press('Enter');
  };

  // An answer that makes no sense costs one visit.
  const unit = [{ unit: { id: 'tanpa-nama' } }];
  const peta = { unit, tarif_saat_ini: 30_000, sekarang: new Date().toISOString() };
  void server.disturb(`${GAMES}/peta`, { body: { data: { peta } } });
  await openHall();
  await page.getByText('Layar ini tidak bisa dibuka').waitFor();
  await page.evaluate(() => (location.hash = '/beranda'));
  await page.getByText('Layar ini tidak bisa dibuka').waitFor({ state: 'detached' });
  await openHall();
  await startAt('Meja 1', 'Andi');
  await sheet.getByRole('button', { name: 'Mulai Main' }).click();
  await page.getByRole('button', { name: 'Meja 1, Main' }).click();
  await page.getByRole('button', { name: 'Tambah pesanan' }).click();
  await page.getByText('Menambah ke bill').waitFor();
  await addFirstItem(page);
  await page.getByRole('button', { name: /^Kirim ke/ }).click();
  await page.getByText(/^1 menu untuk Meja 1 · Andi masuk/).waitFor();

  // A package is paid before the game, and nothing is left of it at its end.
  await startAt('Meja 2', 'Sari');
  await sheet.getByRole('radio', { name: /^Paket Hitung/ }).click();
  await sheet.getByRole('button', { name: /^Mulai Main Paket 1 jam · Rp\s28\.000/ }).click();
  await page.getByText(/^Sewa Meja 2 \(/).waitFor();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.getByRole('button', { name: 'Transaksi baru' }).click();
  await openHall();

  const game = hall.games.find(({ guest }) => guest.name === 'Andi')!;
  game.start = new Date(Date.now() - HOUR_MS).toISOString();
  await page.getByRole('button', { name: 'Meja 1, Main' }).click();
  // On a phone the bill comes before the menu, which says whose it is.
  await page.setViewportSize(SCREENS.phone);
  const unpaid = page.getByText(/yang belum dibayar/);
  const told = await unpaid.innerText();
  await page.evaluate(noteUnpaid);
  await page.getByRole('button', { name: /^Selesai dan Tagih/ }).click();
  await page.getByText(/^Sewa Meja 1 \(/).waitFor();
  expect(await page.evaluate(() => unpaidTold)).toEqual([told]);
  await page.getByRole('tab', { name: 'Menu' }).click();
  await page.getByText('Bill Andi terbuka').waitFor();
  const bill = await page.evaluate(
    (id) =>
      appDatabase.query<{ status: string; lines: number; rent: number }>(
        `SELECT o.status, COUNT(*) AS lines, SUM(CASE WHEN line.name = 'Sewa Meja 1' THEN line.subtotal END) AS rent
         FROM orders AS o JOIN order_items AS line ON line.order_id = o.id
         WHERE o.arena_sesi_id = ? AND o.status <> 'cancelled' GROUP BY o.id`,
        [id],
      ),
    game.id,
  );
  expect(bill).toEqual([{ status: 'open', lines: 2, rent: 30_000 }]);
  expect(hall.games.map(({ status }) => status)).toEqual(['selesai', 'main']);

  // Its answer gets lost, and the hall can't be read: the overtime's bill is here first, and counts once.
  const late = hall.games[1]!;
  late.start = new Date(Date.now() - 2 * HOUR_MS).toISOString();
  await openHall();
  await page.getByRole('button', { name: 'Meja 2, ' }).click();
  await page.getByRole('button', { name: 'Batalkan' }).click();
  await page.getByText('Batal tidak mengembalikan uang paket').waitFor();
  await page.evaluate(noteUnpaid);
  void server.disturb(`${GAMES}/sesi/${late.id}/selesai`, 'answer lost');
  let isCutOff = true;
  const cutOff = async () => {
    while (isCutOff) await server.disturb(`${GAMES}/peta`, 'lost');
  };
  void cutOff();
  await page.getByRole('button', { name: /^Selesai dan Tagih/ }).click();
  await page.getByText(/butuh internet/).waitFor();
  const isBilled = (id: string) =>
    appDatabase
      .query("SELECT id FROM orders WHERE arena_sesi_id = ? AND status = 'open'", [id])
      .then((bills) => bills.length > 0);
  await page.waitForFunction(isBilled, late.id);
  // Screens hear of it at the end of the sync.
  await page.waitForTimeout(1000);
  await page.getByRole('button', { name: /^Selesai dan Tagih/ }).click();
  await page.getByText('Sesi ini sudah tidak berjalan.').waitFor();
  expect(await page.evaluate(() => unpaidTold)).toEqual([]);
  isCutOff = false;
});

declare global {
  var unpaidTold: string[];
}

/** Runs in the browser: whatever the game's screen says until it gives way to the bill. */
function noteUnpaid(): void {
  globalThis.unpaidTold = [];
  const note = () => {
    const text = [...document.querySelectorAll('p')].find((one) =>
      one.textContent.includes('yang belum dibayar'),
    );
    if (text && unpaidTold.at(-1) !== text.textContent) unpaidTold.push(text.textContent);
  };
  note();
  new MutationObserver(note).observe(document.body, { subtree: true, childList: true, characterData: true });
}
