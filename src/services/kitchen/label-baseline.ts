import { query, runBatch, type BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import { parseObject } from '@/lib/parse-object';
import { nowIso } from '@/lib/time';
import { getLabelPrinterConfig, readLabelCategories } from '@/printing/printer-configs';
import { adoptedLineStatement } from './adoption';
import { loadKitchenLinesOf } from './kitchen-diff';

/** An order so young may just be on its way to the printer: it still gets its stickers. */
export const LABEL_BASELINE_GRACE_MS = 120_000;
const LOOK_BACK_MS = 24 * 60 * 60_000;

/**
 * When stickers begin, by a new printer, a switch or another category, whatever is already being made counts
 * as labelled: nobody wants fifty stickers for cups that are long gone.
 */
export async function syncLabelBaseline(outletId: string | null, graceMs = 0): Promise<void> {
  if (!outletId) return;
  const printer = await getLabelPrinterConfig(outletId);
  const kategori = printer ? [...(await readLabelCategories())].toSorted() : [];
  const key = `label_dasar:${outletId}`;
  const baseline = JSON.stringify({ printer: printer && (printer.created_at ?? ''), kategori });
  const stored = await readSetting(key);
  if (stored === baseline) return;
  const before = parseObject(stored);
  const isSamePrinter = printer !== null && before?.printer === (printer.created_at ?? '');
  const known = isSamePrinter && Array.isArray(before?.kategori) ? (before.kategori as unknown[]) : [];
  const added = kategori.filter((id) => !known.includes(id));
  await runBatch([
    ...(added.length > 0 ? await labelledStatements(outletId, new Set(added), graceMs) : []),
    settingUpsertStatement(key, baseline),
  ]);
}

async function labelledStatements(
  outletId: string,
  categories: ReadonlySet<string>,
  graceMs: number,
): Promise<BatchStatement[]> {
  const ago = (ms: number) => new Date(Date.now() - ms).toISOString();
  const orders = await query<Pick<Tables['orders'], 'id'>>(
    `SELECT id FROM orders WHERE outlet_id = ? AND created_at < ? AND (${UNPAID_STATUS_SQL} OR created_at >= ?)`,
    [outletId, ago(graceMs), ago(LOOK_BACK_MS)],
  );
  const lines = await loadKitchenLinesOf(
    orders.map(({ id }) => id),
    {},
    categories,
  );
  const now = nowIso();
  return [...lines].flatMap(([orderId, own]) =>
    own.filter(({ label }) => label).flatMap((line) => adoptedLineStatement(orderId!, line, 'label', now)),
  );
}
