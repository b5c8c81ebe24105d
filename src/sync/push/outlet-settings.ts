import { getFirst, runBatch } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { parseObject, recordOf } from '@/lib/parse-object';
import { masihDiJalan } from '@/lib/web/ambil-berbatas';
import { askServer, isYes, serverRefusalText } from '@/services/central/ask-server';
import {
  MANAGED_OUTLET_COLUMNS,
  splitCommaList,
  type ManagedOutletColumn,
} from '@/services/settings/outlet-settings.service';
import { OUTLET_SETTING_NAMES } from '@/services/settings/outlet-setting-names';
import { recordRowRejection } from './refusals';

type Outlet = Tables['outlets'];
type Columns = Partial<Pick<Outlet, ManagedOutletColumn>>;

const LANE = 'pengaturan-outlet';
const FORGET_REFUSED: BatchStatement = { statement: "DELETE FROM tolakan_baris WHERE tabel = 'outlets'" };
/** The reason has to end within its 300 characters. */
const MOST_NAMED = 5;

/**
 * Sends what was set up here before the tablet was connected, each value with the one before it: what the dashboard
 * has changed meanwhile stays.
 */
export async function pushOutletSettings(outletId: string): Promise<void> {
  const outlet = await getFirst<Outlet>('SELECT * FROM outlets WHERE id = ?', [outletId]);
  const pending = splitCommaList(outlet?.kolom_tertunda);
  if (!outlet || pending.length === 0) return;
  const columns = MANAGED_OUTLET_COLUMNS.filter((column) => pending.includes(column));
  if (columns.length === 0) {
    await runBatch([
      {
        statement: 'UPDATE outlets SET kolom_tertunda = NULL WHERE id = ? AND kolom_tertunda = ?',
        values: [outletId, outlet.kolom_tertunda],
      },
    ]);
    return;
  }
  if (masihDiJalan(LANE)) return;
  const kolom = Object.fromEntries(columns.map((column) => [column, outlet[column]])) as Columns;
  const base = parseObject(outlet.kolom_dasar) ?? {};
  const dasar = Object.fromEntries(
    columns
      .toSorted()
      .filter((column) => column in base)
      .map((column) => [column, base[column]]),
  );
  const answer = await askServer({
    method: 'PUT',
    path: '/api/v1/mobile/sync/outlet',
    body: { kolom, dasar },
    limitMs: 15_000,
    lane: LANE,
  });
  if (answer.kind === 'refused') {
    const isFinal =
      answer.status === 400 || (answer.status === 403 && answer.reply.message === 'bukan_kasir');
    if (!isFinal) return;
    await clearSentOutletColumns(outletId, kolom, {});
    await runBatch([recordRowRejection('outlets', outletId, serverRefusalText(answer), true)]);
  }
  // A page for people isn't the server's yes: the next pull would bring the old values back.
  if (!isYes(answer)) return;
  await clearSentOutletColumns(outletId, kolom);
  const { bentrok } = recordOf(answer.data);
  const clashing = columns.filter((column) => Array.isArray(bentrok) && bentrok.includes(column));
  await runBatch([
    clashing.length > 0
      ? recordRowRejection(
          'outlets',
          outletId,
          `Pengaturan ${nameSettings(clashing)} sudah diubah dari dashboard sesudah tablet ini mengubahnya. Nilai dari dashboard yang dipakai.`,
          true,
        )
      : FORGET_REFUSED,
  ]);
}

/** Somebody has read which settings of this tablet don't count. */
export function forgetRefusedSettings(): Promise<void> {
  return runBatch([FORGET_REFUSED]);
}

/** A value that was changed again meanwhile stays pending; the server now knows the one before it. */
export async function clearSentOutletColumns(
  outletId: string,
  sent: Columns,
  accepted: Columns = sent,
): Promise<void> {
  const columns = Object.keys(sent) as ManagedOutletColumn[];
  await runBatch(
    columns.map((column) => ({
      statement: `UPDATE outlets SET kolom_tertunda = NULLIF(TRIM(REPLACE(
            ',' || REPLACE(kolom_tertunda, ' ', '') || ',', ',${column},', ','), ','), '')
          WHERE id = ? AND ${column} IS ?`,
      values: [outletId, sent[column] ?? null],
    })),
  );
  await pruneOutletBaseValues(outletId, accepted);
}

/** Keeps the values that waiting columns had at the server. */
export async function pruneOutletBaseValues(outletId: string, accepted: Columns = {}): Promise<void> {
  const outlet = await getFirst<Outlet>('SELECT * FROM outlets WHERE id = ?', [outletId]);
  const base = parseObject(outlet?.kolom_dasar);
  if (!outlet || !base) return;
  const pending = splitCommaList(outlet.kolom_tertunda);
  const kept = Object.fromEntries(
    Object.entries({ ...base, ...accepted }).filter(([column]) => pending.includes(column)),
  );
  await runBatch([
    {
      statement: 'UPDATE outlets SET kolom_dasar = ? WHERE id = ? AND kolom_dasar = ?',
      values: [Object.keys(kept).length > 0 ? JSON.stringify(kept) : null, outletId, outlet.kolom_dasar],
    },
  ]);
}

function nameSettings(columns: readonly ManagedOutletColumn[]): string {
  const named = columns.slice(0, MOST_NAMED).map((column) => OUTLET_SETTING_NAMES[column]);
  const others = columns.length - named.length;
  return named.join(', ') + (others > 0 ? ` dan ${others} lainnya` : '');
}
