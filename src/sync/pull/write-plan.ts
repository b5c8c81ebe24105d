import { nowIso } from '@/lib/time';
import { runInBoundedBatches } from './bounded-batches';
import { mergePullRejections, type HeldPullRow, type RefusedUnit } from './held-rows';
import type { PullPlan } from './plan';
import type { PullFacts } from './pull-facts';
import { TRANSACTION_TABLE_SET } from './transaction-tables';

let pulledSinceStart = false;

/** The first pull tries everything again, whatever was refused before. */
export function isFirstPullSinceStart(): boolean {
  return !pulledSinceStart;
}

/** Writes the plan without what it leaves out, and returns the units that this database refuses. */
export async function writePlan(plan: PullPlan): Promise<RefusedUnit[]> {
  const refused = await runInBoundedBatches(plan.executed);
  pulledSinceStart = true;
  return refused;
}

/** What is held now: refused this time, or left out, or refused before and not sent again. */
export function heldAfter(
  plan: PullPlan,
  { tables, held }: PullFacts,
  refused: readonly RefusedUnit[],
): HeldPullRow[] {
  const outcome = { ...plan, refused, wasSent: (table: string) => table in tables };
  return mergePullRejections(outcome, held, TRANSACTION_TABLE_SET, nowIso());
}
