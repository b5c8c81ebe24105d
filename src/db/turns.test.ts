/*
 * Checks in which order two lanes get their turns, that an error stays with its caller, and that a
 * clock set back delays nothing. Each test has a queue of its own.
 */
import { expect, test, vi } from 'vitest';
import { createTurns, type Lane } from './turns';

test('who stands at the counter waits for one background turn at most, and keeps the lane between two steps', async () => {
  const inTurn = createTurns({ ms: 25 });
  const order: string[] = [];
  const take = (lane: Lane, name: string) =>
    inTurn(lane, async () => {
      order.push(name);
      await Promise.resolve();
    });
  // The first starts at once, as nobody is waiting yet; the other two are still queued when the
  // counter asks.
  const background = [1, 2, 3].map((number) => take('background', `sinkron ${number}`));
  await take('counter', 'baca nota');
  await take('counter', 'simpan');
  expect(order).toEqual(['sinkron 1', 'baca nota', 'simpan']);
  await Promise.all(background);
  expect(order).toEqual(['sinkron 1', 'baca nota', 'simpan', 'sinkron 2', 'sinkron 3']);
});

test('a failure reaches its own caller and stops nobody', async () => {
  const inTurn = createTurns({ ms: 25 });
  const failing = inTurn('counter', () => Promise.reject(new Error('penuh')));
  const following = inTurn('background', () => Promise.resolve('jalan'));
  await expect(failing).rejects.toThrow('penuh');
  await expect(following).resolves.toBe('jalan');
});

test('a clock that has gone back holds up nothing in the background', { timeout: 10_000 }, async () => {
  const inTurn = createTurns({ ms: 25 });
  // Only the next reading is ahead, the one noted after the counter's turn. The remaining pause
  // then comes to about 300,025 ms, more than the 25 allowed, so the background goes at once.
  vi.spyOn(performance, 'now').mockReturnValueOnce(performance.now() + 300_000);
  await inTurn('counter', () => Promise.resolve());
  await expect(inTurn('background', () => Promise.resolve('jalan'))).resolves.toBe('jalan');
});
