import { expect, test, vi } from 'vitest';
import { countAnew, seldomCounted } from './seldom-counted';

test('so many that they take a while are counted again only later, or after a run of the sync, few each time', async () => {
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
  waiting = 150_000;
  now += 5000;
  expect(await count('outlet')).toBe(270_000);
  countAnew();
  expect(await count('outlet')).toBe(150_000);
  waiting = 200;
  expect(await count('another')).toBe(200);
  waiting = 100;
  expect(await count('another')).toBe(100);
});
