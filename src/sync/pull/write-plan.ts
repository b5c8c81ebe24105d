import { runBatch } from '@/db/background';
import { GalatBatchBertahan } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { technicalTextOf } from '@/lib/message-of';
import { nowIso } from '@/lib/time';
import { runInBoundedBatches } from './bounded-batches';
import {
  HELD_ROWS_KEY,
  isWithin,
  mergePullRejections,
  type HeldPullRow,
  type RefusedUnit,
} from './held-rows';
import { explainLocalRejection } from './held-rows-texts';
import type { PullPlan } from './plan';
import type { PullFacts } from './pull-facts';
import { TRANSACTION_TABLE_SET } from './transaction-tables';

export const PESAN_TARIKAN_GAGAL = 'Data dari pusat belum bisa diterapkan';
/** After a batch that had to be given up, the search for the rows that fail rests. */
const SLOW_PATH_PAUSE_MS = 600_000;

let pulledSinceStart = false;
let slowPathOffSince = 0;

/** The first pull tries everything again, whatever was refused before. */
export function isFirstPullSinceStart(): boolean {
  return !pulledSinceStart;
}

/** Writes the plan without what it leaves out, and returns the units that this database refuses. */
export async function writePlan(plan: PullPlan, facts: PullFacts): Promise<RefusedUnit[]> {
  try {
    const refused = await runInBoundedBatches(
      plan.executed,
      isWithin(Date.now(), slowPathOffSince, SLOW_PATH_PAUSE_MS),
    );
    pulledSinceStart = true;
    return refused;
  } catch (error) {
    if (error instanceof GalatBatchBertahan) {
      slowPathOffSince = Date.now();
      pulledSinceStart = true;
      const held = heldAfter(plan, facts, error.ditolak, { touch: true });
      await runBatch([settingUpsertStatement(HELD_ROWS_KEY, JSON.stringify(held))]).catch(() => undefined);
    }
    const reason = technicalTextOf(error);
    if (!/constraint failed/i.test(reason)) throw error;
    throw new Error(`${PESAN_TARIKAN_GAGAL}: ${explainLocalRejection(reason)}`, { cause: error });
  }
}

/** What is held now: refused this time, or left out, or refused before and not sent again. */
export function heldAfter(
  plan: PullPlan,
  { tables, held }: PullFacts,
  refused: readonly RefusedUnit[],
  { touch = false } = {},
): HeldPullRow[] {
  const outcome = { ...plan, refused, wasSent: (table: string) => table in tables };
  return mergePullRejections(outcome, held, TRANSACTION_TABLE_SET, nowIso(), touch);
}
