/*
 * Turns the server's answer to a conflicting row into statements for the caller to run. An order
 * takes over nothing but its server number; other rows take the server's copy, apart from columns
 * that are held back with the values that were sent. A row with held columns stays dirty and goes
 * again.
 */
import type { BatchStatement } from '@/db/database';
import { nowIso } from '@/lib/time';
import { decidedMarkStatement } from '@/services/menu/marked-dishes';
import type { PulledColumns } from '@/sync/ground/pulled-columns';
import { timeAfter } from '@/sync/ground/own-changes';
import { partsThatHold, toldAnew } from '@/sync/rows/join-row';
import { columnsOf, DECISION_COLUMNS } from '@/sync/ground/row-parts';
import { contentStatement, type ToldRow } from '@/sync/rows/told-rows';
import { storedValueOf } from '@/sync/ground/server-values';
import { keyColumnOf } from '@/sync/ground/synced-tables';
import { forgetRejectionStatement } from './refusals';
import type { PushRecord } from './units';

const SYNC_COLUMNS = ['is_dirty', 'synced_at', 'versi_lokal'];

/**
 * The server's copy wins over the one that was sent, but not over what has changed here since, nor over what nobody
 * else has changed.
 */
export function applyPushConflict(
  columns: PulledColumns,
  { table, data }: PushRecord,
  copy: Record<string, unknown> | undefined,
  told: ToldRow | undefined,
): BatchStatement[] {
  if (!copy) return [];
  const [id, version, key] = [String(data.id), Number(data.versi_lokal ?? 0), keyColumnOf(table)];
  if (table === 'orders') {
    // The number is stored even if the bill has changed since. Sent as version 4 and now at 5, it
    // gets its number but keeps is_dirty.
    const number = copy.server_order_number;
    if (typeof number !== 'string' || number === '') return [];
    return [
      {
        statement: `UPDATE orders SET server_order_number = ?, synced_at = ?,
            is_dirty = CASE WHEN versi_lokal = ? THEN 0 ELSE is_dirty END
          WHERE id = ?`,
        values: [number, nowIso(), version, id],
      },
    ];
  }
  const theirs = { ...data, ...copy };
  const parts = told ? partsThatHold(told, data, theirs) : [];
  const held = new Set([
    ...(table === 'dining_reservations' ? unknownDeposit(data, copy) : []),
    ...parts.flat(),
  ]);
  const isNews = held.size > 0;
  // Later entries win: the held values replace those of the copy, and the time is then set anew.
  const written: Record<string, unknown> = {
    ...copy,
    ...columnsOf([...held], data),
    ...(isNews && copy.updated_at ? { updated_at: timeAfter(data, copy) } : {}),
  };
  // Names from the server go into the statement as text, so only columns that the table really has
  // may pass.
  const known = Object.keys(written).filter(
    (column) =>
      columns.get(table)?.has(column) && column !== 'id' && column !== key && !SYNC_COLUMNS.includes(column),
  );
  // If versi_lokal has moved on since sending, the update finds no row, and the newer change stays
  // as it is.
  return [
    ...(told ? [contentStatement(toldAnew(told, data, theirs, parts), version)] : []),
    {
      statement: `UPDATE ${table} SET ${known.map((column) => `${column} = ?, `).join('')}is_dirty = ${isNews ? 1 : 0}, synced_at = ?
        WHERE ${key} = ? AND versi_lokal = ?`,
      values: [
        ...known.map((column) => storedValueOf(table, column, written[column])),
        nowIso(),
        id,
        version,
      ],
    },
    forgetRejectionStatement(table, id),
    ...(table === 'menu_items' ? [decidedMarkStatement(id)] : []),
  ];
}

/**
 * Money that the server's copy knows nothing of lies in the drawer here, or has left it: it joins that copy, and is
 * sent with it.
 */
function unknownDeposit(data: PushRecord['data'], copy: Record<string, unknown>): string[] {
  // A missing amount becomes NaN, which is not above 0 either: 50000 here against no amount there
  // holds both deposit columns.
  const isReceived = Number(data.deposit_amount) > 0 && !(Number(copy.deposit_amount) > 0);
  const isDecided = Boolean(data.dp_nasib) && !copy.dp_nasib;
  return [
    ...(isReceived ? ['deposit_amount', 'deposit_method'] : []),
    ...(isDecided ? ['status', ...DECISION_COLUMNS] : []),
  ];
}
