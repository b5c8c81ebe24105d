import { expect, test } from 'vitest';
import { arriveAt, holdWaits, SCREENS, WITH_DATABASE } from './app';
import { addManyDishes, openShift } from './business';
import { openBusiness } from './for-test';

test('whatever comes up during a sale, every dish stays under the finger until it is over', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await openShift(page, '100000');
  const dish = (name: string) => page.locator('[data-menu]', { hasText: name });
  const reminder = page.getByText(/^1 pesanan belum dibayar/);
  const heightOf = async (name: string) => (await dish(name).boundingBox())!.y;
  await dish('Es Jeruk').tap();
  await page.getByRole('button', { name: '1× Es Jeruk, kurangi' }).waitFor();
  const before = await heightOf('Roti Bakar');

  await page.evaluate(async () => {
    const { getFirst, insertRow, run, runBatch } = appDatabase;
    const { id: outlet_id } = (await getFirst<{ id: string }>('SELECT id FROM outlets'))!;
    const created_at = new Date(Date.now() - 3 * 3_600_000).toISOString();
    const bill = { id: 'lama', outlet_id, created_at, order_type: 'takeaway', status: 'open' } as const;
    await runBatch([insertRow('orders', { ...bill, local_order_number: 'K1-1', total: 20_000 })]);
    await run("UPDATE menu_items SET is_available = 0 WHERE name = 'Mie Goreng Ayam'");
  });
  await expect.poll(() => dish('Mie Goreng Ayam').locator('..').textContent()).toContain('Habis');
  expect(await heightOf('Roti Bakar')).toBe(before);
  expect(await reminder.count()).toBe(0);
  await dish('Mie Goreng Ayam').tap();
  await page.getByText('Mie Goreng Ayam sudah habis.').waitFor();

  await page.getByRole('button', { name: '1× Es Jeruk, kurangi' }).tap();
  await reminder.waitFor();
  await dish('Mie Goreng Ayam').waitFor({ state: 'detached' });

  // Laid on its side, the phone still shows dishes with their prices.
  await page.setViewportSize({ width: SCREENS.phone.height, height: SCREENS.phone.width });
  await page.getByText('1 belum dibayar').waitFor();
  await page.locator('[data-gulir]').evaluate((list) => (list.scrollTop = 0));
  const first = (await page.locator('[data-menu]').first().boundingBox())!;
  const bar = (await page.getByLabel('Menu utama').boundingBox())!;
  expect(first.y + first.height).toBeLessThanOrEqual(bar.y);
});

test('the lowest dish stays under the finger that has just added it, on a small phone too', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await openShift(page, '100000');
  const dish = page.locator('[data-menu]', { hasText: 'Roti Bakar' });
  for (const size of [SCREENS.phone, { width: 360, height: 740 }]) {
    await page.setViewportSize(size);
    await dish.evaluate((card) => card.scrollIntoView({ block: 'end' }));
    const { x, y, height } = (await dish.boundingBox())!;
    const tap = () => page.touchscreen.tap(x + 40, y + height - 10);
    await tap();
    await page.getByRole('button', { name: /lihat keranjang/ }).waitFor();
    await page.getByText('Roti Bakar ditambahkan').filter({ visible: true }).first().waitFor();
    await tap();
    await page.getByRole('button', { name: '2× Roti Bakar, kurangi' }).waitFor();
    await page.getByRole('button', { name: 'Kosongkan pesanan' }).tap();
    await page.getByRole('button', { name: 'Ya, kosongkan' }).tap();
    await page.getByText('Keranjang kosong.').filter({ visible: true }).waitFor();
  }

  // The keyboard closes when a dish is touched that it helped to find.
  await page.getByLabel('Cari menu').tap();
  await page.setViewportSize({ width: 360, height: 400 });
  await page.getByLabel('Cari menu').fill('bakar');
  await page.locator('[data-menu]', { hasText: 'Pancake' }).waitFor({ state: 'detached' });
  const { y: found } = (await dish.boundingBox())!;
  await dish.tap();
  await page.setViewportSize({ width: 360, height: 740 });
  await page.getByRole('button', { name: 'Bayar Nanti' }).waitFor();
  expect((await dish.boundingBox())!.y).toBe(found);
  await page.getByLabel('Cari menu').fill('');
  await page.getByRole('tab', { name: 'Makanan' }).waitFor();
});

test('three fifths of a phone are the menu while promotions are announced, and no dish moves when that ends', async () => {
  const { page } = await openBusiness('', { screen: 'phone' });
  const endAnnouncement = await holdWaits(page, 6000);
  await openShift(page, '100000');
  const announcement = page.getByRole('region', { name: 'Promo Aktif' });
  await announcement.waitFor();
  const menu = page.locator('[data-gulir]');
  expect((await menu.boundingBox())!.height / SCREENS.phone.height).toBeGreaterThanOrEqual(0.6);
  await menu.evaluate((list) => (list.scrollTop = list.scrollHeight));
  const lastDish = () => page.locator('[data-menu]').last().boundingBox();
  const before = await lastDish();
  await endAnnouncement();
  await announcement.waitFor({ state: 'detached' });
  expect(await lastDish()).toEqual(before);
});

test('a message moves no button that leads to the payment', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await openShift(page, '100000');
  await page.getByLabel('Mode order').selectOption('takeaway');
  await page.locator('[data-menu]', { hasText: 'Es Jeruk' }).tap();
  await page.getByRole('tab', { name: /Keranjang/ }).tap();
  const pay = page.getByRole('button', { name: 'Bayar Sekarang' });
  const before = await pay.boundingBox();
  // Sooner, it would count as a second tap on what lay there before, in browsers that show it somewhat wider.
  await page.waitForTimeout(400);
  // It only says why nothing can be chosen there.
  await page.getByRole('button', { name: /^Harga khusus/ }).tap({ force: true });
  await page.getByText(/^Level harga hanya bisa diganti/).waitFor();
  expect(await pay.boundingBox()).toEqual(before);
});

test('a button stays under the mouse that comes from a field, until it is let go', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await page.evaluate(() => (location.hash = '/shift/open'));
  await page.getByLabel('Modal Awal (uang di laci)').fill('100000');
  await page.getByLabel('Menu utama').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Buka Shift', exact: true }).click({ delay: 200 });
  await page.waitForURL(/pos/);
});

test('an open bill that grows or is paid moves no other while somebody may be about to touch it', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  const order = (id: string, minutes: number, guestBill: string) =>
    page.evaluate(
      async ([orderId, ago, bill]) => {
        const { getFirst, insertRow, run, runBatch } = appDatabase;
        await run('UPDATE outlets SET tagih_hanya_dibuat = 0');
        const { id: outlet_id } = (await getFirst<{ id: string }>('SELECT id FROM outlets'))!;
        const created_at = new Date(Date.now() - ago * 60_000).toISOString();
        const from = { outlet_id, created_at, order_type: 'takeaway', status: 'open' } as const;
        const guest = { customer_name: bill, tagihan_tamu_id: bill, tagihan_kode: bill, total: 10_000 };
        await runBatch([
          insertRow('orders', { id: orderId, local_order_number: `K1-${orderId}`, ...from, ...guest }),
          insertRow('order_items', {
            id: `${orderId}-1`,
            order_id: orderId,
            name: 'Teh',
            quantity: 1,
            unit_price: 10_000,
            subtotal: 10_000,
          }),
        ]);
      },
      [id, minutes, guestBill] as const,
    );
  await order('1', 20, 'Andi');
  await order('2', 10, 'Budi');
  const changeBudis = (tagihan_tamu_id: string | null) =>
    page.evaluate(
      (id) => appDatabase.run("UPDATE orders SET tagihan_tamu_id = ? WHERE id = '2'", [id]),
      tagihan_tamu_id,
    );
  await changeBudis(null);
  await page.evaluate(() => (location.hash = '/kasir/open-bill'));
  const bills = page.getByRole('article');
  const names = () => bills.evaluateAll((cards) => cards.map((card) => card.getAttribute('aria-label')));
  await expect.poll(names).toEqual(['Budi', 'Andi']);
  // While the screen opens, nobody has seen the order yet. Its own timers end in time before this one.
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 500)));
  // The server names a new bill a moment later.
  await changeBudis('Budi');
  await order('3', 0, 'Andi');
  await bills.filter({ hasText: '2 pesanan' }).waitFor();
  expect(await names()).toEqual(['Budi', 'Andi']);
  const placeOfAndi = () => bills.filter({ hasText: '2 pesanan' }).boundingBox();
  const before = await placeOfAndi();
  await page.evaluate(() => appDatabase.run("UPDATE orders SET status = 'paid' WHERE id = '2'"));
  await expect.poll(() => page.getByRole('article').count()).toBe(1);
  expect(await placeOfAndi()).toEqual(before);
  await page.evaluate(() => appDatabase.run("UPDATE orders SET status = 'open' WHERE id = '2'"));
  await page.getByLabel(/^Cari kode/).fill('i');
  await expect.poll(names).toEqual(['Andi', 'Budi']);

  await page.getByLabel(/^Cari kode/).fill('');
  // It comes back above the bills a moment later.
  await page.getByRole('radiogroup', { name: 'Jenis bill' }).waitFor();
  const first = await bills.first().boundingBox();
  const setAndis = (status: string) =>
    page.evaluate(
      (to) => appDatabase.run("UPDATE orders SET status = ? WHERE tagihan_kode = 'Andi'", [to]),
      status,
    );
  const placeOfBudi = async () => {
    await setAndis('open');
    await arriveAt(page, '/kasir/open-bill');
    await expect.poll(names).toEqual(['Andi', 'Budi']);
    await arriveAt(page, '/beranda');
    await setAndis('paid');
    await arriveAt(page, '/kasir/open-bill');
    await expect.poll(names).toEqual(['Budi']);
    return (await bills.boundingBox())!.y;
  };
  // On a busy machine, the list may come so late that people have seen the one before, of which nothing moves.
  await expect.poll(placeOfBudi).toBe(first!.y);
});

const LONG = 40;

test.each([
  { what: 'open bill', path: '/kasir/open-bill', status: 'served' },
  { what: 'order in the kitchen', path: '/kasir/kds', status: 'pending' },
] as const)(
  'the last of many comes into sight by scrolling, and stays there: $what',
  async ({ path, status }) => {
    const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
    const order = (numbers: number[]) =>
      page.evaluate(
        async ({ ids, line }) => {
          const { getFirst, insertRow, runBatch } = appDatabase;
          const { id: outlet_id } = (await getFirst<{ id: string }>('SELECT id FROM outlets'))!;
          await runBatch(
            ids.flatMap((at) => {
              const id = `banyak-${at}`;
              const created_at = new Date(Date.now() - at * 1000).toISOString();
              const from = { outlet_id, created_at, order_type: 'takeaway', status: 'open' } as const;
              const guest = { customer_name: `Tamu ${at}`, total: 10_000 };
              const dish = { name: 'Teh', quantity: 1, unit_price: 10_000, subtotal: 10_000, created_at };
              return [
                insertRow('orders', { id, local_order_number: `K1-${at}`, ...from, ...guest }),
                insertRow('order_items', { id: `${id}-1`, order_id: id, status: line, ...dish }),
              ];
            }),
          );
        },
        { ids: numbers, line: status },
      );
    await order(Array.from({ length: LONG }, (_, at) => at + 1));
    await arriveAt(page, path);
    const cards = page.getByRole('article');
    await cards.first().waitFor();
    await expect
      .poll(async () => {
        await cards.last().scrollIntoViewIfNeeded();
        return cards.count();
      })
      .toBe(LONG);
    const last = cards.nth(LONG - 1);
    await last.scrollIntoViewIfNeeded();
    const before = await last.boundingBox();
    await order([0]);
    await expect.poll(() => cards.count()).toBe(LONG + 1);
    expect(await last.boundingBox()).toEqual(before);
  },
);

test('the menu stays where the cashier has scrolled it, though a price changes elsewhere', async () => {
  const { page } = await openBusiness(WITH_DATABASE, { screen: 'phone' });
  await addManyDishes(page);
  await openShift(page, '100000');
  const dishes = page.locator('[data-menu]');
  const dish = page.locator('[data-menu=sambal-60]');
  await expect
    .poll(async () => {
      await dishes.last().scrollIntoViewIfNeeded();
      return dish.count();
    })
    .toBe(1);
  await dish.scrollIntoViewIfNeeded();
  const places = page.evaluate(async () => {
    const seen = new Set<number | undefined>();
    const price = () => document.querySelector('[data-menu=sambal-60]')?.textContent;
    for (let frames = 0; frames < 30; frames += price()?.includes('3.500') ? 1 : 0) {
      await new Promise(requestAnimationFrame);
      seen.add(document.querySelector('[data-menu=sambal-60]')?.getBoundingClientRect().y);
    }
    return seen.size;
  });
  await page.evaluate(() =>
    appDatabase.run("UPDATE menu_items SET base_price = 3500 WHERE id = 'sambal-60'"),
  );
  expect(await places).toBe(1);
});
