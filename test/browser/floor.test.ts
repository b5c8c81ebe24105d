import type { Page } from 'playwright-core';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { expect, test } from 'vitest';
import { WITH_DATABASE } from './app';
import { addFirstItem, buyerName, openShift } from './business';
import { openBusiness } from './for-test';
import { linkTablet } from './linked-tablet';

test('one tap on the plan serves a walk-in, two seat booked guests, and the plan then knows both', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await openShift(page, '200000');
  await page.evaluate(bookTable);
  const openPlan = () => page.evaluate(() => (location.hash = '/kasir/tables'));
  const table = (number: string, state = '') =>
    page.getByRole('button', { name: new RegExp(`^Meja ${number}, .*${state}`) });

  await openPlan();
  await table('91', '2 kursi').tap();
  await addFirstItem(page);
  await page.getByRole('tab', { name: /Keranjang/ }).tap();
  await (await buyerName(page)).fill('Ratna');
  await page.getByRole('button', { name: 'Bayar Nanti' }).tap();
  await table('91', '0m').waitFor();

  await table('92', 'Hendra').tap();
  await page.getByRole('dialog').getByRole('button', { name: /^Seat/ }).tap();
  await page.locator('[data-menu]').first().waitFor();
  await openPlan();
  await table('92').tap();
  await page.getByRole('dialog').getByRole('button', { name: 'Buat Pesanan Hendra' }).waitFor();
  const seated = await page.evaluate(() =>
    appDatabase.getFirst("SELECT status, table_id FROM dining_reservations WHERE id = 'pesan'"),
  );
  expect(seated).toEqual({ status: 'seated', table_id: 'm92' });

  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  const before = (await table('92').boundingBox())!;
  const [x, y] = [before.x + before.width / 2, before.y + before.height / 2];
  await pinch(
    page,
    [0, 20, 40, 60].map((apart) => [x - 20 - apart, x + 20 + apart]),
    y,
  );
  await page.getByRole('button', { name: 'Pas layar' }).and(page.locator(':enabled')).waitFor();
  const after = (await table('92').boundingBox())!;
  expect(after.width / before.width).toBeCloseTo(4, 0);
  // As far as the plan's edge lets it, the table stays between the fingers.
  expect(Math.abs(after.y + after.height / 2 - y)).toBeLessThan(before.height);
});

test('a booked table tells the counter who comes, and seats them once they are there', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await openShift(page, '200000');
  await page.evaluate(bookTable);
  await page.getByRole('button', { name: 'Pilih Meja' }).tap();
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /^92.*Hendra/ })
    .tap();
  const question = page.getByRole('alertdialog', { name: 'Meja 92 dipesan' });
  await question.getByText(/Hendra .*pukul/).waitFor();
  await question.getByRole('button', { name: /^Seat/ }).tap();
  await page.getByRole('button', { name: 'Meja: 92' }).waitFor();
  await question.waitFor({ state: 'detached' });
  const booked = await page.evaluate(() =>
    appDatabase.getFirst("SELECT status, table_id FROM dining_reservations WHERE id = 'pesan'"),
  );
  expect(booked).toEqual({ status: 'seated', table_id: 'm92' });
});

test('booked guests whose table others have taken choose another one, and their deposit goes with them', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await openShift(page, '200000');
  await page.evaluate(bookTable);
  await page.evaluate(async () => {
    await appDatabase.run("DELETE FROM dining_reservations WHERE id <> 'pesan'");
    await appDatabase.run('UPDATE dining_reservations SET deposit_amount = 5003');
    // Somebody sits at the other table, which is booked for later, too.
    await appDatabase.run(`INSERT INTO dining_reservations
        (id, outlet_id, table_id, customer_name, reservation_date, arrival_time, status)
      SELECT value, outlet_id, 'm91', value, reservation_date, '23:59', iif(value = 'Sari', 'seated', 'confirmed')
      FROM dining_reservations, json_each('["Sari", "Tono"]')`);
  });
  await page.evaluate(orderAtTable, { id: 'duduk', buyer: 'Ratna', dish: 'Teh' });
  await page.evaluate(() => (location.hash = '/kasir/reservations'));
  await page.getByRole('button', { name: /Hendra/ }).tap();
  await page.getByRole('button', { name: 'Seat', exact: true }).tap();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Bukan, tamu lain' }).tap();

  const choice = page.getByRole('dialog', { name: 'Pilih Meja untuk Seat' });
  await choice.getByText('Di meja 92 duduk tamu lain.').waitFor();
  expect(await choice.locator('option').allInnerTexts()).toEqual([
    '— Pilih meja —',
    'Teras · 91 (2 kursi) · dipesan 23.59',
  ]);
  await choice.getByLabel('Meja').selectOption({ index: 1 });
  await choice.getByRole('button', { name: 'Seat', exact: true }).tap();
  const question = page.getByRole('alertdialog', { name: 'Apakah Sari masih di meja ini?' });
  await question.getByText('Sari sudah duduk di sini, belum memesan.').waitFor();
  await question.getByRole('button', { name: 'Sudah pergi' }).tap();
  await choice.waitFor({ state: 'detached' });
  await page.evaluate(() => (location.hash = '/kasir/tables'));
  await page.getByRole('button', { name: /^Meja 91, / }).tap();
  await page.getByRole('dialog').getByText('DP Rp').waitFor();
  await page.getByRole('dialog').getByRole('button', { name: 'Buat Pesanan Hendra' }).waitFor();
});

test('a dish that was just chosen makes way for the bill of its table only after asking', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await openShift(page, '200000');
  await page.evaluate(bookTable);
  await page.evaluate(orderAtTable, { id: 'duduk', buyer: 'Ratna', dish: 'Teh' });
  await addFirstItem(page);
  const resume = async () => {
    await page.getByRole('button', { name: /^(Pilih Meja|Meja: )/ }).tap();
    await page.getByRole('dialog').getByRole('button', { name: /^92/ }).tap();
    const taken = page.getByRole('alertdialog', { name: 'Meja 92 sedang dipakai' });
    await taken.getByRole('button', { name: 'Resume Order' }).tap();
    return page.getByRole('alertdialog', { name: 'Buka bill ini?' });
  };
  const asked = await resume();
  // With service and tax, as in the cart.
  expect(await asked.textContent()).toMatch(/Belum disimpan\sRp\s28\.900/);
  await asked.getByRole('button', { name: 'Batal' }).tap();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Batal' }).tap();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await page.getByText('Bill Ratna terbuka').count()).toBe(0);
  await page.getByRole('tab', { name: 'Keranjang 1' }).waitFor();
  await (await resume()).getByRole('button', { name: 'Ya, buka' }).tap();
  await page.getByText('Bill Ratna terbuka').waitFor();
});

test('what comes up below the plan leaves its tables where they are', async () => {
  const { page } = await openBusiness(WITH_DATABASE);
  await openShift(page, '200000');
  await page.evaluate(bookTable);
  // The plan is as high as its box lets it.
  await page.evaluate(() => appDatabase.run("UPDATE dining_tables SET pos_y = 600 WHERE id = 'm92'"));
  await page.evaluate(() => (location.hash = '/kasir/tables'));
  const free = page.getByRole('button', { name: /^Meja 91, / });
  await free.waitFor();
  // An opened plan settles first.
  await page.waitForTimeout(1000);
  const before = await free.boundingBox();
  await page.evaluate(orderAtTable, { id: 'duduk', buyer: 'Ratna', dish: 'Teh' });
  await page.getByRole('status').or(page.getByRole('alert')).filter({ hasText: 'Hendra' }).waitFor();
  expect(await free.boundingBox()).toEqual(before);
});

test('of two guests at one table, each can pay: from the table, and from where their bill is searched for', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await openShift(page, '200000');
  await page.evaluate(bookTable);
  // Nothing is made yet, and only what is made is charged.
  await page.evaluate(() => appDatabase.run('UPDATE outlets SET tagih_hanya_dibuat = 1'));
  for (const [buyer, dish] of [
    ['Sari', 'Teh'],
    ['Ratna', 'Kopi'],
  ] as const) {
    await page.evaluate(orderAtTable, { id: buyer, buyer, dish });
  }
  const sheet = page.getByRole('dialog', { name: 'Meja 92' });
  const pays = async (dish: string) => {
    await sheet.getByRole('button', { name: 'Bayar', exact: true }).tap();
    await page.getByRole('alertdialog').getByText(dish).waitFor();
  };
  await page.evaluate(() => (location.hash = '/kasir/tables'));
  await page.getByRole('button', { name: /^Meja 92, / }).tap();
  await sheet.getByRole('radio', { name: /Ratna/, checked: true }).waitFor();
  await sheet.getByRole('radio', { name: /Sari/ }).tap();
  await pays('Teh');

  for (const [buyer, dish] of [
    ['Ratna', 'Kopi'],
    ['Sari', 'Teh'],
  ] as const) {
    await page.evaluate(() => (location.hash = '/kasir/open-bill'));
    await page.getByLabel('Cari kode, nama, nomor atau meja').fill(buyer);
    await page.getByRole('button', { name: new RegExp(`^${buyer}.*92`) }).tap();
    await sheet.getByRole('radio', { name: new RegExp(buyer), checked: true }).waitFor();
    await pays(dish);
  }

  // Another tablet holds the one bill, and the server doesn't answer: the other guest pays meanwhile.
  const answers: (() => Promise<void>)[] = [];
  await page.route(
    `${ALAMAT_SERVER_BAWAAN}/**`,
    (route) => void answers.push(() => route.fulfill({ json: {} })),
  );
  await linkTablet(page, { sync_server_ready: '1', mode: 'online', device_id: 'ini' });
  await page.evaluate(() => appDatabase.run("UPDATE orders SET owner_device_id = 'lain' WHERE id = 'Ratna'"));
  await page.evaluate(() => (location.hash = '/kasir/tables'));
  const table = page.getByRole('button', { name: /^Meja 92, / });
  const waits = page.getByText('Menunggu jawaban server.');
  for (const step of ['Bayar', 'Pindah meja']) {
    await table.tap();
    await sheet.getByRole('radio', { name: /Ratna/ }).tap();
    await sheet.getByRole('button', { name: step, exact: true }).tap();
    await waits.waitFor();
    await sheet.getByRole('button', { name: 'Tutup' }).tap();
    await sheet.waitFor({ state: 'hidden' });
    await waits.waitFor({ state: 'hidden' });
  }
  for (const answer of answers) await answer().catch(() => undefined);
  await table.tap();
  await sheet.getByRole('radio', { name: /Sari/ }).tap();
  await pays('Teh');
});

/** Two fingers on one height. */
async function pinch(page: Page, steps: readonly (readonly number[])[], y: number): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', places: readonly number[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: places.map((x, id) => ({ x, y, id })) });
  await touch('touchStart', steps[0]!);
  for (const places of steps.slice(1)) await touch('touchMove', places);
  await touch('touchEnd', []);
}

/** Runs in the browser: guests at table 92 have a bill, which the table shows first. */
async function orderAtTable({ id, buyer, dish }: { id: string; buyer: string; dish: string }): Promise<void> {
  const { insertRow, getFirst, runBatch } = appDatabase;
  const { outlet_id } = (await getFirst<{ outlet_id: string }>('SELECT outlet_id FROM dining_reservations'))!;
  await runBatch([
    insertRow('orders', {
      id,
      outlet_id,
      table_id: 'm92',
      local_order_number: `K1-${id}`,
      customer_name: buyer,
      order_type: 'dine_in',
      status: 'open',
      subtotal: 10_000,
      total: 10_000,
      created_at: new Date().toISOString(),
    }),
    insertRow('order_items', {
      id: `${id}-1`,
      order_id: id,
      name: dish,
      quantity: 1,
      unit_price: 10_000,
      subtotal: 10_000,
    }),
    {
      statement: "UPDATE dining_tables SET status = 'occupied', current_order_id = ? WHERE id = 'm92'",
      values: [id],
    },
  ]);
}

/** Runs in the browser: a room with two tables on its plan, one of them booked for now. */
async function bookTable(): Promise<void> {
  const { getFirst, insertRow, run, runBatch } = appDatabase;
  const { outlet_id } = (await getFirst<{ outlet_id: string }>(
    'SELECT outlet_id FROM dining_rooms LIMIT 1',
  ))!;
  const wib = new Date(Date.now() + 7 * 3_600_000).toISOString();
  await run('UPDATE dining_rooms SET is_active = 0');
  await run('UPDATE outlets SET tagih_hanya_dibuat = 0');
  await runBatch([
    insertRow('dining_rooms', { id: 'teras', outlet_id, name: 'Teras', is_active: 1 }),
    ...['91', '92'].map((table_number, index) =>
      insertRow('dining_tables', {
        id: `m${table_number}`,
        room_id: 'teras',
        table_number,
        capacity: 2,
        pos_x: 60 + 200 * index,
        pos_y: 60,
        is_active: 1,
      }),
    ),
    insertRow('dining_reservations', {
      id: 'pesan',
      outlet_id,
      table_id: 'm92',
      customer_name: 'Hendra',
      reservation_date: wib.slice(0, 10),
      arrival_time: wib.slice(11, 16),
      status: 'confirmed',
    }),
  ]);
}
