import { spawnSync } from 'node:child_process';
import { expect, test } from 'vitest';

/** More of them: `npm run simulate`. */
test('after any of 180 bad days, all tablets and the server agree', () => {
  const run = spawnSync(process.execPath, ['scripts/run.mjs', 'scripts/simulate.ts', '180', '1'], {
    encoding: 'utf8',
  });
  // The faults stand there, and on a busy machine also how long the build took.
  expect(run.status, run.stderr).toBe(0);
});
