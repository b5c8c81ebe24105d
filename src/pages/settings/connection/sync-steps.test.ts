/*
 * Plays a whole run through addStep and summarizeSteps and checks the labels, the totals and that
 * the bar only moves forward.
 */
import { expect, test } from 'vitest';
import { addStep, summarizeSteps, SYNC_PROGRESS_STEPS, type ReportedStep, type Sending } from './sync-steps';

test('the bar of a run moves on with every step and while it sends, and never back', () => {
  let steps: ReportedStep[] = [];
  const shares: number[] = [];
  const look = (sending?: Sending) => {
    const { share, current } = summarizeSteps(steps, sending);
    shares.push(share);
    return current?.label;
  };
  look();
  // Leaves out collect and push, which have labels and shares of their own to check below.
  for (const { key, label } of SYNC_PROGRESS_STEPS.slice(0, -2)) {
    steps = addStep(steps, { key, label, count: 0 });
    look();
  }
  // The two parts add up to 1400. No look() here: orders is not a listed step, so the bar stays
  // where it was and would give the same share twice.
  for (let part = 0; part < 2; part += 1)
    steps = addStep(steps, { key: 'orders', label: 'Nota', count: 700 });
  expect(summarizeSteps(steps).current?.label).toBe('Mengambil data dari pusat: 1.400');
  steps = addStep(steps, { key: 'collect', label: 'Data lokal', count: 40 });
  look();
  for (const share of [0.4, 0.8]) {
    const label = `Mengirim nota: ${share * 40} dari 40`;
    expect(look({ label, share })).toBe(label);
  }
  steps = addStep(steps, { key: 'push', label: 'Terkirim', count: 40 });
  expect(look({ label: '', share: 1 })).toBeUndefined();
  // Without duplicates and sorted, the shares must be the same list: a bar that stood still or
  // went back would fail.
  expect(shares).toEqual([...new Set(shares)].toSorted((one, other) => one - other));
  expect(shares.at(-1)).toBe(1);
  expect(summarizeSteps(steps)).toMatchObject({ updated: 1400, sent: 40 });
});
