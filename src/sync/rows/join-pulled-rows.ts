import * as background from '@/db/background';
import { writeChecked, type CheckedChange } from '@/db/checked-change';
import type { BatchStatement } from '@/db/database';
import { technicalTextOf } from '@/lib/message-of';
import type { PulledRow, PulledTables } from '@/sync/pull/statement';
import { sqlValueOf } from '@/sync/server-values';
import { partsThatHold, timeAfter } from './join-row';
import { columnsOf, isSamePart, partsOf } from './row-parts';
import {
  forgetRowStatement,
  readToldRows,
  rememberRowStatements,
  withContent,
  withTaken,
  type ToldRow,
} from './told-rows';

/**
 * People and bookings that were changed here a moment ago, joined with what the server says of them now: another
 * tablet may have changed the rest, or have sent an older copy. What holds here is sent once more.
 */
export async function joinPulledRows(pulled: PulledTables): Promise<void> {
  for (const told of await readToldRows(background.query)) {
    const theirs = pulled[told.table]?.find(({ id }) => id === told.id);
    const { table, id } = told;
    await writeChecked(
      (read) => read<PulledRow>(`SELECT * FROM ${table} WHERE id = ?`, [id]),
      ([here]) => joined(told, here, theirs),
      background,
    ).catch((error: unknown) => {
      // Its new phone number may be another member's here.
      if (!/constraint failed/i.test(technicalTextOf(error))) throw error;
    });
  }
}

function joined(told: ToldRow, here?: PulledRow, pulled?: PulledRow): CheckedChange<void> {
  const { table, id } = told;
  if (!here) return { statements: [forgetRowStatement(told)], result: undefined };
  const isUnsent = here.is_dirty === 1;
  const isOver = !isUnsent && Object.keys(told.ubahan).length === 0;
  if (!pulled) return { statements: isOver ? [forgetRowStatement(told)] : null, result: undefined };

  // What nobody has changed since it was sent was written over a moment ago.
  const mine = isUnsent ? here : { ...here, ...told.isi };
  const theirs = { ...mine, ...pulled };
  const held = partsThatHold(told, mine, theirs);
  const agreed = isUnsent ? partsOf(table).filter((part) => isSamePart(part, mine, theirs)) : [];
  const isKept = held.length > 0;
  const changes: PulledRow = {
    ...columnsOf(partsOf(table).flat(), theirs),
    ...columnsOf(held.flat(), mine),
    ...(isKept && 'updated_at' in here ? { updated_at: timeAfter(mine, theirs) } : {}),
    ...(isKept ? { is_dirty: 1 } : {}),
  };
  return {
    obstacles: [
      {
        condition: `EXISTS (SELECT 1 FROM ${table} WHERE id = ? AND (versi_lokal, is_dirty) IS NOT (?, ?))`,
        values: [id, Number(here.versi_lokal), Number(here.is_dirty)],
      },
    ],
    statements: [
      ...changeStatements(told, here, changes),
      ...(isOver && !isKept
        ? [forgetRowStatement(told)]
        : rememberRowStatements(withContent(withTaken(told, agreed, mine), theirs))),
    ],
    result: undefined,
  };
}

function changeStatements({ table, id }: ToldRow, here: PulledRow, changes: PulledRow): BatchStatement[] {
  const news = Object.entries(changes).filter(([column, value]) => sqlValueOf(value) !== here[column]);
  if (news.length === 0) return [];
  return [
    {
      statement: `UPDATE ${table} SET ${news.map(([column]) => `${column} = ?`).join(', ')} WHERE id = ?`,
      values: [...news.map(([, value]) => sqlValueOf(value)), id],
    },
  ];
}
