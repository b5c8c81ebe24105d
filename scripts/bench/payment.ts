import type { Page } from 'playwright-core';
import { tellRatio } from './tell';

const ROUNDS = 4;
const PAYMENTS = 8;
const ROWS_AT_ONCE = 200;

/** Paying a saved bill while a sync writes without a pause, beside the same with the database to itself. */
export async function benchPayment(page: Page): Promise<void> {
  const quiet: number[] = [];
  const busy: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    quiet.push(...(await page.evaluate(payBills, { payments: PAYMENTS, rows: 0 })));
    busy.push(...(await page.evaluate(payBills, { payments: PAYMENTS, rows: ROWS_AT_ONCE })));
  }
  tellRatio('payment beside background writes', busy, quiet, 2);
}

/** With whatever else the tablet does meanwhile. */
export function timePayments(page: Page, times = 30): Promise<number[]> {
  return page.evaluate(async (count) => (await appDatabase.savedBills()).paySavedBills(count), times);
}

/** Runs in the browser, where the engine has a worker and real files. */
async function payBills({ payments, rows }: { payments: number; rows: number }): Promise<number[]> {
  const { background, savedBills, insertRow } = appDatabase;
  const { paySavedBills } = await savedBills();
  let isPaying = rows > 0;
  const write = async () => {
    while (isPaying) {
      await background.runBatch(
        Array.from({ length: rows }, () =>
          insertRow('audit_log', {
            id: crypto.randomUUID(),
            action: 'order_created',
            category: 'order',
            created_at: new Date().toISOString(),
          }),
        ),
      );
    }
  };
  const writing = write();
  const taken = await paySavedBills(payments);
  isPaying = false;
  await writing;
  return taken;
}
