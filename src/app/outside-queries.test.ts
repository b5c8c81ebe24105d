import { readdirSync, readFileSync } from 'node:fs';
import { posix } from 'node:path';
import { expect, test } from 'vitest';

/** Asks the central server, or starts a sync, which does. */
const ASKS_SERVER =
  /ask-server#(askServer|downloadFromServer)$|sync-request#(picuSinkronSegera|sinkronSegeraDanTunggu|segarkanDariPusat)$/;
const DECLARED = /^(?:export )?(?:async )?(?:function|const|class) (\w+)/gm;
const IMPORTED = /import \{([^{}]*)\} from '([^']+)'|\{([^{}]*)\} =\s*await import\('([^']+)'\)/g;

interface SourceFile {
  text: string;
  /** By the name that it has here, where it stands: "services/…/ask-server#askServer". */
  known: Map<string, string>;
}

/** What is declared at the top of a file, with its text and the file. */
const declared = new Map<string, { text: string; file: SourceFile }>();
const files = new Map<string, SourceFile>();

test('a query that asks the server says so, else it asks again at each write of a table', () => {
  readSources();
  const asking = [...files].flatMap(([path, file]) =>
    queriesIn(file.text)
      .filter((options) => namesIn(options).some((name) => asksServer(file.known.get(name))))
      .map((options) => ({ query: `${path}: ${options.match(/queryKey: .*/)![0]}`, options })),
  );
  expect(asking.length).toBeGreaterThan(8);
  const silent = asking.filter(({ options }) => !options.includes('outside: true'));
  expect(silent.map(({ query }) => query)).toEqual([]);
});

function readSources(): void {
  for (const name of readdirSync('src', { recursive: true, encoding: 'utf8' })) {
    if (!/(?<!\.test)\.tsx?$/.test(name)) continue;
    const path = name.replace(/\.tsx?$/, '');
    const file = { text: readFileSync(`src/${name}`, 'utf8'), known: new Map<string, string>() };
    files.set(path, file);
    const starts = [...file.text.matchAll(DECLARED)];
    for (const [at, { 1: own, index }] of starts.entries()) {
      declared.set(`${path}#${own}`, { text: file.text.slice(index, starts[at + 1]?.index), file });
      file.known.set(own!, `${path}#${own}`);
    }
    for (const [, names = '', from = '', lateNames = names, lateFrom = from] of file.text.matchAll(
      IMPORTED,
    )) {
      const source = lateFrom.replace(/^@\//, '');
      const place = source.startsWith('.') ? posix.join(posix.dirname(path), source) : source;
      for (const word of lateNames.split(',')) {
        const [original, here = original] = word.trim().split(' as ');
        file.known.set(here!, `${place}#${original}`);
      }
    }
  }
}

/** The texts of their options, from brace to brace. */
function queriesIn(text: string): string[] {
  return [...text.matchAll(/queryKey:/g)].flatMap(({ index }) => {
    const start = text.lastIndexOf('{', index);
    let end = start;
    let depth = 0;
    do {
      if (text[end] === '{') depth += 1;
      if (text[end] === '}') depth -= 1;
      end += 1;
    } while (depth > 0);
    const options = text.slice(start, end);
    return options.includes('queryFn') ? [options] : [];
  });
}

const answers = new Map<string, boolean>();

function asksServer(place = ''): boolean {
  if (ASKS_SERVER.test(place)) return true;
  const found = declared.get(place);
  // A store offers much of which a query uses one thing.
  if (!found || /#use\w+Store$/.test(place)) return false;
  if (!answers.has(place)) {
    answers.set(place, false);
    answers.set(
      place,
      namesIn(found.text).some((name) => asksServer(found.file.known.get(name))),
    );
  }
  return answers.get(place)!;
}

function namesIn(text: string): string[] {
  return [...new Set(text.match(/\b[A-Za-z]\w+\b/g))];
}
