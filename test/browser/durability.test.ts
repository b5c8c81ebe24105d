import { expect, inject, test } from 'vitest';
import { killWhileWriting } from '../durability/kills';

test('a write that has returned outlives the death of the browser', async () => {
  const { confirmed, faults } = await killWhileWriting(inject('appUrl'), 3);
  expect(faults).toEqual([]);
  expect(confirmed).toBeGreaterThan(0);
});
