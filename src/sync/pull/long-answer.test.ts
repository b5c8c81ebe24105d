import { expect, test, vi } from 'vitest';
import { run } from '@/db/database';
import { receiveAnswer } from './long-answer';
import { OUTLET_ID } from '#test/accounts';
import { openTestDatabase } from '#test/database';

test('the server needn’t go on with a long answer that can’t be stored', async () => {
  await openTestDatabase();
  await run(
    `CREATE TRIGGER penuh BEFORE INSERT ON tarikan_datang BEGIN SELECT RAISE(ABORT, 'disk is full'); END`,
  );
  vi.stubEnv('VITE_LONG_ANSWER_BYTES', '1000');
  const ended = vi.fn<() => void>();
  const answer = async function* () {
    try {
      yield new TextEncoder().encode('{"orders":[');
      for (;;) yield new TextEncoder().encode('{"id":"nota"},'.repeat(10_000));
    } finally {
      ended();
    }
  };
  await expect(receiveAnswer(answer(), { outletId: OUTLET_ID, place: '' })).rejects.toThrow('disk is full');
  expect(ended).toHaveBeenCalledOnce();
});
