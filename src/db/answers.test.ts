import { expect, test, vi } from 'vitest';
import { openTestDatabase } from '#test/database';
import { createAnswers } from './answers';
import { bacaSerentak, databaseIn, type Query } from './database';

const COUNT = 'SELECT COUNT(*) AS n FROM app_settings WHERE key = ?';

test('a question is asked once, and anew after anybody has written', async () => {
  await openTestDatabase();
  const answers = createAnswers();
  const asked = vi.fn<(sql: string) => void>();
  const ask = () =>
    bacaSerentak((read) => {
      const watched: Query = (sql, values) => {
        asked(sql);
        return read(sql, values);
      };
      return answers(watched)<{ n: number }>(COUNT, ['baru']);
    });
  expect([await ask(), await ask()]).toEqual([[{ n: 0 }], [{ n: 0 }]]);
  expect(asked).toHaveBeenCalledTimes(1);
  await databaseIn('background').run("INSERT INTO app_settings (key, value) VALUES ('baru', '1')");
  expect(await ask()).toEqual([{ n: 1 }]);
});
