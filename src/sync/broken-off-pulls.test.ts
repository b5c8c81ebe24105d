import { afterEach, beforeEach, vi } from 'vitest';
import * as background from '@/db/background';
import * as apply from './pull/apply';
// @ts-expect-error -- With a word behind it, the file plays once more beside its own tests.
import './crossing-changes.test?broken-off';

/** All those stories, where the tablet is switched off after each single change that an answer makes. */

const { applyPullAnswer } = apply;
const { runBatch } = background;
const SWITCHED_OFF = new Error('Tablet dimatikan.');

beforeEach(() => {
  let changesLeft = Infinity;
  vi.spyOn(background, 'runBatch').mockImplementation(async (statements) => {
    if (changesLeft === 0) throw SWITCHED_OFF;
    await runBatch(statements);
    if (statements.length > 0) changesLeft -= 1;
  });
  vi.spyOn(apply, 'applyPullAnswer').mockImplementation(async (...answer) => {
    for (let changes = 1; ; changes += 1) {
      changesLeft = changes;
      try {
        return await applyPullAnswer(...answer);
      } catch (error) {
        if (error !== SWITCHED_OFF) throw error;
      } finally {
        changesLeft = Infinity;
      }
    }
  });
});
// They remember every answer that they were given.
afterEach(() => void vi.restoreAllMocks());
