import { spawnSync } from 'node:child_process';
import { expect, test } from 'vitest';

/** More of them: `npm run simulate`. */
test('after any of 300 bad days, all tablets and the server agree', () => {
  const run = spawnSync(process.execPath, ['scripts/run.mjs', 'scripts/simulate.ts', '300', '1'], {
    encoding: 'utf8',
  });
  expect(run.stderr).toBe('');
  expect(run.status).toBe(0);
});
