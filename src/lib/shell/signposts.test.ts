/*
 * Searches the project's .ts and .tsx sources, flattened into one lowercase string, for every
 * signpost that SCREENS lists. The file screens.ts is left out, since there each wording would
 * find itself.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { SCREENS, type ScreenDefinition } from './screens';

test('each wording by which a message leads to a screen is still said somewhere', () => {
  const source = new URL('../..', import.meta.url).pathname;
  const texts = readdirSync(source, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !/\.test\.ts$|shell[\\/]screens\.ts$/.test(file))
    .map((file) => readFileSync(join(source, file), 'utf8').replaceAll('&amp;', '&'));
  // Long sentences are wrapped; a wording begins with a word, as it has to in a message.
  const said = texts
    .join('\n')
    .toLowerCase()
    .replace(/[\s'"`>]+/g, ' ');
  const wordings = Object.values<ScreenDefinition>(SCREENS).flatMap(({ signposts = [] }) => signposts);
  // A signpost with a capital or a double blank never matches here.
  expect(wordings.filter((words) => !said.includes(` ${words}`))).toEqual([]);
});
