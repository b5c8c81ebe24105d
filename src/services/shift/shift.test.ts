/*
 * Runs the life of a cash drawer against a test database: opening, counting, closing and what is
 * left for the next shift. The tests call the services through the helpers open, count and close
 * at the bottom, which fill in the sample cashier and outlet, and then read the tables or the
 * audit log to see what was really stored. The ids those helpers need are set afresh before each
 * test, so they can't be used while the test tables are being built. Several tests place a change
 * between the reading and the writing of a service, to show that its result rests on the state at
 * the time of writing.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { execute, getFirst, query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { readSetting } from '@/db/settings';
import { insertRow } from '@/db/statements';
import { parseInheritedOrders } from '@/lib/order/unpaid-orders';
import { openOrdersOfShift } from '@/services/order/lists/open-orders';
import { saveOrder } from '@/services/order/pay/save-paid';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import { approvalBy } from '#test/accounts';
import { landBeforeNextChange, openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, userOf } from '#test/sale';
import { writtenBy } from '#test/written';
import { closeShift, type CloseShiftRequest } from './close-shift';
import { countDrawer, readDrawerCount } from '@/services/cash/drawer-count';
import { readLastClose, readLeftoverCash, splitLeftoverCash } from '@/services/cash/leftover-cash';
import { earliestOpenDrawerTime, listOpenDrawers } from '@/services/cash/open-drawers.service';
import { ShiftMasihTerbukaDiPerangkatLain } from '@/services/cash/other-device-drawer';
import { listShifts } from '@/services/cash/listed-shifts';
import { shiftRecapPeople } from '@/services/cash/shift.service';
import { type OpenShiftRequest, openShift } from './open-shift';

let outlet: Tables['outlets'];
let owner: string;
let manager: string;
let cashier: string;

beforeEach(async () => {
  await openTestDatabase({ sample: true });
  outlet = (await getFirst<Tables['outlets']>('SELECT * FROM outlets'))!;
  [owner, manager, cashier] = [await userOf('owner'), await userOf('manager'), await userOf('cashier')];
});

describe('opening', () => {
  // The name of one space is stored as null, because openShift trims it, so the refusal falls back
  // to "(tanpa nama)".
  test.each([
    ['Pagi', 'Shift "Pagi" masih terbuka untuk user ini.'],
    [' ', 'Shift "(tanpa nama)" masih terbuka untuk user ini.'],
  ])('a second drawer is refused while shift "%s" is open', async (name, message) => {
    await open({ name });
    await expect(open()).rejects.toThrow(message);
    // The open drawer hinders its own user only: the manager can open one at the same outlet.
    await open({ userId: manager });
  });

  test('is written whole', async () => {
    // The expected rows show names and 'now' where openShift stores ids and a time, so they can be
    // written down exactly. Name and notes are given with spaces around them to show that both are
    // trimmed.
    expect(await writtenBy(() => open({ name: ' Pagi ', notes: ' Laci baru ' }))).toEqual({
      audit_log: [expect.objectContaining({ action: 'open', user_id: 'Kasir Demo', target_id: 'Pagi' })],
      shifts: [
        {
          outlet_id: 'Sorvena Cafe Pusat',
          user_id: 'Kasir Demo',
          name: 'Pagi',
          notes: 'Laci baru',
          opened_at: 'now',
          opening_cash: 100_000,
          status: 'open',
        },
      ],
    });
  });

  test('two taps open one drawer', async () => {
    // allSettled waits for both and keeps the refusal as a value. Which of the two wins doesn't
    // matter, hence the sorting before the comparison.
    const taps = await Promise.allSettled([open(), open()]);
    expect(taps.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
    expect(await query('SELECT id FROM shifts')).toHaveLength(1);
  });

  test('a cashier whose drawer is open on another tablet needs a superior', async () => {
    // Gives each user a drawer on the other device, with an id made from the role, such as
    // 'laci-cashier'.
    await run(
      `INSERT INTO laci_terbuka_pusat (id, outlet_id, user_id, device_id, device_name, opened_at)
       SELECT 'laci-' || role, ?, id, 'd2', 'Tablet 2', '2026-05-01T01:00:00.000Z' FROM users`,
      [outlet.id],
    );
    // The owner has such a row as well and still opens without approval, so findOtherDeviceDrawer
    // must report nothing for the owner; open would throw otherwise.
    await open({ userId: owner });
    await expect(open()).rejects.toBeInstanceOf(ShiftMasihTerbukaDiPerangkatLain);
    await expect(open()).rejects.toThrow('Shift Anda di Tablet 2 masih terbuka sejak');
    // An approval is present here, so the special error no longer applies; it is the approver's
    // rank that fails.
    await expect(open({ approvedBy: approvalBy(cashier) })).rejects.toThrow(
      'Penyetuju buka shift harus owner',
    );
    const shiftId = await open({ approvedBy: approvalBy(manager) });
    const entry = await lastAudit('open', shiftId);
    expect(entry).toMatchObject({
      approved_by: manager,
      detail: { shiftLainMasihTerbuka: { id: 'laci-cashier', perangkat: 'Tablet 2' } },
    });
  });

  test('a drawer that this tablet knows is never taken for one elsewhere', async () => {
    const shiftId = await open();
    // The row carries the id of the shift just opened here, as if the list of open drawers had not
    // yet heard of its closing.
    await run(
      "INSERT INTO laci_terbuka_pusat (id, outlet_id, user_id, opened_at) VALUES (?, ?, ?, '2026-05-01')",
      [shiftId, outlet.id, cashier],
    );
    await run("UPDATE shifts SET status = 'closed'");
    // With an approval given, the opening succeeds whether or not a drawer is found elsewhere. The
    // audit entry then tells the two cases apart, because openShift records the approver only if
    // one was found.
    await open({ approvedBy: approvalBy(manager) });
    expect(
      await getFirst("SELECT approved_by FROM audit_log WHERE action = 'open' ORDER BY rowid DESC"),
    ).toEqual({ approved_by: null });
  });

  // NaN stands beside -1 because a plain "less than zero" check would let it pass.
  test.each([-1, Number.NaN])('with %d rupiah is refused', async (openingCash) => {
    await expect(open({ openingCash })).rejects.toThrow('Modal awal tidak boleh negatif.');
  });
});

describe('counting', () => {
  test('holds until money moves, and a cashier who counts blind counts again only with a superior', async () => {
    const counter = await openCounter(100_000, 'cashier');
    const first = await count(counter.shiftId, 100_000);
    // Nothing has moved since, so the same amount gives back the first count, its time included,
    // instead of making a new one.
    expect(await count(counter.shiftId, 100_000)).toEqual(first);

    // The cash sale brings 28,900 into the drawer, which makes the first count outdated: 100,000 +
    // 28,900 = 128,900 should be there now.
    await saveOrder(cashSale(counter, await cartOf(1)));
    await expect(count(counter.shiftId, 100_000)).rejects.toThrow('memerlukan persetujuan manager');
    await expect(count(counter.shiftId, 129_000, cashier)).rejects.toThrow('Penyetuju hitung ulang harus');
    const second = await count(counter.shiftId, 129_000, manager);
    // The recount replaces the amount but keeps the earlier one in sebelumnya. The counted 129,000
    // is 100 above what should be there, and that is accepted: a count records what was found.
    expect(second).toMatchObject({
      amount: 129_000,
      approvedBy: manager,
      kasSeharusnya: 128_900,
      sebelumnya: [{ amount: 100_000, userId: cashier, at: first.at }],
    });

    // Once the outlet no longer counts blind, the recount goes through without an approver. Two
    // earlier counts are then on record.
    await run('UPDATE outlets SET hitung_buta = 0');
    expect((await count(counter.shiftId, 128_900)).sebelumnya).toHaveLength(2);
    // The pattern matches 'count' and 'recount' alike. Three entries for six calls show that
    // neither the repeated count nor the two refused ones left a trace.
    const audited = await query("SELECT action FROM audit_log WHERE action LIKE '%count' ORDER BY rowid");
    expect(audited).toEqual([{ action: 'count' }, { action: 'recount' }, { action: 'recount' }]);
  });

  // Rupiah are counted in whole numbers, so half a rupiah is refused like a negative amount or
  // NaN.
  test.each([-1, 0.5, Number.NaN])('%d rupiah is no count', async (amount) => {
    const { shiftId } = await openCounter(100_000, 'cashier');
    await expect(count(shiftId, amount)).rejects.toThrow('Hasil hitung laci tidak valid.');
  });
});

describe('closing', () => {
  /** Who closes, with what and where, and the refusal. */
  type Attempt = Partial<CloseShiftRequest> & { approver?: 'cashier' | 'manager' };
  // Each row holds the test's name, what differs from a proper closing, a part of the expected
  // message and, where needed, the SET clause that takes a right away. The approver is given as a
  // role, since the ids don't exist yet when this table is built.
  const REFUSED: [string, Attempt, string, sql?: string][] = [
    ['without a count of money', { closingCashActual: -1 }, 'Cash aktual tidak boleh negatif.'],
    ['without the right', {}, 'Tutup shift memerlukan persetujuan', 'can_close_shift = 0'],
    ['approved by a cashier', { approver: 'cashier' }, 'Penyetuju tutup shift', 'can_close_shift = 0'],
    ['approved without the right', { approver: 'manager' }, 'Penyetuju tutup shift', 'can_close_shift = 0'],
    ['with less than counted', { closingCashActual: 90_000 }, 'sudah dikunci'],
    ['with more than counted', { closingCashActual: 100_001 }, 'sudah dikunci'],
    ['leaving less than nothing', { kasDitinggal: -1 }, 'tidak boleh negatif'],
    ['leaving more than there is', { kasDitinggal: 100_001 }, 'tidak boleh melebihi'],
    ['giving the rest to nobody', { kasDitinggal: 0, setorKepada: ' B ' }, 'Tulis kepada siapa'],
  ];
  test.each(REFUSED)(
    '%s is refused and leaves the drawer open',
    async (_, { approver, ...change }, message, rights) => {
      const { shiftId } = await openCounter(100_000, 'cashier');
      // The count fixes the amount at 100,000. The rows that close with 90,000 and 100,001
      // therefore deviate from it, the second by a single rupiah.
      await count(shiftId, 100_000);
      // Without a WHERE this takes the right from all users, the manager included. That is why an
      // approval by the manager fails as well.
      if (rights) await run(`UPDATE user_permissions SET ${rights}`);
      const approvedBy = approver ? approvalBy({ cashier, manager }[approver]) : null;
      await expect(close(shiftId, 100_000, { ...change, approvedBy })).rejects.toThrow(message);
      // A refusal has to leave both the shift and the count as they were, so that the cashier can
      // correct the entry and try again.
      expect(await getFirst('SELECT status, closed_at FROM shifts')).toEqual({
        status: 'open',
        closed_at: null,
      });
      expect(await readDrawerCount(shiftId)).toMatchObject({ amount: 100_000 });
    },
  );

  test('keeps what was counted, what was missing, what stays and who has the rest', async () => {
    const { shiftId } = await openCounter(100_000, 'cashier');
    // The notes add up to the counted amount: 1 × 50,000 + 2 × 20,000 + 9 × 1,000 = 99,000.
    const denominations = { 50_000: 1, 20_000: 2, 1000: 9 };
    await countDrawer({ shiftId, amount: 99_000, denominations, userId: cashier });
    const change = {
      closingDenominations: denominations,
      notes: ' Kembalian kurang ',
      kasDitinggal: 30_000,
      setorKepada: ' Bu Sri ',
    };
    // The drawer was opened with 100,000 and nothing was sold, so 1,000 is missing. The audit
    // entry must contain the count, because the stored count itself is removed by the closing.
    const counted = { amount: 99_000, userId: 'Kasir Demo', kasSeharusnya: 100_000 };
    expect(await writtenBy(() => close(shiftId, 99_000, change))).toEqual({
      app_settings: [
        { key: 'sisa_laci:Sorvena Cafe Pusat', value: { jumlah: 30_000, nama: 'Pagi', ditutup: 'now' } },
        { gone: 'hitung_laci:Pagi' },
      ],
      audit_log: [
        {
          category: 'shift',
          action: 'close',
          user_id: 'Kasir Demo',
          user_name: 'Kasir Demo',
          target_type: 'shift',
          target_id: 'Pagi',
          shift_id: 'Pagi',
          detail: {
            expected: 100_000,
            actual: 99_000,
            difference: -1000,
            pemilikLaci: 'Kasir Demo',
            approvedBy: null,
            kasDitinggal: 30_000,
            setorKepada: 'Bu Sri',
            pesananDiwariskan: [],
            alasanWaris: null,
            hitungan: { ...counted, at: expect.any(String), approvedBy: null, basi: false, sebelumnya: [] },
          },
        },
      ],
      shifts: [
        {
          id: 'Pagi',
          status: 'closed',
          closed_at: 'now',
          closing_cash_expected: 100_000,
          closing_cash_actual: 99_000,
          cash_difference: -1000,
          closing_denominations: denominations,
          notes: 'Kembalian kurang',
          kas_ditinggal: 30_000,
          setor_kepada: 'Bu Sri',
        },
      ],
    });
  });

  test('over a stale count is left to a superior, and told', async () => {
    const counter = await openCounter(100_000, 'cashier');
    await count(counter.shiftId, 100_000);
    await saveOrder(cashSale(counter, await cartOf(1)));
    // The sale came after the count, so the cashier is sent to count again, even though the amount
    // given equals the count.
    await expect(close(counter.shiftId, 100_000)).rejects.toThrow('Hitung ulang laci sebelum menutup shift.');
    // The manager may close over the stale count, and with another amount than the counted
    // 100,000. The difference is taken from what should be there: 128,000 - 128,900 = -900.
    const closed = await close(counter.shiftId, 128_000, { userId: manager });
    expect(closed).toMatchObject({ expected: 128_900, actual: 128_000, difference: -900 });
    expect((await lastAudit('close', counter.shiftId)).detail).toMatchObject({
      difference: -900,
      pemilikLaci: cashier,
      hitungan: { amount: 100_000, basi: true },
    });
    // The drawer's cashier and the person who closed it are kept apart. There is no approver,
    // since the manager closed it in person and not by approving.
    expect(await shiftRecapPeople(counter.shiftId)).toEqual({
      kasir: 'Kasir Demo',
      outlet: outlet.receipt_business_name,
      penutup: 'Manajer Demo',
      penyetuju: null,
    });
  });

  test('hands the unpaid orders on with a reason, and the next cashier declares to have them', async () => {
    const counter = await openCounter(100_000, 'cashier');
    // Takes the payment out of the sale, so that the same cart can be saved as an unpaid order.
    const { payment: _, ...sale } = cashSale(counter, await cartOf(1));
    for (let index = 0; index < 7; index += 1) await saveOrderOpen({ ...sale, deliveryPartnerId: null });
    // As a waiter has saved it.
    await run('UPDATE orders SET shift_id = NULL WHERE id = (SELECT MAX(id) FROM orders)');
    const { shiftId } = counter;
    // The message names five orders and counts the others: the pattern asks for four numbers with
    // a comma and one without, which leaves 7 - 5 = 2.
    await expect(close(shiftId, 100_000)).rejects.toThrow(
      /Masih ada 7 order belum dibayar \((\S+, ){4}\S+ dan 2 lainnya\)\./,
    );
    const force = { forceCloseWithOpenOrders: true };
    // The reason is judged without its surrounding spaces, and a single letter is not enough.
    await expect(close(shiftId, 100_000, { ...force, alasanWaris: ' a ' })).rejects.toThrow('Tulis alasan');
    const handOn = { ...force, alasanWaris: ' Tamu masih makan ' };
    // From here on the outlet demands a superior's approval for handing orders on, so the same
    // request needs more than a reason.
    await run('UPDATE outlets SET waris_wajib_atasan = 1');
    await expect(close(shiftId, 100_000, handOn)).rejects.toThrow('mewajibkan persetujuan');
    await close(shiftId, 100_000, { ...handOn, approvedBy: approvalBy(manager) });

    const closed = (await getFirst<Tables['shifts']>('SELECT * FROM shifts'))!;
    const inherited = parseInheritedOrders(closed.pesanan_diwariskan);
    expect(inherited.alasan).toBe('Tamu masih makan');
    // Nothing of it is made yet, but all of it is left to the next shift.
    const whole = await query<{ total: number }>(
      "SELECT total FROM orders WHERE status = 'open' ORDER BY created_at",
    );
    expect(whole).toHaveLength(7);
    // Compares the orders in the sequence in which they were created, so the stored list must keep
    // it.
    expect(inherited.pesanan).toMatchObject(
      whole.map(({ total }) => ({ tempat: 'Bawa pulang', pelanggan: null, total })),
    );
    // Guards the comparison above, which would also hold if each total were zero.
    expect(whole[0]!.total).toBeGreaterThan(0);

    // The next drawer belongs to another user, which shows that the unpaid orders concern whoever
    // opens next at the outlet. After the declaration the new shift answers for all seven.
    await expect(open({ userId: manager })).rejects.toThrow('Ada 7 pesanan belum dibayar');
    const next = await open({ userId: manager, terimaWarisan: true });
    expect(await openOrdersOfShift(outlet.id, next)).toHaveLength(7);
  });

  test('hears of every unpaid bill that no other open drawer answers for', async () => {
    const { shiftId } = await openCounter(100_000, 'cashier');
    const other = await openCounter(100_000, 'manager');
    // Sets up the doubtful cases. 'tablet-2' is known only from the list of drawers elsewhere,
    // 'tablet-3' is on that list and also open in shifts, and 'kemarin' is still on the list
    // although its shift is closed here.
    await execute(`INSERT INTO shifts (id, outlet_id, opened_at, status) SELECT 'kemarin', id, '', 'closed' FROM outlets
        UNION ALL SELECT 'tablet-3', id, '', 'open' FROM outlets;
      INSERT INTO laci_terbuka_pusat (id, outlet_id, opened_at, device_id)
        SELECT value, outlets.id, '', 'lain' FROM outlets, json_each('["tablet-2", "tablet-3", "kemarin"]')`);
    // Each bill is given by its shift_id and its shift_id_asal. The pair in 'taken over' names two
    // open drawers, and the first one must count. 'tutup' appears in neither table of drawers, so
    // it stands for one that is no longer open.
    const bills: Readonly<Record<string, [shift: string | null, from: string | null]>> = {
      own: [shiftId, null],
      'taken over': [shiftId, 'tablet-2'],
      'of nobody': [null, null],
      inherited: ['kemarin', null],
      'of a drawer closed elsewhere': [null, 'tutup'],
      'of the other drawer': [other.shiftId, null],
      'of another tablet': [null, 'tablet-2'],
    };
    await runBatch(
      Object.entries(bills).map(([id, [shift_id, shift_id_asal]]) =>
        insertRow('orders', {
          id,
          local_order_number: id,
          order_type: 'takeaway',
          outlet_id: outlet.id,
          status: 'open',
          total: 1000,
          shift_id,
          shift_id_asal,
        }),
      ),
    );
    const heard = async (id: string) =>
      (await openOrdersOfShift(outlet.id, id)).map((order) => order.id).toSorted();
    // No open drawer answers for these two, so both open shifts on this tablet hear of them.
    const alone = ['inherited', 'of a drawer closed elsewhere'];
    expect(await heard(shiftId)).toEqual([...alone, 'own', 'taken over'].toSorted());
    expect(await heard(other.shiftId)).toEqual([...alone, 'of the other drawer'].toSorted());
    // The four are the two bills without a drawer plus 'own' and 'taken over'. 'of nobody' is not
    // among them while the manager's drawer is open too.
    await expect(close(shiftId, 100_000)).rejects.toThrow('Masih ada 4 order belum dibayar');
    // What is nobody's is left to the last one on this tablet.
    await run("UPDATE shifts SET status = 'closed' WHERE id = ?", [other.shiftId]);
    // The open row of 'tablet-3' doesn't stop this shift from being the last one here, because
    // that drawer is listed for another device.
    expect(await heard(shiftId)).toContain('of nobody');
  });

  test('leaves the next shift its cash, and no count behind', async () => {
    const [{ shiftId }, other] = [
      await openCounter(100_000, 'cashier'),
      await openCounter(100_000, 'manager'),
    ];
    await count(shiftId, 100_000);
    await countDrawer({ shiftId: other.shiftId, amount: 100_000, userId: manager });
    // All of the 100,000 stays in the drawer, so nothing is left to hand over and the receiver's
    // name is dropped instead of stored.
    await close(shiftId, 100_000, { kasDitinggal: 100_000, setorKepada: 'Bu Sri' });
    expect(await getFirst('SELECT kas_ditinggal, setor_kepada FROM shifts WHERE id = ?', [shiftId])).toEqual({
      kas_ditinggal: 100_000,
      setor_kepada: null,
    });
    expect(await readLeftoverCash(outlet.id)).toMatchObject({ jumlah: 100_000, nama: 'Pagi' });
    // Closing removes the count of its own shift only; the count of the other drawer at the same
    // outlet must survive.
    expect(await readDrawerCount(shiftId)).toBeNull();
    expect(await readDrawerCount(other.shiftId)).toMatchObject({ amount: 100_000 });

    // This closing says nothing about cash left behind. It must replace what the earlier one left,
    // or the next shift would be offered 100,000 from a closing that is no longer the last.
    await close(other.shiftId, 100_000, { userId: manager });
    expect(await readLastClose(outlet.id)).toEqual({ wasClosed: true, left: null });
    // The bounds are compared as text, so the bare years '2000' and '3000' enclose the full
    // timestamps. The user filter keeps the manager's shift out.
    const listed = await listShifts({ outletId: outlet.id, fromIso: '2000', toIso: '3000', userId: cashier });
    expect(listed).toMatchObject([{ shift_id: shiftId, user_name: 'Kasir Demo', sales_total: 0 }]);
  });

  test('money that leaves the drawer while it is closed is not missing from it', async () => {
    const { shiftId } = await openCounter(100_000, 'cashier');
    // The withdrawal arrives after closeShift has been called but before it writes. The expected
    // cash must include it: 100,000 - 20,000 = 80,000, so the difference is 0 and not -20,000.
    landBeforeNextChange(
      `INSERT INTO cash_mutations (id, shift_id, type, amount, created_at)
       SELECT 'es', id, 'cash_out', 20000, opened_at FROM shifts`,
    );
    expect(await close(shiftId, 80_000)).toMatchObject({ expected: 80_000, difference: 0 });
  });

  test('a drawer that the server closed meanwhile keeps the figures of the server', async () => {
    const { shiftId } = await openCounter(100_000, 'cashier');
    // The shift is closed by other means just before closeShift writes, with a figure of 1 that
    // can't be mistaken for the cashier's 100,000.
    landBeforeNextChange("UPDATE shifts SET status = 'closed', closing_cash_actual = 1, is_dirty = 0");
    const left = { kasDitinggal: 100_000 };
    await expect(close(shiftId, 100_000, left)).rejects.toThrow('Shift sudah ditutup sebelumnya.');
    expect(await getFirst('SELECT closing_cash_actual, is_dirty FROM shifts')).toEqual({
      closing_cash_actual: 1,
      is_dirty: 0,
    });
    // The refusal has to cover the side effects too: neither the cash left behind nor an audit
    // entry may be stored for a closing that did not happen.
    expect(await readSetting(`sisa_laci:${outlet.id}`)).toBeNull();
    expect(await getFirst("SELECT 1 FROM audit_log WHERE action = 'close'")).toBeNull();
  });
});

test('reports end before the first sale of any drawer that is still open, on this tablet or another', async () => {
  const { shiftId } = await openCounter(100_000, 'cashier');
  // The other drawer was opened at 02:00, yet has a sale from 01:00. The earlier of the two
  // counts, so the expected limit is 01:00 and not an opening time.
  await execute(`UPDATE shifts SET opened_at = '2026-05-01T03:00:00.000Z';
    INSERT INTO laci_terbuka_pusat (id, outlet_id, opened_at)
      SELECT 'lain', id, '2026-05-01T02:00:00.000Z' FROM outlets;
    INSERT INTO orders (id, local_order_number, order_type, shift_id_asal, created_at)
      VALUES ('nota', '1', 'takeaway', 'lain', '2026-05-01T01:00:00.000Z');`);
  expect((await listOpenDrawers(outlet.id)).map(({ id }) => id)).toEqual(['lain', shiftId]);
  expect(await earliestOpenDrawerTime(outlet.id)).toBe('2026-05-01T01:00:00.000Z');

  // The pull has brought the other drawer's shift, and that is closed.
  await run("INSERT INTO shifts (id, opened_at, status) VALUES ('lain', '2026-05-01', 'closed')");
  // The closed shift in shifts outweighs the row that still lists the drawer as open. Its sale no
  // longer matters, and the limit moves to the opening of this tablet's drawer at 03:00.
  expect(await earliestOpenDrawerTime(outlet.id)).toBe('2026-05-01T03:00:00.000Z');
  await run("UPDATE shifts SET status = 'closed'");
  expect(await earliestOpenDrawerTime(outlet.id)).toBeNull();
});

// Dots separate thousands, so "40.000" leaves 40,000 and hands over 60,000. An empty field is
// refused rather than read as 0, and 100,001 is one rupiah too many. When all of it stays, the
// receiver is emptied.
test.each([
  ['', 'Bu Sri', { ok: false, galat: 'Isi berapa yang ditinggal di laci. Tulis 0 bila semuanya disetor.' }],
  ['100.001', 'Bu Sri', { ok: false, galat: 'Yang ditinggal tidak boleh melebihi uang yang dihitung.' }],
  ['0', 'B', { ok: false, galat: 'Tulis kepada siapa sisanya disetor.' }],
  ['40.000', ' Bu Sri ', { ok: true, ditinggal: 40_000, disetor: 60_000, kepada: 'Bu Sri' }],
  ['100.000', 'Bu Sri', { ok: true, ditinggal: 100_000, disetor: 0, kepada: '' }],
])('of Rp 100.000 "%s" stays, the rest goes to "%s"', (typed, receiver, split) => {
  expect(splitLeftoverCash(100_000, typed, receiver)).toEqual(split);
});

test('records of this tablet that cannot be read count as none', async () => {
  // One value is broken JSON; the other two can be parsed but hold an impossible amount, one
  // negative and one with a fraction. The readers must return null for them instead of throwing.
  await execute(`INSERT INTO app_settings (key, value) VALUES
    ('sisa_laci:a', '{'), ('sisa_laci:b', '{"jumlah": -1}'), ('hitung_laci:a', '{"amount": 1.5}')`);
  expect(await Promise.all([readLeftoverCash('a'), readLeftoverCash('b'), readDrawerCount('a')])).toEqual([
    null,
    null,
    null,
  ]);
});

/**
 * The change is spread last, so a test can replace any of the defaults, the user included.
 */
function open(change: Partial<OpenShiftRequest> = {}): Promise<string> {
  return openShift({ userId: cashier, outletId: outlet.id, name: 'Pagi', openingCash: 100_000, ...change });
}

/**
 * The count is made by the cashier in each case; the third argument only says who approves it.
 */
function count(shiftId: string, amount: number, approver?: string) {
  const approvedBy = approver ? approvalBy(approver) : null;
  return countDrawer({ shiftId, amount, userId: cashier, approvedBy });
}

/**
 * Closes as the cashier unless the change names another user, which is how tests let the manager
 * close in person.
 */
function close(shiftId: string, closingCashActual: number, change: Partial<CloseShiftRequest> = {}) {
  return closeShift({ shiftId, closingCashActual, userId: cashier, ...change });
}

async function lastAudit(action: string, targetId: string) {
  const entry = await getFirst<Tables['audit_log']>(
    "SELECT * FROM audit_log WHERE category = 'shift' AND action = ? AND target_id = ?",
    [action, targetId],
  );
  // Without an entry the detail becomes null and the other fields are absent, so the test fails at
  // its comparison and not while parsing.
  return { ...entry, detail: JSON.parse(entry?.detail ?? 'null') as Record<string, unknown> };
}
