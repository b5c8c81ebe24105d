/*
 * Runs the drawer service against a test database and a fake printer, and checks what it returns,
 * which bytes reached the printer and what the audit log says last. The set-up before each test
 * adds an outlet and four accounts, one of them an inactive manager, and switches the drawer on.
 * The tests then change only what they are about: the payments, a rule, the switch, the people or
 * the clock.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { query, run } from '@/db/database';
import { savePrinterConfig } from '@/printing/printer-configs';
import { enqueuePrint } from '@/printing/print-queue';
import { addAccount, approvalBy, OUTLET_ID } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { FakePrinter, plugInPrinters } from '#test/printer/fake-bluetooth';
import {
  openDrawerForCash,
  openDrawerManually,
  setDrawerConnected,
  testOpenDrawer,
  type CashDrawerEvent,
} from './cash-drawer.service';

let printer: FakePrinter;
/**
 * Has no list of payments, so it counts as cash and opens the drawer as it stands.
 */
const sale: CashDrawerEvent = { sebab: 'bayar_tunai', userId: 'ani', outletId: OUTLET_ID };

beforeEach(async () => {
  await openTestDatabase();
  await run("INSERT INTO outlets (id, name) VALUES (?, 'Kafe')", [OUTLET_ID]);
  await addAccount({ id: 'ibu', role: 'owner' });
  await addAccount({ id: 'manajer', role: 'manager' });
  await addAccount({ id: 'ani', role: 'cashier', rights: [] });
  await addAccount({ id: 'mantan', role: 'manager', is_active: 0 });
  printer = new FakePrinter();
  plugInPrinters({ kasir: printer });
  await savePrinterConfig({ type: 'kasir', device_id: 'kasir' });
  // Has to follow the accounts, because the service checks the right of 'ibu' before it writes the
  // switch.
  await setDrawerConnected(true, 'ibu');
});

// Some cash above zero has to be in the list: 0 in cash opens nothing, 1 in cash beside 5000 by
// QRIS does. Cash without an amount counts as well.
test.each([
  [[{ metode: 'cash', jumlah: 0 }], 'tanpa_tunai'],
  [[{ metode: 'qris', jumlah: 5000 }], 'tanpa_tunai'],
  [
    [
      { metode: 'qris', jumlah: 5000 },
      { metode: 'cash', jumlah: 1 },
    ],
    null,
  ],
  [[{ metode: 'cash' }], null],
  [undefined, null],
])('money that comes as %o opens the drawer unless: %s', async (pembayaran, alasan) => {
  const result = await openDrawerForCash({ ...sale, pembayaran });
  expect(result).toEqual(alasan ? { status: 'dilewati', alasan } : { status: 'terbuka' });
  // Two commands of five bytes that differ only in the third, 0 and then 1. A skipped event must
  // send nothing.
  expect(printer.received).toEqual(alasan ? [] : [27, 112, 0, 25, 250, 27, 112, 1, 25, 250]);
});

test('outlet and tablet each can keep it closed', async () => {
  await run('UPDATE outlets SET laci_buka_otomatis = 0');
  expect(await openDrawerForCash(sale)).toEqual({ status: 'dilewati', alasan: 'kebijakan_mati' });
  // The outlet's rule is still off, so the new answer also shows that the tablet's switch takes
  // precedence.
  await setDrawerConnected(false, 'ibu');
  expect(await openDrawerForCash(sale)).toEqual({ status: 'dilewati', alasan: 'perangkat_mati' });
  // Both are off by now, yet the test kick gets through.
  expect(await testOpenDrawer('ibu')).toEqual({ status: 'terbuka' });
  await expect(setDrawerConnected(true, 'ani')).rejects.toThrow('Hanya owner');
});

test.each([
  ['ani', null, 'PIN owner atau manajer'],
  ['ani', 'ani', 'PIN owner atau manajer'],
  ['ani', 'mantan', 'PIN owner atau manajer'],
  ['mantan', null, 'tidak aktif'],
  ['ani', 'manajer', 'PIN manajer'],
  ['manajer', null, 'Dibuka sendiri oleh manajer'],
  ['ibu', null, 'Dibuka sendiri oleh owner'],
])('%s opens it by hand, approved by %s: %s', async (userId, approver, expected) => {
  const approvedBy = approver === null ? null : approvalBy(approver);
  const opening = openDrawerManually({ userId, approvedBy, outletId: OUTLET_ID });
  // The refusals contain 'atau' or 'aktif', and the texts expected in the log contain neither, so
  // the wording alone tells which outcome a row wants.
  if (/aktif|atau/.test(expected)) await expect(opening).rejects.toThrow(expected);
  else {
    expect(await opening).toEqual({ status: 'terbuka' });
    expect(await lastEntry()).toEqual(['laci_dibuka_manual', expect.stringContaining(expected)]);
  }
});

test('a drawer that nobody waits for any more stays closed', async () => {
  vi.useFakeTimers();
  try {
    // Keeps the queue of the same device busy for 20 seconds, longer than the 15 that the service
    // waits.
    void enqueuePrint(() => new Promise((resolve) => setTimeout(resolve, 20_000)), 'kasir');
    const opening = openDrawerForCash(sale);
    await vi.advanceTimersByTimeAsync(15_000);
    expect(await opening).toEqual({ status: 'gagal', pesan: 'Laci tidak terbuka, cek printer' });
    // Now 25 seconds have passed and the blocking job is done, so a late pulse would have shown up
    // by here.
    await vi.advanceTimersByTimeAsync(10_000);
    expect(printer.received).toEqual([]);
    expect(await lastEntry()).toEqual([
      'laci_gagal_dibuka',
      expect.stringContaining('Printer tidak menjawab.'),
    ]);
  } finally {
    // Stands in finally so that a failed expectation doesn't leave fake time to the next test.
    vi.useRealTimers();
  }
});

/**
 * Sorts by rowid, which tells the newest entry even when several have the same time. The detail
 * stays the stored text, hence the stringContaining above.
 */
async function lastEntry(): Promise<[string, string]> {
  const [entry] = await query<{ action: string; detail: string }>(
    "SELECT action, detail FROM audit_log WHERE category = 'laci' ORDER BY rowid DESC LIMIT 1",
  );
  return [entry!.action, entry!.detail];
}
