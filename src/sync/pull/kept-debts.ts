import { query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { deleteSettingStatement, readSetting, settingUpsertStatement } from '@/db/settings';
import { textOf } from '@/lib/parse-object';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';
import { UNSENT_INSTALMENT, UNSENT_PARTIAL_REFUND } from '@/sync/ground/upsert';

const KEY = 'pull_jumlah_terlewat';

/**
 * With the debts whose sum an earlier answer had brought too soon. If the server had what was still to be sent from here,
 * and only its answer was lost, it won't send them again by itself.
 */
export async function withKeptDebts(tables: PulledTables): Promise<PulledTables> {
  const kept = await readKept();
  if (kept.length === 0) return tables;
  const sent = tables.receivables ?? [];
  const ids = new Set(sent.map(({ id }) => id));
  return { ...tables, receivables: [...sent, ...kept.filter(({ id }) => !ids.has(id))] };
}

/** Keeps the debts whose sum was passed over, because instalments or refunds of them are still to be sent from here. */
export async function keptDebtsStatements({ receivables = [] }: PulledTables): Promise<BatchStatement[]> {
  const unsent =
    receivables.length === 0
      ? []
      : await query<{ id: string }>(
          `SELECT receivables.id FROM json_each(?) AS baris CROSS JOIN receivables ON receivables.id = baris.value
           WHERE ${UNSENT_INSTALMENT} OR ${UNSENT_PARTIAL_REFUND}`,
          [JSON.stringify(receivables.map(({ id }) => id))],
        );
  const ids = new Set(unsent.map(({ id }) => id));
  const kept = receivables.filter(({ id }) => ids.has(textOf(id)));
  if (kept.length > 0) return [settingUpsertStatement(KEY, JSON.stringify(kept))];
  return (await readKept()).length > 0 ? [deleteSettingStatement(KEY)] : [];
}

async function readKept(): Promise<PulledRow[]> {
  return JSON.parse((await readSetting(KEY, query)) ?? '[]') as PulledRow[];
}
