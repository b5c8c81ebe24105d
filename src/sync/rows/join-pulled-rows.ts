import * as background from '@/db/background';
import { writeChecked, type CheckedChange, type Obstacle } from '@/db/checked-change';
import type { BatchStatement, Query } from '@/db/database';
import { technicalTextOf } from '@/lib/message-of';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import { crossedNoticeStatements, withoutTold, type Crossed } from '@/sync/crossed/notices';
import { timeAfter } from '@/sync/ground/own-changes';
import type { PulledRow, PulledTables } from '@/sync/ground/statement';
import { storedValueOf } from '@/sync/ground/server-values';
import { changesAfterJoining, partsThatHold, toldAnew } from './join-row';
import { columnsOf, isSamePart, partsOf } from '@/sync/ground/row-parts';
import {
  forgetRowStatement,
  knownBefore,
  readToldRows,
  rememberRowStatements,
  withTaken,
  type ToldRow,
} from './told-rows';
import { receivedTwice } from '@/sync/crossed/twice-received';
import { refundedTwice } from '@/sync/crossed/twice-refunded';

interface Versions {
  /** As it stands here now. */
  here: PulledRow;
  /** As this tablet has left it. */
  mine: PulledRow;
  theirs: PulledRow;
  notices: readonly Crossed[];
}

/**
 * People and bookings that were changed here a moment ago, joined with what the server says of them now: another
 * tablet may have changed the rest, or have sent an older copy. What holds here is sent once more.
 */
export async function joinPulledRows(pulled: PulledTables): Promise<void> {
  let hasNotices = false;
  for (const told of await readToldRows(background.query)) {
    const copy = pulled[told.table]?.find(({ id }) => id === told.id);
    const change = writeChecked(
      (read) => readVersions(read, told, copy),
      (versions) => (copy && versions ? join(told, versions) : forgetOld(told, versions)),
      background,
    );
    const notices = await change.catch((error: unknown) => {
      // Its new phone number may be another member's here.
      if (/constraint failed/i.test(technicalTextOf(error))) return [];
      throw error;
    });
    hasNotices ||= notices.length > 0;
  }
  if (hasNotices) await useKitchenPrintStore.getState().muatKabar();
}

/** Null where the row is gone. */
async function readVersions(
  read: Query,
  told: ToldRow,
  copy: PulledRow | undefined,
): Promise<Versions | null> {
  const { table, id, isi } = told;
  const [here] = await read<PulledRow>(`SELECT * FROM ${table} WHERE id = ?`, [id]);
  if (!here) return null;
  // What nobody has changed since it was sent was written over a moment ago.
  const mine = isUnsent(here) ? here : { ...here, ...isi };
  const theirs = { ...mine, ...copy };
  const found = [...refundedTwice(mine, theirs), ...receivedTwice(knownBefore(told), mine, theirs)];
  const notices = await withoutTold(read, found);
  return { here, mine, theirs, notices };
}

function join(told: ToldRow, { here, mine, theirs, notices }: Versions): CheckedChange<readonly Crossed[]> {
  const parts = partsOf(told.table);
  const held = partsThatHold(told, mine, theirs);
  const taken = isUnsent(here) ? parts.filter((part) => isSamePart(part, mine, theirs)) : [];
  const known = { ...told, ubahan: changesAfterJoining(told, mine, theirs, held) };
  const isNews = held.length > 0;
  const changes: PulledRow = {
    ...columnsOf(parts.flat(), theirs),
    ...columnsOf(held.flat(), mine),
    ...(isNews && 'updated_at' in here ? { updated_at: timeAfter(mine, theirs) } : {}),
    ...(isNews ? { is_dirty: 1 } : {}),
  };
  return {
    obstacles: [changedSince(told, here)],
    statements: [
      ...changeStatements(told, here, changes),
      ...rememberRowStatements(toldAnew(withTaken(known, taken, mine), mine, theirs, held)),
      ...notices.flatMap(crossedNoticeStatements),
    ],
    result: notices,
  };
}

/** As soon as nothing can be on its way any more that doesn't know of the change. */
function forgetOld(told: ToldRow, versions: Versions | null): CheckedChange<readonly Crossed[]> {
  const here = versions?.here;
  const isNeeded = here && (isUnsent(here) || Object.keys(told.ubahan).length > 0);
  return {
    obstacles: here && [changedSince(told, here)],
    statements: isNeeded ? null : [forgetRowStatement(told)],
    result: [],
  };
}

function changedSince({ table, id }: ToldRow, { versi_lokal, is_dirty }: PulledRow): Obstacle {
  return {
    condition: `EXISTS (SELECT 1 FROM ${table} WHERE id = ? AND (versi_lokal, is_dirty) IS NOT (?, ?))`,
    values: [id, Number(versi_lokal), Number(is_dirty)],
  };
}

function changeStatements({ table, id }: ToldRow, here: PulledRow, changes: PulledRow): BatchStatement[] {
  const news = Object.entries(changes).filter(
    ([column, value]) => storedValueOf(table, column, value) !== here[column],
  );
  if (news.length === 0) return [];
  return [
    {
      statement: `UPDATE ${table} SET ${news.map(([column]) => `${column} = ?`).join(', ')} WHERE id = ?`,
      values: [...news.map(([column, value]) => storedValueOf(table, column, value)), id],
    },
  ];
}

const isUnsent = ({ is_dirty }: PulledRow) => is_dirty === 1;
