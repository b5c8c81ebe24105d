/*
 * Starts a sync and turns what it reports into state that a screen can draw. start lays down a
 * fresh run, note adds each report to it, and summarizeSteps works out the bar, the counts and the
 * current step at every render. A run without an outcome is one that is going, which also keeps
 * the clock ticking and a second start out.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { messageOf } from '@/lib/message-of';
import { useAppStore } from '@/stores/app.store';
import { describeRun, type RunOutcome } from '@/sync/run-outcome';
import { SENDING_STEP } from '@/sync/push/push.service';
import { syncNow } from '@/sync/sync.service';
import { syncStatusQuery } from '@/sync/sync-status';
import { addStep, summarizeSteps, type ReportedStep, type Sending } from './sync-steps';

const SECOND_MS = 1000;
/**
 * Measured from the last report, not from the start: a long run that keeps reporting is not slow.
 */
const LONG_MS = 30_000;

interface Run {
  startedAt: number;
  lastStepAt: number;
  steps: ReportedStep[];
  sending?: Sending;
  /** null while it goes. */
  outcome: RunOutcome | null;
}

/** A run that is watched from step to step. It goes on when nobody watches any more. */
export function useSyncRun(outletId: string) {
  const isLinked = useAppStore((state) => state.settings.sync_server_ready === '1');
  const { data: status } = useQuery({ ...syncStatusQuery(outletId), enabled: isLinked && outletId !== '' });
  const cache = useQueryClient();
  const [run, setRun] = useState<Run | null>(null);
  const [isWatched, setWatched] = useState(false);
  const isRunning = run !== null && run.outcome === null;
  const now = useClock(isRunning);

  const start = async () => {
    if (isRunning) return;
    const startedAt = Date.now();
    setRun({ startedAt, lastStepAt: startedAt, steps: [], outcome: null });
    setWatched(true);
    const note = (key: string, label: string, count: number, share = 0) =>
      setRun((held) => {
        // Works on the held state, as reports can follow each other faster than renders and
        // start's own run would be out of date.
        if (!held) return held;
        const lastStepAt = Date.now();
        // Progress of the sending replaces the last one and is not added to the steps, or push
        // would count as done at its first report.
        if (key === SENDING_STEP) return { ...held, lastStepAt, sending: { label, share } };
        return { ...held, lastStepAt, steps: addStep(held.steps, { key, label, count }) };
      });
    // A rejection becomes an ordinary failed result, so that an outcome is set either way. Without
    // it the run would seem to go on forever and block the next start.
    const result = await syncNow(true, note).catch((error: unknown) => ({
      success: false,
      error: messageOf(error),
    }));
    setRun((held) => held && { ...held, outcome: describeRun(result) });
    if (result.success) void cache.invalidateQueries();
  };

  return {
    start,
    isRunning,
    isWatched,
    /** Another than the one that was asked for here. */
    isRunningBehind: Boolean(status?.isRunning) && !isRunning,
    leave: () => setWatched(false),
    outcome: run?.outcome ?? null,
    steps: run?.steps ?? [],
    ...summarizeSteps(run?.steps ?? [], run?.sending),
    seconds: run ? Math.max(0, Math.floor((now - run.startedAt) / SECOND_MS)) : 0,
    isSlow: isRunning && now - run.lastStepAt > LONG_MS,
  };
}

export type SyncRun = ReturnType<typeof useSyncRun>;

function useClock(isOn: boolean): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!isOn) return undefined;
    const tick = () => setNow(Date.now());
    // The clock stands still between runs, so it is set right at once and not only after the first
    // second.
    tick();
    const timer = setInterval(tick, SECOND_MS);
    return () => clearInterval(timer);
  }, [isOn]);
  return now;
}
