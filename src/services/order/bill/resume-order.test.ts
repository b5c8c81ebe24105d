/*
 * Takes a bill through its life against a fresh sample database: kept open, resumed into a cart,
 * saved again and paid. The helpers at the end call the services as a counter would. Saving and
 * paying both resume the bill first, so an edit works on the lines as stored and not on the cart
 * that was kept. Between those steps raw SQL puts in what other parties would have done, such as
 * the kitchen's progress, another tablet's discount or the server's tariff. What counts is mostly
 * read back from the rows, in the order in which they were written.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { execute, getFirst, query, run, runBatch } from '@/db/database';
import { insertQuietly, insertRow } from '@/db/statements';
import { familyOf } from '@/lib/derived-id';
import { newId } from '@/lib/uuid';
import type { Tables } from '@/db/rows';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { calculateOrderTotals } from '@/lib/money/order-totals';
import { todayWib } from '@/lib/time';
import { saveCustomer } from '@/services/customers/customer.service';
import { saveDeliveryPartner } from '@/services/customers/delivery-partner.service';
import { closeShift } from '@/services/shift/close-shift';
import { addAccount, approvalBy } from '#test/accounts';
import { landBeforeNextChange, openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, userOf, type Counter } from '#test/sale';
import { writtenBy } from '#test/written';
import {
  ALASAN_HADIAH_BERKURANG,
  ALASAN_HADIAH_DIBATALKAN,
  ALASAN_HADIAH_DITARIK,
} from '@/services/order/price/withdrawn-gifts';
import { type OpenOrderRequest, saveOrderOpen } from '@/services/order/bill/keep-bill';
import { PerluPembatalanBarang } from '@/services/order/ground/refusals';
import { listParkedOrders } from '@/services/order/lists/open-orders';
import { resumeOrderToCart } from './resume-order';
import { promoteOpenOrderToPaid, type PromoteToPaidRequest } from '@/services/order/pay/pay-bill';
import { updateOpenOrder, type OpenOrderUpdateOptions } from '@/services/order/bill/update-bill';

/**
 * Gets the lines of the resumed bill and returns the ones to save. A line that it leaves out is
 * taken off the bill.
 */
type Edit = (items: CartLine[]) => CartLine[];
type Line = Tables['order_items'];

/**
 * The reason that a save needs when it takes ordered portions off. Without one the save is refused
 * with PerluPembatalanBarang and the bill stays as it was.
 */
const BATAL = { pembatalan: { alasan: 'Tamu batal' } };

/**
 * Set anew before each test and read by the helpers below, so these work only inside a test or a
 * later hook.
 */
let counter: Counter;
let cashier: string;
beforeEach(async () => {
  // The database comes first: the counter and the cashier's id both belong to the one just opened.
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  cashier = await userOf('cashier');
});

describe('a kept bill', () => {
  test('takes its table, and the next one of that table waits beside it', async () => {
    const { id: tableId } = (await getFirst<{ id: string }>('SELECT id FROM dining_tables'))!;
    const seated = { orderType: 'dine_in' as const, tableId };
    // The elements are awaited one after the other, so the first bill has the table before the
    // second one claims it. The table then points to the newer bill.
    const [first, second] = [await keep(await cartOf(1), seated), await keep(await cartOf(1, 1), seated)];
    expect(
      await getFirst('SELECT status, current_order_id FROM dining_tables WHERE id = ?', [tableId]),
    ).toEqual({ status: 'occupied', current_order_id: second });
    // Only the bill that lost its place at the table counts as parked; the one that the table
    // points to is not listed.
    expect(await listParkedOrders(counter.outlet.id)).toMatchObject([{ id: first, item_count: 1 }]);
    // Paying the bill that holds the table hands the table to the one that waits. It therefore
    // stays occupied, and nothing is parked any more.
    await pay(second);
    expect(
      await getFirst('SELECT status, current_order_id FROM dining_tables WHERE id = ?', [tableId]),
    ).toEqual({ status: 'occupied', current_order_id: first });
    expect(await listParkedOrders(counter.outlet.id)).toEqual([]);
  });

  test('is written whole, and so is what changes when a part of it is taken off', async () => {
    const { outlet, owner } = counter;
    // The manager who approves the half-price discount below and is also named on the rice line.
    await addAccount({ id: 'dewi', role: 'manager', rights: ['can_discount_bypass_approval'] });
    const customerId = await saveCustomer({
      id: null,
      outletId: outlet.id,
      name: 'Pak Budi',
      userId: cashier,
    });
    await saveDeliveryPartner({ outletId: outlet.id, name: 'Kurir', phone: null, commissionPct: 0 });
    const { id: deliveryPartnerId } = (await getFirst<{ id: string }>('SELECT id FROM delivery_partners'))!;
    const egg = (await getFirst<{ id: string }>(
      "SELECT id FROM modifier_options WHERE name = 'Telur Ceplok'",
    ))!;
    // Makes the menu agree with the line of 0.5 kg that is ordered below.
    await run("UPDATE menu_items SET jual_pecahan = 1, satuan_jual = 'kg' WHERE name = 'Mie Goreng Ayam'");
    const [nasi, mie] = await cartOf(2, 1);
    // Half of two portions at 28,000 is 28,000. The spread brings that amount, and the keys after
    // it turn the nominal discount into one of 50 percent, so value and amount differ here.
    const half = {
      ...manual(28_000),
      value_type: 'percent',
      value: 50,
      approved_by: approvalBy('dewi'),
    } as const;
    // The line's price has to contain its options: 25,000 for the dish and 3,000 for the egg make
    // the 28,000 below.
    const option = { modifier_id: '', option_id: egg.id, option_name: 'Telur Ceplok', price: 3000 };
    const items: CartLine[] = [
      {
        ...nasi!,
        unit_price: 28_000,
        notes: 'pedas',
        teknisi_id: 'dewi',
        discount: half,
        modifiers: [option],
      },
      { ...mie!, quantity: 0.5, satuan: 'kg' },
    ];
    let bill = '';
    // Collects the rows that the callback writes, by table, with readable names in place of ids.
    // The bill's id is carried out through the outer variable, because the result is taken up by
    // the rows.
    const kept = await writtenBy(async () => {
      bill = await keep(items, {
        userId: cashier,
        orderType: 'delivery',
        deliveryPartnerId,
        customerId,
        customerName: 'Budi',
        customerPhone: '0812',
        customerAddress: 'Jl. Melati 2',
        notes: 'Pagar hijau',
        arena: { sesiId: 'sesi', meja: 'Meja 3' },
      });
    });
    const line = { order_id: 'orders', status: 'pending', is_taxable: 1, is_service_charged: 1 };
    const rice = {
      ...line,
      menu_item_id: 'Nasi Goreng Spesial',
      name: 'Nasi Goreng Spesial',
      unit_price: 28_000,
      notes: 'pedas',
      teknisi_id: 'dewi',
    };
    const egged = {
      order_item_id: 'Nasi Goreng Spesial',
      option_id: 'Telur Ceplok',
      option_name: 'Telur Ceplok',
      price: 3000,
      is_dirty: 0,
    };
    // The rice is 56,000 less 28,000 and the noodles are 0.5 × 22,000, so 39,000 is left to
    // charge. Service of 5 percent adds 1,950, and tax of 10 percent on 40,950 adds 4,095. That
    // makes 45,045, which is rounded by -45 to 45,000.
    expect(kept).toEqual({
      audit_log: [expect.objectContaining({ action: 'create_open' })],
      order_discounts: [
        {
          order_id: 'orders',
          order_item_id: 'Nasi Goreng Spesial',
          type: 'discount_item',
          value_type: 'percent',
          value: 50,
          amount: 28_000,
          approved_by: 'dewi',
          is_dirty: 0,
        },
      ],
      order_item_modifiers: [egged],
      order_items: [
        { ...rice, quantity: 2, subtotal: 56_000, discount_amount: 28_000, is_dirty: 0 },
        {
          ...line,
          menu_item_id: 'Mie Goreng Ayam',
          name: 'Mie Goreng Ayam',
          unit_price: 22_000,
          quantity: 0.5,
          satuan: 'kg',
          subtotal: 11_000,
          is_dirty: 0,
        },
      ],
      orders: [
        {
          local_order_number: 'T1-today-0001',
          status: 'open',
          shift_id: 'Pagi',
          outlet_id: 'Sorvena Cafe Pusat',
          user_id: 'Kasir Demo',
          order_type: 'delivery',
          delivery_partner_id: 'Kurir',
          customer_id: 'Pak Budi',
          customer_name: 'Budi',
          customer_phone: '0812',
          customer_address: 'Jl. Melati 2',
          notes: 'Pagar hijau',
          arena_sesi_id: 'sesi',
          arena_meja: 'Meja 3',
          price_level_id: 'Standard',
          subtotal: 67_000,
          discount_amount: 28_000,
          service_charge_amount: 1950,
          tax_amount: 4095,
          rounding_amount: -45,
          total: 45_000,
        },
      ],
    });

    // A customer code and name that belong to the old phone number. The save below changes the
    // number, and both have to go with it.
    await run("UPDATE orders SET pelanggan_kode = 'K-1', pelanggan_nama = 'Budi'");
    // With the dishes ready, the row that is cut off can show that it takes the kitchen's progress
    // along.
    await run("UPDATE order_items SET status = 'ready'");
    // Takes off one portion of rice and its discount in the same save, and hands the noodles back
    // untouched.
    const oneLess: Edit = ([first, second]) => [{ ...first!, quantity: 1, discount: null }, second!];
    // The audit entry and the kitchen note are written too, but are left out of the comparison.
    const {
      audit_log: _,
      kot_nota: __,
      ...saved
    } = await writtenBy(() =>
      save(bill, oneLess, {
        pembatalan: { alasan: 'Habis' },
        userId: owner,
        customerPhone: '0822',
        notes: '',
      }),
    );
    // Changed rows show only the columns that differ. The total, tax, service and rounding are
    // absent because the portion and the discount that went were both worth 28,000: 28,000 +
    // 11,000 is again 39,000. The cancelled portion gets a row with its own copy of the egg and no
    // longer counts in the subtotal. An empty note is stored as null.
    expect(saved).toEqual({
      order_discounts: [{ gone: 'order_discounts' }],
      order_item_modifiers: [egged],
      order_items: [
        { id: 'Nasi Goreng Spesial', quantity: 1, subtotal: 28_000, discount_amount: 0 },
        {
          ...rice,
          quantity: 1,
          subtotal: 28_000,
          status: 'ready',
          cancelled: 1,
          cancel_reason: 'Habis',
          created_at: expect.any(String),
        },
      ],
      orders: [
        {
          id: 'orders',
          subtotal: 39_000,
          discount_amount: 0,
          notes: null,
          customer_phone: '0822',
          pelanggan_kode: null,
          pelanggan_nama: null,
        },
      ],
      potongan_dilepas: [{ order_id: 'orders', discount_id: 'order_discounts', dicatat_pada: 'now' }],
    });
  });

  test('comes back as it was left, whether its discounts have rows or not', async () => {
    const [line] = await cartOf(2);
    const items = [{ ...line!, notes: 'pedas', discount: manual(1000) }];
    const bill = await keep(items, { notes: 'dekat jendela', orderDiscount: manual(500) });
    const cart = await resumeOrderToCart(bill);
    expect(cart).toMatchObject({ notes: 'dekat jendela', orderDiscount: manual(500) });
    expect(cart.items).toMatchObject([
      { notes: 'pedas', quantity: 2, jumlah_tersimpan: 2, discount: manual(1000) },
    ]);
    // One id for the discount of the line and one for that of the order.
    expect(cart.potonganDimuat).toHaveLength(2);

    // Without rows, the line's discount can still be rebuilt from the amount stored on the line,
    // as a manual nominal one. The order's own discount cannot, and comes back as null.
    await run('DELETE FROM order_discounts');
    const pulled = await resumeOrderToCart(bill);
    expect(pulled).toMatchObject({ orderDiscount: null, potonganDimuat: [] });
    expect(pulled.items[0]!.discount).toMatchObject({
      source: 'manual',
      value_type: 'nominal',
      amount: 1000,
    });
  });

  test('that loses its deposit to another order while it is checked is kept without', async () => {
    const values = [counter.outlet.id, todayWib()];
    // A seated guest of today whose deposit of 50,000 the new bill would take over.
    await run(
      `INSERT INTO dining_reservations (id, outlet_id, customer_name, reservation_date, arrival_time, deposit_amount, status)
       VALUES ('meja', ?, 'Ratna', ?, '18:00', 50000, 'seated')`,
      values,
    );
    // Slips a rival order in after the bill has been checked and before it is written. It has to
    // be set up directly before the keep, since it lands at the next change, whichever that is.
    landBeforeNextChange(`INSERT INTO orders (id, local_order_number, order_type, reservation_id, deposit_amount, status)
      VALUES ('lain', 'T2-1', 'dine_in', 'meja', 50000, 'open')`);
    const bill = await keep(await cartOf(1), { reservationId: 'meja' });
    // The guest's bill is not lost over this: it is stored beside the rival, without the
    // reservation and with a deposit of 0, so the 50,000 counts once.
    expect(await order(bill)).toMatchObject({ reservation_id: null, deposit_amount: 0 });
    expect(await query('SELECT id FROM orders')).toHaveLength(2);
  });

  test('of a pre-order without its reservation is not kept', async () => {
    // The tariff agreed for a pre-order, given here without a reservationId to go with it. The
    // refusal has to come before anything is written.
    const kunciPesanan = { ...counter.outlet, tax_type: 'pb1' } as const;
    await expect(keep(await cartOf(1), { kunciPesanan })).rejects.toThrow('Pesanan untuk nota ini tidak');
    expect(await query('SELECT 1 FROM orders')).toEqual([]);
  });
});

describe('saving a bill again', () => {
  test('gives the kitchen a raise as a line of its own, and leaves the discount to the first portions', async () => {
    const [line] = await cartOf(2);
    const bill = await keep([{ ...line!, discount: manual(1000) }]);
    // The two portions are already on the table, so a third one must not reopen their row.
    await run("UPDATE order_items SET status = 'served'");
    // From 2 to 3 leaves the served row at 2 and adds a pending row of 1. The kitchen then sees
    // only what it still has to make.
    await save(bill, ([saved]) => [{ ...saved!, quantity: 3 }]);
    expect(await lines(bill)).toMatchObject([
      { quantity: 2, status: 'served', discount_amount: 1000 },
      { quantity: 1, status: 'pending', discount_amount: 0 },
    ]);
    // The discount is not repeated for the added portion: there is still one row, of 1,000.
    expect(await query('SELECT amount FROM order_discounts')).toEqual([{ amount: 1000 }]);
  });

  test('cuts what is taken off into a row of its own, with reason, options and progress', async () => {
    const [line] = await cartOf(3);
    const option = (await getFirst<Tables['modifier_options']>(
      'SELECT * FROM modifier_options WHERE price > 0',
    ))!;
    const { id: option_id, modifier_id, name: option_name, price } = option;
    const modifiers = [{ modifier_id: modifier_id!, option_id, option_name, price: price! }];
    // The option's price is added to the unit price by hand, as a cart line carries its price with
    // options included.
    const bill = await keep([{ ...line!, modifiers, unit_price: line!.unit_price + price! }]);
    const lower: Edit = ([saved]) => [{ ...saved!, quantity: 1 }];

    // The error is caught as a value so that both its class and its content can be looked at. It
    // names the 2 portions of 3 that would go.
    const refusal = await save(bill, lower).catch((error: unknown) => error);
    expect(refusal).toBeInstanceOf(PerluPembatalanBarang);
    expect(refusal).toMatchObject({ barang: [{ quantity: 2 }] });
    // The spaces around it do not count, and a single letter is too short for a reason.
    await expect(save(bill, lower, { pembatalan: { alasan: ' a ' } })).rejects.toThrow('Isi alasan');
    // The refused saves have changed nothing, so this one again starts from 3 and cuts off 2.
    await save(bill, lower, BATAL);
    const [kept, cancelled] = await lines(bill);
    expect(kept).toMatchObject({ quantity: 1, cancelled: 0 });
    expect(cancelled).toMatchObject({
      quantity: 2,
      cancelled: 1,
      cancel_reason: 'Tamu batal',
      subtotal: 2 * kept!.unit_price,
    });
    // The options are copied to the cancelled row, so that it still tells what was ordered and its
    // price of two full portions can be explained.
    const options = 'SELECT option_id FROM order_item_modifiers WHERE order_item_id = ?';
    expect(await query(options, [cancelled!.id])).toEqual([{ option_id }]);
  });

  test('shows which size a guest has ordered by phone, and leaves the dish as it was sent', async () => {
    const bill = await keep(await cartOf(1));
    // Puts the size in its own column, apart from the name, as an order by phone brings it.
    await run("UPDATE order_items SET name = 'Es Teh', variant_name = 'Besar'");
    expect((await resumeOrderToCart(bill)).items[0]!.name).toBe('Es Teh (Besar)');
    // The cart's name is now "Es Teh (Besar)". Were it written back, the size would be in the name
    // and in its column, and the next resume would show it twice.
    await save(bill, ([line]) => [{ ...line!, notes: 'tanpa gula' }]);
    expect(await lines(bill)).toMatchObject([{ name: 'Es Teh', variant_name: 'Besar', notes: 'tanpa gula' }]);
  });

  test('follows what has changed of its options and of what is in its bundle', async () => {
    const [line] = await cartOf(1);
    // A bundle of two dishes, one of each, with the first two by name that are not bundles
    // themselves.
    await execute(`INSERT INTO menu_items (id, name, base_price, is_bundle) VALUES ('paket', 'Paket', 25000, 1);
      INSERT INTO menu_item_components (parent_item_id, child_item_id, quantity)
        SELECT 'paket', id, 1 FROM menu_items WHERE is_bundle = 0 ORDER BY name LIMIT 2`);
    const bundle = { ...line!, menu_item_id: 'paket', name: 'Paket' };
    const option = (option_name: string, price: number) => ({
      modifier_id: option_name,
      option_id: '',
      option_name,
      price,
    });
    // One option without a price and one with, to see that both are stored.
    const bill = await keep([{ ...bundle, modifiers: [option('Pedas', 0), option('Keju', 3000)] }]);
    // Reads options and bundle contents in the order in which they were written, so the results
    // can be compared as one list.
    const belongings = async () => [
      ...(await query('SELECT option_name, price FROM order_item_modifiers ORDER BY rowid')),
      ...(await query('SELECT quantity FROM order_item_components ORDER BY rowid')),
    ];
    expect(await belongings()).toEqual([
      { option_name: 'Pedas', price: 0 },
      { option_name: 'Keju', price: 3000 },
      { quantity: 1 },
      { quantity: 1 },
    ]);
    // The menu now has a bundle of one dish, three times. The stored bill does not follow until it
    // is saved again.
    await execute(`DELETE FROM menu_item_components WHERE rowid = (SELECT MAX(rowid) FROM menu_item_components);
      UPDATE menu_item_components SET quantity = 3`);
    // Pedas is dropped and Keju goes from 3,000 to 4,000. No reason is asked for, because the
    // number of bundles stays at 1.
    await save(bill, ([saved]) => [{ ...saved!, modifiers: [option('Keju', 4000)] }]);
    expect(await belongings()).toEqual([{ option_name: 'Keju', price: 4000 }, { quantity: 3 }]);
  });

  // A weighed dish is one piece, so a raise does not split it as it does with portions. From 0.5
  // to 0.75 kg the same row grows, is pending again and loses its ready time. From 0.5 to 0.25 kg
  // the row stays ready and the other 0.25 kg, at 25,000 a kilo, is cancelled for 6,250.
  test.each([
    ['more goes back to the kitchen', 0.75, { quantity: 0.75, status: 'pending', ready_at: null }, undefined],
    [
      'less leaves the rest as it is',
      0.25,
      { quantity: 0.25, status: 'ready' },
      { quantity: 0.25, subtotal: 6250 },
    ],
  ])('of what is weighed, %s', async (_, quantity, kept, cut) => {
    const [line] = await cartOf(1);
    await run("UPDATE menu_items SET jual_pecahan = 1, satuan_jual = 'kg' WHERE id = ?", [
      line!.menu_item_id,
    ]);
    const bill = await keep([{ ...line!, quantity: 0.5, satuan: 'kg' }]);
    await run("UPDATE order_items SET status = 'ready', ready_at = '2026-05-01'");
    // The reason is passed in both cases, though only the lower weight takes something off.
    await save(bill, ([saved]) => [{ ...saved!, quantity }], BATAL);
    const [first, second] = await lines(bill);
    expect(first).toMatchObject(kept);
    if (cut) expect(second).toMatchObject({ ...cut, cancelled: 1 });
    else expect(second).toBeUndefined();
  });

  // The status is worked out anew against the lowered quantity of 3. With 3 made and 3 served,
  // nothing is left to do and the line is served. With 2 served, one still waits to be brought, so
  // it is ready. Portions made beyond the 3 do not hold it back.
  test.each([
    [3, 3, 'served'],
    [3, 2, 'ready'],
    [5, 3, 'served'],
  ])('lowered to 3 when %d are made and %d served, the line is %s', async (made, served, status) => {
    const bill = await keep(await cartOf(5));
    // Only with all 5 made is the line ready beforehand; with 3 made it is still pending, and the
    // lowering alone has to move it on.
    await run('UPDATE order_items SET status = ?, jumlah_dibuat = ?, jumlah_diantar = ?', [
      made === 5 ? 'ready' : 'pending',
      made,
      served,
    ]);
    await save(bill, ([saved]) => [{ ...saved!, quantity: 3 }], BATAL);
    // The kept row comes first, as the cancelled portions are written after it.
    expect((await lines(bill))[0]).toMatchObject({ quantity: 3, status });
  });

  test('tells the server which manual discounts were let go, and no others', async () => {
    const bill = await keep(await cartOf(1, 1), { orderDiscount: manual(500) });
    const { id: shown } = (await getFirst<{ id: string }>('SELECT id FROM order_discounts'))!;
    // Copies the manual discount into one that a promotion gave. The values go in by position, so
    // this has to follow the order of the table's columns.
    await run(
      "INSERT INTO order_discounts SELECT 'dari-promo', order_id, (SELECT id FROM promotions), NULL, type, value_type, value, amount, NULL, 0, NULL, NULL, 0 FROM order_discounts",
    );
    // Says that the cart had loaded both discounts. Only the manual one is recorded as let go; the
    // promotion's is not.
    await save(bill, (items) => items, { potonganDimuat: [shown, 'dari-promo'] });
    expect(await query('SELECT discount_id FROM potongan_dilepas')).toEqual([{ discount_id: shown }]);
    // Once the server has the order, it needs no telling.
    await run('UPDATE orders SET is_dirty = 0');
    await save(bill, (items) => items, { potonganDimuat: [] });
    expect(await query('SELECT discount_id FROM potongan_dilepas')).toEqual([]);
  });

  // In the first case a save leaves the other tablet's 300 beside its own 500. In the second a
  // voucher of 200 is all that remains, in the place of the first discount.
  test.each([
    ['two tablets know each its own discount after another save', false, [500, 300]],
    ['who gave a discount sees that a voucher has taken its place', true, [200]],
  ])('%s', async (_, isReplaced, amounts) => {
    const bill = await keep(await cartOf(1), { orderDiscount: manual(500) });
    const given = (await getFirst<Tables['order_discounts']>('SELECT * FROM order_discounts'))!;
    const other = newId();
    // The discount of another tablet, which arrives after this bill was kept: the same row with an
    // id and an amount of its own.
    await runBatch([insertQuietly('order_discounts', { ...given, id: other, value: 300, amount: 300 })]);
    await runBatch([insertRow('vouchers', { id: 'voucher', code: 'HEMAT' })]);
    const voucher = { ...manual(200), source: 'voucher' as const, voucher_id: 'voucher' };
    // Without a voucher, undefined makes the helper keep the discount that the cart was resumed
    // with.
    await save(bill, (items) => items, {}, isReplaced ? voucher : undefined);
    const rows = await query<{ id: string; amount: number }>('SELECT id, amount FROM order_discounts');
    expect(rows.map(({ amount }) => amount)).toEqual(amounts);
    // The ids may be new after a save, so their families are compared. One row left means that it
    // has to belong to the family of the first discount.
    const families = [given.id, other].map(familyOf).slice(0, rows.length);
    expect(rows.map(({ id }) => familyOf(id))).toEqual(families);
  });

  // The customer code goes with the number. It stays for the same phone or when none is mentioned,
  // and is cleared when the phone is changed or emptied. Spaces around the number are cut off
  // first, and an empty one is stored as null.
  test.each([
    ['the same phone', '0812', { customer_phone: '0812', pelanggan_kode: 'K1' }],
    ['another phone', ' 0813 ', { customer_phone: '0813', pelanggan_kode: null }],
    ['no phone', '', { customer_phone: null, pelanggan_kode: null }],
    ['nothing said of it', undefined, { customer_phone: '0812', pelanggan_kode: 'K1' }],
  ])('with %s', async (_, customerPhone, stored) => {
    const bill = await keep(await cartOf(1), { customerPhone: '0812' });
    await run("UPDATE orders SET pelanggan_kode = 'K1'");
    await save(bill, (items) => items, { customerPhone });
    expect(await order(bill)).toMatchObject(stored);
  });

  test('keeps the tariff that a bill of the server brought', async () => {
    const bill = await keep(await cartOf(1));
    // Rates of the server that differ from the outlet's 5 percent service and 10 percent tax.
    await run(`UPDATE orders SET tax_rate_snapshot = 11, service_charge_rate_snapshot = 0,
      price_mode_snapshot = 'exclude', rounding_mode_snapshot = 'off', rounding_to_snapshot = 0`);
    // The helper hands over totals at the outlet's own rates, yet the stored ones follow the
    // bill's: 25,000 and 11 percent of it, 2,750, make 27,750, with no service and no rounding.
    await save(bill, (items) => items);
    expect(await order(bill)).toMatchObject({ total: 27_750, tax_amount: 2750, service_charge_amount: 0 });
  });
});

describe('a gift', () => {
  // The size of the gift as it is kept below, and as it has to come back once it is restored.
  const GIFT = { quantity: 2 };
  /** What became of a gift of two that the cart has dropped or halved. */
  test.each([
    ['dropped before it was made', '', 0, { cancelled: 1, cancel_reason: ALASAN_HADIAH_DITARIK }, undefined],
    [
      'dropped after it was made',
      "status = 'ready'",
      0,
      { cancelled: 1, cancel_reason: ALASAN_HADIAH_DIBATALKAN },
      undefined,
    ],
    ['halved before it was made', '', 1, { quantity: 1, cancelled: 0 }, undefined],
    [
      'halved after it was made',
      "status = 'ready'",
      1,
      { quantity: 1, cancelled: 0 },
      { quantity: 1, cancelled: 1, cancel_reason: ALASAN_HADIAH_BERKURANG },
    ],
  ])('%s', async (_, known, quantity, kept, cut) => {
    const bill = await keepWithGift();
    // Without a known status the gift stays pending, which is the case of one not yet made.
    if (known) await run(`UPDATE order_items SET ${known} WHERE added_by_promo IS NOT NULL`);
    // A quantity of 0 drops the line altogether. No reason is given here, unlike for a paid dish:
    // the save writes one itself.
    await save(bill, ([paid, gift]) => (quantity ? [paid!, { ...gift!, quantity }] : [paid!]));
    // The paid dish comes first and is skipped. A second gift row exists only when a made gift is
    // halved; one not yet made is just lowered in place.
    const [, first, second] = await lines(bill);
    expect(first).toMatchObject(kept);
    if (cut) expect(second).toMatchObject(cut);
    else expect(second).toBeUndefined();
  });

  test('that was made and withdrawn comes back as the same row', async () => {
    const bill = await keepWithGift();
    await run("UPDATE order_items SET status = 'ready' WHERE added_by_promo IS NOT NULL");
    await save(bill, ([paid]) => [paid!]);
    // Once withdrawn, the gift is no longer among the cart's items but is handed back apart from
    // them, so that it can be offered again.
    const { hadiahDitarik } = await resumeOrderToCart(bill);
    expect(hadiahDitarik).toMatchObject([GIFT]);
    // Putting it back as an ordinary line is refused, with the reason for which it was withdrawn.
    await expect(save(bill, (items) => [...items, ...hadiahDitarik])).rejects.toThrow(
      ALASAN_HADIAH_DIBATALKAN,
    );
    // Marked as restored, the cancelled row is opened again. There are still two rows afterwards,
    // and the gift is ready as before, so the kitchen does not make it twice.
    await save(bill, (items) => [
      ...items,
      ...hadiahDitarik.map((gift) => ({ ...gift, dipulihkan: true as const })),
    ]);
    const stored = await lines(bill);
    expect(stored).toHaveLength(2);
    expect(stored[1]).toMatchObject({ ...GIFT, cancelled: 0, cancel_reason: null, status: 'ready' });
  });

  async function keepWithGift(): Promise<string> {
    const { id: added_by_promo } = (await getFirst<{ id: string }>('SELECT id FROM promotions'))!;
    const [paid, gift] = await cartOf(1, 2);
    // The discount is worth both portions in full, so the gift adds nothing to the bill.
    const discount = {
      ...manual(2 * gift!.unit_price),
      source: 'promo',
      promotion_id: added_by_promo,
    } as const;
    return keep([paid!, { ...gift!, discount, added_by_promo }]);
  }
});

describe('what an earlier shift left', () => {
  let bill: string;
  // Runs after the outer hook, so the counter is there already. The bill has to be kept before its
  // shift is closed; only then is it one that an earlier shift left.
  beforeEach(async () => {
    bill = await keep(await cartOf(2), { orderDiscount: manual(500) });
    const { shiftId, owner: userId } = counter;
    // Lets the shift close although a bill is open, with the reason for leaving it to the next.
    const hand = { forceCloseWithOpenOrders: true, alasanWaris: 'Masih makan' };
    await closeShift({ shiftId, userId, closingCashActual: 100_000, ...hand });
  });
  const lower: Edit = ([line]) => [{ ...line!, quantity: 1 }];

  test('is taken off the bill only by a superior, whose name goes with it', async () => {
    // A reason alone does not do for a cashier here: taking something off needs the approval of a
    // superior as well.
    await expect(save(bill, lower, { ...BATAL, userId: cashier })).rejects.toThrow(
      'persetujuan owner atau manajer',
    );
    const approvedBy = approvalBy(await userOf('manager'));
    // The same cashier and the same change pass with a manager's approval, which is then stored on
    // the order.
    await save(bill, lower, { pembatalan: { alasan: 'Tamu batal', approvedBy }, userId: cashier });
    expect(await order(bill)).toMatchObject({ batal_disetujui_oleh: approvedBy });
    // Nothing is taken off this time, so the save goes through without a reason.
    await save(bill, ([line]) => [line!], {});
  });

  test('keeps the discount that it came with, also one without a row, whoever saves it', async () => {
    // Leaves a discount that only the line itself knows of. Saving it unchanged must neither lose
    // it nor take it for a new one.
    await execute('DELETE FROM order_discounts; UPDATE order_items SET discount_amount = 1000;');
    await save(bill, (items) => items, { userId: cashier });
    expect(await lines(bill)).toMatchObject([{ discount_amount: 1000 }]);
    // What the line came with is the limit: 1,000 passes for a cashier, 1,001 does not.
    const raise: Edit = ([line]) => [{ ...line!, discount: manual(1001) }];
    await expect(save(bill, raise, { userId: cashier })).rejects.toThrow('hanya bisa ditambah owner');
  });

  test('gets a larger manual discount only from a superior', async () => {
    // Saves the same lines as the cashier, with a manual discount on the order and, where given,
    // somebody's approval.
    const give = (amount: number, approver?: string) =>
      save(
        bill,
        (items) => items,
        { userId: cashier },
        {
          ...manual(amount),
          approved_by: approver ? approvalBy(approver) : null,
        },
      );
    // Less than the 500 it came with needs no approval, and neither does the same amount again.
    await give(400);
    await give(400);
    // The limit has moved along with the stored discount: 401 is refused although the bill once
    // had 500.
    await expect(give(401)).rejects.toThrow('hanya bisa ditambah owner atau manajer');
    // An approval counts only from a superior, so the cashier's own does not help.
    await expect(give(401, cashier)).rejects.toThrow('hanya bisa ditambah owner atau manajer');
    await give(401, await userOf('manager'));
  });
});

describe('paying a bill', () => {
  test('fills in what is missing of the buyer and keeps the rest', async () => {
    const bill = await keep(await cartOf(1), { customerName: 'Sri' });
    // A receipt code that the bill has already. Paying must keep it.
    await run("UPDATE orders SET struk_kode = 'kodelama1234'");
    const buyer = {
      customerName: 'Tono',
      customerPhone: ' 0812 ',
      customerAddress: 'Jl. Mawar 1',
      notes: '',
    };
    // The name Sri is there and stays, so Tono is ignored. The phone and the address were missing
    // and are filled in, the phone without its spaces.
    await pay(bill, buyer);
    expect(await order(bill)).toMatchObject({
      customer_name: 'Sri',
      customer_phone: '0812',
      customer_address: 'Jl. Mawar 1',
      notes: '',
      struk_kode: 'kodelama1234',
    });
  });

  test('that is delivered adds the way and who goes it', async () => {
    await saveDeliveryPartner({ outletId: counter.outlet.id, name: 'Kurir', phone: null, commissionPct: 0 });
    const { id: partnerId } = (await getFirst<{ id: string }>('SELECT id FROM delivery_partners'))!;
    const bill = await keep(await cartOf(1), { orderType: 'delivery' });
    // The sale is worked out from the dishes alone. The fee of 9,000 comes on top, without service
    // or tax, and the cash is raised to match the new total.
    const { totals, payment } = cashSale(counter, await cartOf(1));
    const total = totals.total + 9000;
    await pay(bill, {
      delivery: { partnerId, fee: 9000 },
      totals: { ...totals, total },
      payment: { ...payment, cashTendered: total },
    });
    expect(await order(bill)).toMatchObject({ delivery_partner_id: partnerId, delivery_fee: 9000, total });
  });

  test('asks what was ordered, whatever the menu says since', async () => {
    const bill = await keep(await cartOf(1));
    const { total, tax_amount } = await order(bill);
    // Changes both the price and what is charged on it. Were the dish looked up again at payment,
    // the total and the tax would come out different.
    await run('UPDATE menu_items SET base_price = base_price + 1000, is_taxable = 0, is_service_charged = 0');
    await pay(bill);
    expect(await order(bill)).toMatchObject({ status: 'paid', total, tax_amount });
  });

  test('leaves the bill to its waiter, unless the tip is for another', async () => {
    const [waiter, other] = [await userOf('manager'), cashier];
    const bills = [await keep(await cartOf(1), { waiterId: waiter })];
    bills.push(await keep(await cartOf(1), { waiterId: waiter }));
    // No waiter is named here, so the stored one stays; the second payment names another, who
    // takes his place.
    await pay(bills[0]!);
    await pay(bills[1]!, { waiterId: other });
    expect([(await order(bills[0]!)).waiter_id, (await order(bills[1]!)).waiter_id]).toEqual([waiter, other]);
  });

  test('takes over the large discounts that an owner gave alone, whoever is at the counter then', async () => {
    // Neither discount carries an approval, as the helper sets none. They are given under the
    // owner's own name, before a cashier takes the payment.
    const bill = await keep(await cartOf(1, 1), { orderDiscount: manual(20_000) });
    await save(bill, ([first, ...others]) => [{ ...first!, discount: manual(9000) }, ...others]);
    await pay(bill, { userId: cashier });
    // A single distinct value means that the order's and the line's discount both carry the owner,
    // and neither is left empty or put to the cashier.
    expect(await query('SELECT DISTINCT approved_by FROM order_discounts')).toEqual([
      { approved_by: counter.owner },
    ]);
  });

  test('on account leaves a debt of what the deposit has not paid', async () => {
    const bill = await keep(await cartOf(1));
    // Opens payment on account for the outlet and gives a deposit far above the price of one dish.
    // The debt then ends at 0 and does not go below it.
    await execute('UPDATE outlets SET payment_credit = 1; UPDATE orders SET deposit_amount = 90000;');
    const payment = { method: 'credit' as const, cashTendered: null, changeAmount: null, proofImage: null };
    // A debt needs a debtor: without a customer's name the payment is refused.
    await expect(pay(bill, { payment })).rejects.toThrow('Nama pelanggan wajib diisi');
    const receivable = {
      customerId: null,
      customerName: 'Bu  Sri',
      customerPhone: '',
      dueDate: null,
      notes: '',
    };
    // The double space in the name is stored as one, and the empty note is replaced by the order's
    // number.
    await pay(bill, { payment, receivable });
    const { local_order_number } = await order(bill);
    expect(await getFirst('SELECT customer_name, amount, notes FROM receivables')).toEqual({
      customer_name: 'Bu Sri',
      amount: 0,
      notes: `Order ${local_order_number}`,
    });
  });

  test('takes more of what was weighed at the price at which it was ordered', async () => {
    const [line] = await cartOf(1);
    await run("UPDATE menu_items SET jual_pecahan = 1, satuan_jual = 'kg'");
    const bill = await keep([{ ...line!, quantity: 1.2, satuan: 'kg' }]);
    // The menu price rises after the order. At payment the line must still count at the old price.
    await run('UPDATE menu_items SET base_price = base_price + 5000');
    const { items } = await resumeOrderToCart(bill);
    // 1.5 kg at the 25,000 of the order is 37,500; at the raised price it would be 45,000.
    const heavier = [{ ...items[0]!, quantity: 1.5 }];
    const { payment, totals } = cashSale(counter, heavier);
    // The lines, the payment and the totals are replaced together, so that the three agree on the
    // heavier weight.
    await pay(bill, { items: heavier, payment, totals });
    expect(await order(bill)).toMatchObject({ status: 'paid', subtotal: line!.unit_price * 1.5 });
  });

  test('needs an open shift, unless the outlet works without', async () => {
    const bill = await keep(await cartOf(1));
    await expect(pay(bill, { shiftId: null })).rejects.toThrow(
      'Buka shift dulu sebelum menerima pembayaran.',
    );
    // Switches the rule off for the outlet, after which the same payment goes through.
    await run("UPDATE app_settings SET value = '0' WHERE key = 'shift_required'");
    await pay(bill, { shiftId: null });
    // The bill was kept during a shift, but the shift of the payment is what it ends with, here
    // none.
    expect(await order(bill)).toMatchObject({ status: 'paid', shift_id: null });
  });
});

/**
 * A discount in money, so value and amount are the same. It has no approval; a test that needs
 * one, or another source, spreads this and overrides the keys.
 */
function manual(amount: number): AppliedDiscount {
  const none = { promotion_id: null, voucher_id: null, approved_by: null };
  return { source: 'manual', value_type: 'nominal', value: amount, amount, label: 'Diskon', ...none };
}

async function keep(items: CartLine[], changes: Partial<OpenOrderRequest> = {}): Promise<string> {
  // An open bill has no payment yet, so that part of the sale is dropped. The changes go in twice:
  // first for the totals, as with a discount on the order, and then last in the request, where
  // they win over the sale and over the empty partner.
  const { payment: _, ...sale } = cashSale(counter, items, changes);
  return (await saveOrderOpen({ ...sale, deliveryPartnerId: null, ...changes })).orderId;
}

/** Resumes the bill, changes its lines and saves it. */
async function save(
  bill: string,
  edit: Edit,
  options: Partial<OpenOrderUpdateOptions> = {},
  discount?: AppliedDiscount,
): Promise<void> {
  const cart = await resumeOrderToCart(bill);
  const items = edit(cart.items);
  // Without a discount of its own, a save keeps the one that the bill has. The helper can replace
  // it but not remove it.
  const orderDiscount = discount ?? cart.orderDiscount;
  const totals = calculateOrderTotals(items, counter.outlet, orderDiscount ? [orderDiscount] : []);
  const { potonganDimuat } = cart;
  // The ids of the loaded discounts go along, so that the save can tell what this cart knew of
  // from what another tablet has added. The options come last and can replace them and the owner.
  await updateOpenOrder(bill, items, totals, orderDiscount, {
    userId: counter.owner,
    potonganDimuat,
    ...options,
  });
}

async function pay(bill: string, changes: Partial<PromoteToPaidRequest> = {}): Promise<void> {
  // Pays the bill as it is stored at this moment, including what was saved since it was kept.
  const { items, orderDiscount, potonganDimuat } = await resumeOrderToCart(bill);
  const { payment, totals } = cashSale(counter, items, { orderDiscount });
  const { owner: userId, shiftId } = counter;
  const paid = { orderId: bill, userId, shiftId, payment, totals, items, orderDiscount, potonganDimuat };
  // A change replaces a whole key, and nothing is worked out again afterwards. Whoever changes the
  // totals has to pass a payment that fits.
  await promoteOpenOrderToPaid({ ...paid, ...changes });
}

async function order(id: string): Promise<Tables['orders']> {
  // The id has to exist: the assertion hides an absent row from the types, and a test would then
  // fail at its first use.
  return (await getFirst<Tables['orders']>('SELECT * FROM orders WHERE id = ?', [id]))!;
}

function lines(bill: string): Promise<Line[]> {
  // In the order of writing, so rows that a save adds come after those that were kept. The tests
  // pick lines by position and rely on this.
  return query<Line>('SELECT * FROM order_items WHERE order_id = ? ORDER BY rowid', [bill]);
}
