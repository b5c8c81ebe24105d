import { expect, test, vi } from 'vitest';
import { seldomCounted } from './seldom-counted';

test('so many that they take a while are counted again only later, few each time', async () => {
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  let waiting = 270_000;
  const count = seldomCounted(
    async () => {
      now += waiting / 1000;
      return waiting;
    },
    (found) => found,
  );
  await count('outlet');
  waiting = 200;
  now += 5000;
  expect(await count('outlet')).toBe(270_000);
  expect(await count('another')).toBe(200);
  waiting = 100;
  expect(await count('another')).toBe(100);
});
