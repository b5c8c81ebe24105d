import { renderToString } from 'react-dom/server';
import { expect, test } from 'vitest';
import { QueryView } from './QueryView';

const read = (data: unknown, isError = false) => ({ data, isError, refetch: () => undefined });
const FAILURE = 'Gagal memuat data. Coba lagi.';

test.each([
  { what: 'nothing yet', query: read(undefined), shows: ['Memuat'] },
  { what: 'a failure', query: read(undefined, true), shows: [FAILURE, '>Coba lagi<'] },
  { what: 'no rows', query: read([]), shows: ['Belum ada biaya.'] },
  { what: 'rows', query: read([7]), shows: ['found [7]'] },
  {
    what: 'rows that can’t be read anew',
    query: read([7], true),
    shows: [FAILURE, '>Coba lagi<', 'found [7]'],
  },
  { what: 'one of two', query: [read([7]), read(undefined)], shows: ['Memuat'] },
  { what: 'a failed sum', query: [read([7]), read(undefined, true)], shows: [FAILURE, '>Coba lagi<'] },
  { what: 'rows and their sum', query: [read([7]), read(0)], shows: ['found [[7],0]'] },
])('$what', ({ query, shows }) => {
  const children = (found: unknown) => `found ${JSON.stringify(found)}`;
  const html = renderToString(QueryView({ query, empty: 'Belum ada biaya.', children }));
  for (const text of shows) expect(html).toContain(text);
  expect(html.includes('found')).toBe(shows.some((text) => text.startsWith('found')));
});
