import type { Locator, Page, Route } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { newId } from '@/lib/uuid';
import { startCentralServer } from '#test/central-server/server';
import { clickTwice, WITH_DATABASE } from './app';
import {
  addFirstItem,
  buyerName,
  openShift,
  OWNER_PIN,
  payLater,
  photographPayment,
  tapPin,
} from './business';
import { openBusiness } from './for-test';
import { connectByCode, joinServer, SERVER_PIN, shareMasters } from './linked-tablet';

test('two guests who sit apart pay together: their bills are found, joined and paid as one', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  // Whatever the kitchen has made, so that the bills show at once.
  await page.evaluate(() => appDatabase.run('UPDATE outlets SET tagih_hanya_dibuat = 0'));
  for (const name of ['Ratna', 'Hendra']) {
    await addFirstItem(page);
    await page.getByLabel('Mode order').selectOption('takeaway');
    await (await buyerName(page)).fill(name);
    await page.getByRole('button', { name: 'Bayar Nanti' }).click();
    await page.getByText(`Pesanan atas nama ${name} tersimpan`).waitFor();
  }
  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  await page.getByRole('article', { name: 'Ratna' }).waitFor();
  await page.getByLabel('Cari kode, nama, nomor atau meja').fill('hendr');
  await page.getByRole('article', { name: 'Ratna' }).waitFor({ state: 'detached' });

  await page.getByRole('button', { name: 'Pilihan lain untuk Hendra' }).click();
  await page.getByRole('menuitem', { name: 'Gabung ke bill lain…' }).click();
  // A slow second tap on the bill doesn't join them yet.
  const ratnas = page.getByRole('dialog').getByText('Ratna');
  await clickTwice(page, ratnas, ['[role="dialog"] footer button']);
  await page.getByRole('button', { name: 'Gabungkan' }).click();
  await page.getByText('Bill Hendra masuk ke Ratna.').waitFor();
  await page.getByLabel('Cari kode, nama, nomor atau meja').fill('');

  await page.getByRole('article', { name: 'Ratna' }).getByRole('button', { name: 'Bayar' }).click();
  await page.getByText('Masih ada menu yang belum dibuat').waitFor();
  await page.getByRole('button', { name: 'Tandai semua sudah dibuat' }).click();
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.locator('[data-uji="lunas"]').waitFor();
  const orders = await page.evaluate(() =>
    appDatabase.query('SELECT status, COUNT(*) AS jumlah FROM orders GROUP BY status ORDER BY status'),
  );
  expect(orders).toEqual([
    { status: 'cancelled', jumlah: 1 },
    { status: 'paid', jumlah: 1 },
  ]);
});

test('a bill whose exact money is tapped again while it is being stored isn’t called unpaid', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await page.evaluate(() => appDatabase.run('UPDATE outlets SET tagih_hanya_dibuat = 0'));
  await addFirstItem(page);
  await payLater(page, { name: 'Ratna' });
  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  await page.getByRole('article', { name: 'Ratna' }).getByRole('button', { name: 'Bayar' }).click();
  await page.getByRole('button', { name: 'Sudah dibuat' }).click();
  await page.locator('[data-uji="uang-pas"]:enabled').waitFor();
  const wasCalledUnpaid = page.evaluate(async () => {
    const exactMoney = () => document.querySelector<HTMLElement>('[data-uji="uang-pas"]');
    const later = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
    await new Promise((resolve) => exactMoney()!.addEventListener('click', resolve, { once: true }));
    // Somebody taps on until there is an answer.
    for (; exactMoney(); await later(0)) exactMoney()!.click();
    await later(500);
    return document.body.innerText.includes('Belum dibayar');
  });
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.locator('[data-uji="lunas"]').waitFor();
  expect(await wasCalledUnpaid).toBe(false);
});

test('a guest whose dishes nobody has marked as made is found, and the cashier led to where that is done', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await addFirstItem(page);
  await page.getByLabel('Mode order').selectOption('takeaway');
  await (await buyerName(page)).fill('Ratna');
  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  await page.getByText(/Pesanan atas nama Ratna tersimpan/).waitFor();
  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  const search = page.getByLabel('Cari kode, nama, nomor atau meja');
  const found = page.locator('section', { hasText: 'Menunggu dibuat di' });
  await search.fill('hendra');
  await page.getByText('Tidak ada bill yang cocok.').waitFor();
  await search.fill('ratna');
  await found.getByText(/1 menu belum dibuat/).waitFor();
  await page.getByText('Tidak ada bill yang cocok.').waitFor({ state: 'detached' });

  // The counter's list of bills that have waited for long leads there, too.
  await page.evaluate(() => appDatabase.run("UPDATE orders SET created_at = '2026-05-01T05:00:00.000Z'"));
  await page.evaluate(() => (location.hash = '/pos'));
  await page.getByRole('button', { name: /1 pesanan belum dibayar/ }).click();
  await page.getByRole('button', { name: /Ratna.*sejak/ }).click();
  await found.getByText('Ratna').waitFor();
  await found.getByRole('button', { name: /^Buka / }).click();
  await page.waitForURL(/kasir\/kds/);
  await page.getByRole('button', { name: 'Siap', exact: true }).waitFor();
});

test('where nobody marks dishes as made, whoever has eaten is listed, and pays', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await openShift(page, '200000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  for (const name of ['Ratna', 'Hendra']) {
    await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).click();
    await payLater(page, { name });
    await page.getByText(`Pesanan atas nama ${name} tersimpan`).waitFor();
  }
  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  await page.getByText('belum termasuk 2 bill di Dapur').waitFor();
  await page.getByRole('button', { name: /^Hendra/ }).waitFor();
  await page.getByRole('button', { name: /^Ratna/ }).click();
  await page.getByRole('button', { name: 'Sudah dibuat' }).click();
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.locator('[data-uji="lunas"]').waitFor();
});

test('for a bill that the server doesn’t have, its QR is asked for once, until somebody wants it again, and moves no button', async () => {
  const { page, server } = await saveBillOfRatna();
  const { records } = server.business.sync;
  const [bill] = records.rows('orders');
  records.remove('orders', bill!.id);
  const asked = () => server.calls.filter(({ path }) => path.endsWith('/tagihan-tamu')).length;

  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  const pulls = () => server.calls.filter(({ path }) => path.endsWith('/pull')).length;
  const before = pulls();
  let answer = () => {};
  const isWaiting = new Promise<void>((resolve) => (answer = resolve));
  await page.route('**/tagihan-tamu', (route) => isWaiting.then(() => route.fallback()));
  await page.getByRole('article', { name: 'Ratna' }).getByRole('button', { name: /^QR/ }).click();
  await page.getByRole('dialog').getByText('Membuat QR…').waitFor();
  const placeOfButtons = () =>
    Promise.all(['Tutup', 'Cetak QR'].map((name) => page.getByRole('button', { name }).boundingBox()));
  const places = await placeOfButtons();
  answer();
  const again = page.getByRole('dialog').getByRole('button', { name: 'Coba lagi' });
  await again.waitFor();
  // The sync that follows writes tables.
  await expect.poll(pulls).toBeGreaterThan(before);
  await page.waitForTimeout(1000);
  expect(asked()).toBe(1);
  records.store('orders', bill!);
  await again.click();
  await page
    .getByRole('dialog')
    .getByRole('img', { name: /^QR tagihan/ })
    .waitFor();
  expect(asked()).toBe(2);
  // Somebody may be reaching for one since the sheet has opened.
  expect(await placeOfButtons()).toEqual(places);
});

test('what a guest orders by phone while the bill is being paid is paid with it', async () => {
  const { page, server } = await saveBillOfRatna();
  const { records } = server.business.sync;

  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  await page.getByRole('article', { name: 'Ratna' }).getByRole('button', { name: 'Bayar' }).click();
  const made = page.getByRole('button', { name: 'Sudah dibuat' });
  await made.waitFor();
  const [line] = records.rows('order_items');
  const later = new Date(Date.now() + 1000).toISOString();
  records.store('order_items', { ...line, id: 'dari-hp', name: 'Es Teh', created_at: later });
  records.change('orders', line!.order_id, { updated_at: later });
  await made.click();

  await page.getByText('Ada barang baru di bill ini').waitFor();
  await page.getByRole('button', { name: 'Muat ulang bill' }).click();
  await page.getByText('Masih ada menu yang belum dibuat').waitFor();
  await made.click();
  await page.getByText('Bill sudah dimuat ulang dari pusat.').waitFor();
  await page.getByRole('button', { name: /Uang pas/ }).click();
  await page.locator('[data-uji="lunas"]').waitFor();
  const paid = await page.evaluate(() => appDatabase.query('SELECT status, subtotal FROM orders'));
  expect(paid).toEqual([{ status: 'paid', subtotal: 2 * Number(line!.subtotal) }]);
});

test('whoever goes on while another tablet hands a bill over for more dishes stays where they went', async () => {
  const { page, server } = await saveBillOfRatna();
  const [bill] = server.business.sync.records.rows('orders');
  // The examples have gone as the tablet was connected.
  await page.evaluate(() => appDatabase.run('UPDATE menu_items SET is_active = 1, is_available = 1'));
  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  await page.getByRole('button', { name: 'Tambah pesanan', exact: true }).click();
  await page.locator('[data-menu]').first().click();
  const held = { owner_device_id: 'perangkat-lain', updated_at: new Date(Date.now() + 1000).toISOString() };
  server.business.sync.records.change('orders', bill!.id, held);
  await page.evaluate(() => appDatabase.run("UPDATE orders SET owner_device_id = 'perangkat-lain'"));
  let answer = () => {};
  await page.route('**/ambil-alih', async (route) => {
    await new Promise<void>((resolve) => (answer = resolve));
    await route.fallback();
  });
  const asked = page.waitForRequest(/ambil-alih$/);
  await page.getByRole('button', { name: /^Kirim ke/ }).click();
  await asked;
  await page.getByRole('button', { name: 'Beranda' }).click();
  await page.waitForURL(/beranda/);
  answer();
  await page.getByText(/^1 menu untuk Ratna masuk/).waitFor();
  expect(page.url()).toMatch(/beranda$/);
});

test('a dish comes to a bill of which one guest has paid a part, and the next one is about to: none of their money is forgotten', async () => {
  const { page, server } = await saveBillOfRatna();
  const { records } = server.business.sync;
  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  await page.getByRole('article', { name: 'Ratna' }).getByRole('button', { name: 'Bayar' }).click();
  await page.getByRole('button', { name: 'Sudah dibuat' }).click();
  await page.getByRole('button', { name: 'Lainnya' }).click();
  await page.getByText('Bayar campuran…').click();
  const sheet = page.locator('[data-uji="bayar-campuran"]');
  await sheet.getByLabel('Berapa yang dibayar dengan cara ini?').fill('10000');
  await sheet.getByRole('button', { name: 'Tunai' }).click();
  await sheet.getByRole('button', { name: 'Terima tunai' }).click();
  await sheet.getByText('Sudah dibayar').waitFor();

  const [line] = records.rows('order_items');
  const later = new Date(Date.now() + 1000).toISOString();
  for (const [name, price] of Object.entries({ 'Es Teh': 5000, 'Es Krim': 12_000 })) {
    records.store('order_items', {
      ...line,
      id: name,
      name,
      unit_price: price,
      subtotal: price,
      status: 'pending',
      created_at: later,
    });
  }
  records.change('orders', line!.order_id, { updated_at: later });
  await sheet.getByRole('button', { name: 'QRIS' }).click();
  const question = page.getByRole('alertdialog', { name: 'Batalkan pembayaran ini?' });
  const goOn = question.getByRole('button', { name: 'Lanjut bayar' });
  let answer = () => {};
  const isWaiting = new Promise<void>((resolve) => (answer = resolve));
  const reload = page.getByRole('button', { name: 'Muat ulang bill' });
  await reload.waitFor();
  await page.route(/\/sync\//, (route) => isWaiting.then(() => route.fallback()));
  await reload.click();
  // Whoever gives up waiting has the first guest's money.
  await page.waitForTimeout(1000);
  await page.goBack();
  await goOn.click();
  answer();
  await page.getByText('Masih ada menu yang belum dibuat').waitFor();
  await page.getByRole('button', { name: 'Kembali' }).click();
  await goOn.click();
  await page.evaluate(() => appDatabase.run("UPDATE orders SET status = 'paid'"));
  await page.getByText('Tidak ada yang perlu dibayar').waitFor();
  await page.getByRole('button', { name: 'Kembali' }).click();
  await goOn.click();
  await page.evaluate(() => appDatabase.run("UPDATE orders SET status = 'open'"));
  const answered = page.waitForResponse(/periksa$/);
  await page.getByRole('button', { name: 'Tandai semua sudah dibuat' }).click();
  // Who has scanned the code by now has paid less.
  await page.getByText(/^Total berubah dari/).waitFor();
  // While that is on its way, the app asks nothing anew.
  await answered;

  // Then one is off: nobody has given what was due before.
  await page.getByRole('button', { name: 'Batal' }).click();
  // What the tablet has yet to send of the kitchen's work would bring the dish back.
  const areSent = async () => {
    await page.evaluate(async () => (await appDatabase.sync()).syncNow(true));
    return records.rows('order_items').every(({ status }) => status === 'ready');
  };
  await expect.poll(areSent).toBe(true);
  const callOffBeforeCash = async (dish: unknown, seconds: number) => {
    const evenLater = new Date(Date.now() + 1000 * seconds).toISOString();
    records.change('order_items', dish, { cancelled: 1, cancel_reason: 'Menu habis' });
    records.change('orders', line!.order_id, { updated_at: evenLater });
    await sheet.getByRole('button', { name: 'Tunai' }).click();
    await page.getByRole('button', { name: 'Muat ulang bill' }).click();
  };
  await callOffBeforeCash('Es Krim', 2);
  // With tax and service.
  await expect.poll(() => sheet.getByLabel('Uang diterima').inputValue()).toBe('24.700');
  await sheet.getByRole('button', { name: 'Kembali' }).click();

  // Then the first one, too, and what is left costs less than the part that is paid.
  await callOffBeforeCash(line!.id, 3);
  await sheet.getByText(/kembali ke tamu\. Hapus bagian terakhir/).waitFor();
  await sheet.getByRole('button', { name: 'Hapus bagian terakhir' }).click();
  await sheet.getByText('kembali ke tamu').waitFor({ state: 'detached' });
  await sheet.getByRole('button', { name: 'Tunai' }).click();
  await sheet.getByRole('button', { name: 'Terima tunai dan lunas' }).click();
  await page.locator('[data-uji="lunas"]').waitFor();
  const paid = await page.evaluate(() =>
    appDatabase.query('SELECT status, subtotal, payment_method FROM orders'),
  );
  expect(paid).toEqual([{ status: 'paid', subtotal: 5000, payment_method: 'cash' }]);
});

test('a bill that another tablet has paid since it was opened here is not paid again', async () => {
  const { page, server } = await saveBillOfRatna();
  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  const pay = page.getByRole('article', { name: 'Ratna' }).getByRole('button', { name: 'Bayar' });
  await pay.click();
  await page.getByRole('button', { name: 'Sudah dibuat' }).click();
  const exact = page.getByRole('button', { name: /Uang pas/ });
  await exact.waitFor();
  const timesChecked = () => server.calls.filter(({ path }) => path.endsWith('/periksa')).length;
  await expect.poll(timesChecked).toBe(1);

  // Whoever goes on before the answer hears which bill isn't paid, for as long as that is so.
  let answer = () => {};
  const hold = async (route: Route) => {
    await new Promise<void>((resolve) => (answer = resolve));
    await route.fallback();
  };
  await page.route(/\/periksa$/, hold, { times: 1 });
  const asked = page.waitForRequest(/\/periksa$/);
  await exact.click();
  await asked;
  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  await pay.waitFor();
  answer();
  const unpaid = page.getByText('Belum dibayar: bill Ratna. Layar bayar ditutup saat bill masih diperiksa.');
  await unpaid.waitFor();
  await pay.click();
  await exact.waitFor();
  await expect.poll(timesChecked).toBe(3);
  expect(await unpaid.count()).toBe(1);
  const { records } = server.business.sync;
  records.change('orders', records.rows('orders')[0]!.id, { status: 'paid' });
  await exact.click();
  await page.getByRole('alertdialog', { name: 'Bill ini sudah dibayar' }).waitFor();
  expect(await unpaid.count()).toBe(0);
});

test('what another tablet takes off a bill while it is being paid is seen before the money is taken', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await keepCartOfRatna(page);
  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  await page.getByRole('article', { name: 'Ratna' }).getByRole('button', { name: 'Bayar' }).click();
  await page.getByRole('button', { name: 'Sudah dibuat' }).click();
  const exact = page.getByRole('button', { name: /Uang pas/ });
  await exact.waitFor();
  await page.evaluate(() =>
    appDatabase.run(`INSERT INTO order_discounts (id, order_id, type, value_type, value, amount)
      SELECT 'lain', id, 'discount_order', 'nominal', 5000, 5000 FROM orders`),
  );
  await exact.click();
  await page.getByText('Bill sudah dimuat ulang dari pusat.').waitFor();
  // Nobody has given the old amount.
  expect(await page.getByLabel('Diterima tunai').inputValue()).toBe('');
  await exact.click();
  await page.locator('[data-uji="lunas"]').waitFor();
  const paid = await page.evaluate(() => appDatabase.query('SELECT status, discount_amount FROM orders'));
  expect(paid).toEqual([{ status: 'paid', discount_amount: 5000 }]);
});

test('what is weighed anew, less and then more, keeps its last weight though the server sends the bill again, and is paid once', async () => {
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await page.evaluate(() =>
    appDatabase.runBatch([
      { statement: 'UPDATE outlets SET tagih_hanya_dibuat = 0, tax_rate = 0, service_charge_rate = 0' },
      {
        statement:
          "UPDATE menu_items SET jual_pecahan = 1, satuan_jual = 'kg', base_price = 20000 WHERE name = 'Roti Bakar'",
      },
    ]),
  );
  await shareMasters(page, server);
  await joinServer(page, server);
  const { records } = server.business.sync;
  /** Once the server has the bill, and its copy has come back. */
  const expectWeights = async (weight: number, ...takenOff: number[]) => {
    await page.evaluate(async () => {
      const { syncNow } = await appDatabase.sync();
      for (let turn = 0; turn < 3; turn += 1) {
        while ((await syncNow(true)).dilewati) await new Promise((resolve) => setTimeout(resolve, 100));
      }
    });
    const lines = [
      { quantity: weight, cancelled: 0 },
      ...takenOff.map((quantity) => ({ quantity, cancelled: 1 })),
    ];
    const stored = await page.evaluate(() =>
      appDatabase.query('SELECT quantity, cancelled FROM order_items ORDER BY cancelled'),
    );
    expect(stored).toEqual(lines);
    const sent = records
      .rows('order_items')
      .toSorted((one, other) => Number(one.cancelled) - Number(other.cancelled));
    expect(sent).toMatchObject(lines);
  };

  await sitDown(page);
  await page.locator('[data-menu]', { hasText: 'Roti Bakar' }).click();
  await page.getByLabel('Jumlah dalam kg').fill('1,25');
  await page.getByRole('button', { name: /Tambah ke Cart/ }).click();
  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  // The floor plan tells what is due.
  const tableWith = (due: string) => page.getByRole('button', { name: /Terisi/ }).filter({ hasText: due });
  await tableWith('25.000').waitFor();
  await expectWeights(1.25);

  const openAgain = async () => {
    await page.getByRole('button', { name: /Terisi/ }).click();
    await page.getByRole('dialog').getByRole('button', { name: 'Lanjutkan Pesanan' }).click();
  };
  const weighAnew = async (kilos: string) => {
    await openAgain();
    await page.locator('[data-baris] > button').click();
    await page.getByRole('button', { name: 'Ubah jumlah Roti Bakar' }).click();
    await page.getByLabel('Jumlah Roti Bakar dalam kg').fill(kilos);
    await page.keyboard.press('Enter');
    await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  };
  await weighAnew('0,8');
  await page.getByLabel('Alasan pembatalan').fill('Salah timbang');
  await page.getByRole('button', { name: 'Batalkan Barang' }).click();
  await tableWith('16.000').waitFor();
  await expectWeights(0.8, 0.45);
  await weighAnew('1,9');
  await tableWith('38.000').waitFor();
  await expectWeights(1.9, 0.45);

  await openAgain();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: 'Sudah dibuat' }).click();
  await page.getByRole('button', { name: /Uang pas.*38\.000/ }).click();
  await page.locator('[data-uji="lunas"]').waitFor();
  await expectWeights(1.9, 0.45);
  const paid = await page.evaluate(() => appDatabase.query('SELECT status, total FROM orders'));
  expect(paid).toEqual([{ status: 'paid', total: 38_000 }]);
  expect(await page.getByText(/Kelebihan bayar/).count()).toBe(0);
});

test('a dish that is called off elsewhere after its guest has paid by QRIS goes back, and nothing is asked of what comes', async () => {
  const { page, server } = await saveBillOfRatna('Roti Bakar');
  const { records } = server.business.sync;
  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  await page.getByRole('article', { name: 'Ratna' }).getByRole('button', { name: 'Bayar' }).click();
  await page.getByRole('button', { name: 'Tandai semua sudah dibuat' }).click();
  const store = await payByQris(page);
  await page.goBack();
  const question = page.getByRole('alertdialog', { name: 'Batalkan pembayaran ini?' });
  await question.getByRole('button', { name: 'Lanjut bayar' }).click();
  const bread = records.rows('order_items').find(({ name }) => name === 'Roti Bakar')!;
  let seconds = 1;
  const order = (name: string) => {
    const later = new Date(Date.now() + 1000 * seconds++).toISOString();
    records.store('order_items', { ...bread, id: newId(), name, status: 'pending', created_at: later });
    records.change('orders', bread.order_id, { updated_at: later });
  };
  // What has come instead is made and paid later.
  order('Es Campur');
  records.change('order_items', bread.id, { cancelled: 1, cancel_reason: 'Menu habis' });
  await page.evaluate(async () => (await appDatabase.sync()).syncNow(true));
  // The photo was sent on with another app, behind which the system throws this one away.
  await page.reload();
  await tapPin(page, SERVER_PIN);
  // So is what comes a moment later.
  order('Es Krim');
  await store.click();
  await page.getByText(/^Roti Bakar sudah .+ di tempat lain\. Rp\s[\d.]+ kembali ke tamu\./).waitFor();
  // A question would be here by then.
  await page.waitForTimeout(2000);

  // Another tablet has the bill by now: whoever gives up waiting for that has the money still in hand.
  records.change('orders', bread.order_id, { owner_device_id: 'lain' });
  await page.evaluate(() => appDatabase.run("UPDATE orders SET owner_device_id = 'lain'"));
  await page.route('**/ambil-alih', () => undefined, { times: 1 });
  const isHeld = page.waitForRequest(/ambil-alih$/);
  await store.click();
  await isHeld;
  await page.keyboard.press('Escape');
  await page.getByText(/^Server belum menjawab\..*Simpan sekali lagi, atau kembalikan/).waitFor();
  // So has whoever closes the bill because it was paid elsewhere.
  const paidElsewhere = { data: { status: 'paid', barang: [] } };
  await page.route(/periksa$/, (route) => route.fulfill({ json: paidElsewhere }), { times: 1 });
  await store.click();
  await page.getByRole('button', { name: 'Tutup bill' }).click();
  await question.getByRole('button', { name: 'Lanjut bayar' }).click();
  await store.click();
  await page.locator('[data-uji="lunas"]').waitFor();
  await page.getByText(/^Es Campur, Es Krim baru dipesan dan belum dibayar/).waitFor();
  const paid = await page.evaluate(() =>
    appDatabase.query(
      'SELECT status, payment_proof_image IS NOT NULL AS hasPhoto FROM orders ORDER BY status DESC',
    ),
  );
  expect(paid).toEqual([
    { status: 'paid', hasPhoto: 1 },
    { status: 'open', hasPhoto: 0 },
  ]);
});

test('what was said of a guest’s money isn’t there any more once it has gone back, and all of it goes back once no dish is left', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await page.locator('[data-menu]', { hasText: 'Roti Bakar' }).click();
  await keepCartOfRatna(page);
  const openBill = async () => {
    await page.evaluate(() => (location.hash = '/kasir/open-bill'));
    await page.getByRole('article', { name: 'Ratna' }).getByRole('button', { name: 'Bayar' }).click();
  };
  await openBill();
  await page.getByRole('button', { name: 'Tandai semua sudah dibuat' }).click();
  const store = await payByQris(page);
  await page.evaluate(() =>
    appDatabase.run(
      "UPDATE order_items SET cancelled = 1, cancel_reason = 'Menu habis' WHERE name = 'Roti Bakar'",
    ),
  );
  await store.click();
  const told = page.getByText(/kembali ke tamu/);
  await told.waitFor();
  await page.getByRole('button', { name: 'Batal' }).click();
  await page
    .getByText(/Kembalikan dulu ke pembeli, atau Rp\s[\d.]+ saja bila Rp\s[\d.]+ sudah kembali/)
    .waitFor();
  await page.getByRole('button', { name: 'Ya, batalkan' }).click();
  await store.waitFor({ state: 'detached' });
  expect(await told.count()).toBe(0);

  // A bill that is over is closed once the guest has the money, or the next one's dishes would be added to it.
  const setStatus = (status: string) =>
    page.evaluate((to) => appDatabase.run('UPDATE orders SET status = ?', [to]), status);
  await payByQris(page);
  await setStatus('cancelled');
  await store.click();
  await page.getByText(/^Bill ini sudah dibatalkan di tempat lain/).waitFor();
  await page.getByRole('button', { name: 'Batal' }).click();
  await page.getByRole('button', { name: 'Ya, batalkan' }).click();
  await page.getByRole('button', { name: 'Tutup bill' }).click();
  await page.getByText('Keranjang kosong').waitFor();
  await setStatus('open');
  await openBill();

  // Then nothing is left, and another guest has paid.
  await payByQris(page);
  await page.evaluate(() =>
    appDatabase.runBatch([
      { statement: "UPDATE order_items SET cancelled = 1, cancel_reason = 'Menu habis'" },
      { statement: 'UPDATE orders SET subtotal = 0, total = 0' },
    ]),
  );
  await store.click();
  const nothingDue = page.getByRole('alertdialog', { name: 'Tidak ada yang perlu dibayar' });
  await nothingDue.waitFor();
  // The guest's bank is asked, behind which the system throws the app away.
  await page.reload();
  await tapPin(page, OWNER_PIN);
  await nothingDue.getByRole('button', { name: 'Kembali' }).click();
  await page.getByText(/^Rp\s[\d.]+ yang sudah diterima tidak akan tercatat/).waitFor();
  await page.getByRole('button', { name: 'Ya, batalkan' }).click();
  await page.getByText('Keranjang kosong').waitFor();
});

test('a bill that is called off while its guest pays doesn’t go back to the counter with the cashier', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await page.locator('[data-menu]', { hasText: 'Roti Bakar' }).click();
  await sitDown(page);
  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  await page.getByRole('button', { name: /Terisi/ }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Lanjutkan Pesanan' }).click();
  await page.getByRole('button', { name: 'Bayar Sekarang' }).click();
  await page.getByRole('button', { name: 'Sudah dibuat' }).click();
  const store = await payByQris(page);
  await page.evaluate(() => appDatabase.run("UPDATE orders SET status = 'cancelled'"));
  await store.click();
  await page.getByText(/^Bill ini sudah dibatalkan di tempat lain/).waitFor();
  await page.goBack();
  await page.getByRole('button', { name: 'Ya, batalkan' }).click();
  await page.getByText('Keranjang kosong').waitFor();
});

async function sitDown(page: Page): Promise<void> {
  await page.getByLabel('Mode order').selectOption('dine_in');
  await page
    .getByRole('button', { name: /^(Pilih )?Meja/ })
    .first()
    .click();
  await page
    .getByRole('button', { name: /Kosong/ })
    .first()
    .click();
}

/** Until only the tap is left that stores it. */
async function payByQris(page: Page): Promise<Locator> {
  await page.getByRole('radio', { name: 'QRIS' }).click();
  await page.getByRole('button', { name: 'LUNAS' }).click();
  return photographPayment(page);
}

/** It waits for its payment, and the server has it. */
async function saveBillOfRatna(...more: readonly string[]) {
  const { page } = await openBusiness(WITH_DATABASE);
  const server = await startCentralServer();
  onTestFinished(() => server.close());
  await openShift(page, '200000');
  for (const dish of more) await page.locator('[data-menu]', { hasText: dish }).click();
  await keepCartOfRatna(page);
  await connectByCode(page, server, 'Hilangkan semua contoh');
  await expect.poll(() => server.business.sync.records.rows('orders').length).toBe(1);
  return { page, server };
}

async function keepCartOfRatna(page: Page): Promise<void> {
  await page.evaluate(() => appDatabase.run('UPDATE outlets SET tagih_hanya_dibuat = 0'));
  await addFirstItem(page);
  await page.getByLabel('Mode order').selectOption('takeaway');
  await (await buyerName(page)).fill('Ratna');
  await page.getByRole('button', { name: 'Bayar Nanti' }).click();
  await page.getByText('Pesanan atas nama Ratna tersimpan').waitFor();
}
