import { databaseIn } from './database';

/**
 * The database for work that nobody waits for, the sync above all: the same operations, whose turns come after
 * everybody else's.
 */
export const { query, getFirst, run, runBatch, runBatchBertahan, bacaSerentak, databaseFile } =
  databaseIn('background');

export { tellTogether } from './written-tables';
