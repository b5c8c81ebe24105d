/*
 * Starts four tasks at once and lets each end by hand, to see from outside which of them may run.
 */
import { expect, test } from 'vitest';
import { createSequences } from './one-at-a-time';

test('what shares a key waits for each other, also after a failure, and nothing else does', async () => {
  const inSequence = createSequences();
  const done: string[] = [];
  const open = new Map<string, () => void>();
  const start = (name: string, ...keys: string[]) =>
    inSequence(keys, async () => {
      // The task hangs until the test calls the resolver kept under its name, so a name in `open`
      // means that it has started.
      await new Promise<void>((resolve) => open.set(name, resolve));
      done.push(name);
      if (name === 'gagal') throw new Error(name);
    });
  const first = start('gagal', 'a');
  // While it waits for 'a' it already holds its place for 'b', so 'terakhir' has to wait though
  // nothing with 'b' runs.
  const both = start('keduanya', 'b', 'a');
  const last = start('terakhir', 'b');
  const other = start('lain', 'c');
  await expect.poll(() => [...open.keys()]).toEqual(['gagal', 'lain']);
  open.get('lain')!();
  await other;
  open.get('gagal')!();
  await expect(first).rejects.toThrow('gagal');
  await expect.poll(() => open.has('keduanya')).toBe(true);
  expect(open.has('terakhir')).toBe(false);
  open.get('keduanya')!();
  await both;
  await expect.poll(() => open.has('terakhir')).toBe(true);
  open.get('terakhir')!();
  await last;
  expect(done).toEqual(['lain', 'gagal', 'keduanya', 'terakhir']);
});
