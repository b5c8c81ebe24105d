import { expect, inject, test } from 'vitest';
import { killWhileGuardingData } from './safety-kills';

test('after the death of the browser, backups open and data is whole: as before or as wanted', async () => {
  const { confirmed, faults } = await killWhileGuardingData(inject('appUrl'), 4);
  expect(faults).toEqual([]);
  expect(confirmed).toBe(4);
});
