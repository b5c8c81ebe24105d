import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { readDataEpoch, readPreviousDataEpoch, rotateDataEpochStatements } from './data-epoch';
import { run, runBatch } from './database';

beforeEach(() => openTestDatabase());

test('the data has one name until it is replaced, and then remembers the last one', async () => {
  const first = await readDataEpoch();
  expect([await readDataEpoch(), await readPreviousDataEpoch()]).toEqual([first, '']);

  await runBatch(rotateDataEpochStatements());
  const second = await readDataEpoch();
  expect(second).not.toBe(first);
  expect(await readPreviousDataEpoch()).toBe(first);
  await runBatch(rotateDataEpochStatements());
  expect(await readPreviousDataEpoch()).toBe(second);
});

test('a restored backup follows on what was there before it, whatever it contains', async () => {
  const before = await readDataEpoch();
  await run("UPDATE app_settings SET value = 'dari-cadangan'");
  await runBatch(rotateDataEpochStatements(before));
  expect(await readPreviousDataEpoch()).toBe(before);
  expect(await readDataEpoch()).not.toBe('dari-cadangan');
});

test('a device without a name yet forgets nothing by being cleared', async () => {
  await runBatch(rotateDataEpochStatements('lama'));
  await run("DELETE FROM app_settings WHERE key = 'epoch_versi'");
  await runBatch(rotateDataEpochStatements());
  expect(await readPreviousDataEpoch()).toBe('lama');
});
