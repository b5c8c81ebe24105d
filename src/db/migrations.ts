import type { SqliteConnection } from '@/platform/sqlite';
import { fillEmptyColumns } from './empty-columns';
import schema from './schema.sql?raw';
import { respellStoredTimes } from './stored-times';

/** Every script by its place in the run order, which is the number its file name begins with. */
const scripts = Object.entries(
  import.meta.glob<string>('./migrations/*.sql', { query: '?raw', import: 'default', eager: true }),
)
  .sort(([a], [b]) => (a < b ? -1 : 1))
  .map(([, script]) => script);

/** What says that a change is already in place. */
const IN_PLACE = ['duplicate column name', 'already exists'];

interface Step {
  statements: string[];
  /** The statements hold together: a stop between them must not leave half of them done. */
  atomic: boolean;
  /** Column ("table.column") whose existence says that the step was done in an earlier start. */
  unless?: string;
}

/** What a disk says that has no room for a write, and what the browser makes of it. */
const IS_FULL = /disk is full|disk i\/o error/i;
/** One that only makes things faster. Others keep rows from being there twice. */
const PLAIN_INDEX = /^CREATE INDEX\b/i;

/**
 * Runs the first schema and every script at every start; each is written so that repeating it is harmless. After years
 * of sales, a new index needs more room than a nearly full tablet has: that one sells without it, until a later start
 * finds room.
 */
export async function runMigrations(db: SqliteConnection): Promise<void> {
  const steps = joinPlainSteps(scripts.flatMap(readSteps));
  await db.execute(schema);
  try {
    await runSteps(db, steps);
  } catch (error) {
    if (!IS_FULL.test(String(error))) throw error;
    await db.rollbackTransaction().catch(() => undefined);
    await runSteps(
      db,
      steps.map((step) => ({
        ...step,
        statements: step.statements.filter((statement) => !PLAIN_INDEX.test(statement)),
      })),
    );
  }
}

/**
 * One transaction around them all saves a disk write per statement on a new database. A failure keeps what succeeded
 * before it.
 */
async function runSteps(db: SqliteConnection, steps: readonly Step[]): Promise<void> {
  await db.beginTransaction();
  try {
    for (const step of steps) await runStep(db, step);
    await fillEmptyColumns(db);
    await respellStoredTimes(db);
  } catch (error) {
    // A full disk may have rolled back by itself; the first failure is the one to show.
    await db.commitTransaction().catch(() => undefined);
    throw new Error(`Migrasi database gagal: ${String(error)}`, { cause: error });
  }
  await db.commitTransaction();
}

/** The statements of a script, each without its final semicolon. Trigger bodies stay whole. */
export function splitSqlStatements(script: string): string[] {
  const text = script
    .split('\n')
    .filter((line) => !line.trim().startsWith('--'))
    .join('\n');
  const statements: string[] = [];
  let start = 0;
  let depth = 0;
  // Quoted texts are passed over whole; outside them only block words and semicolons matter.
  for (const token of text.matchAll(
    /'(?:[^']|'')*'?|"(?:[^"]|"")*"?|(?<![a-z_])(?:begin|end)(?![a-z_])|;/gi,
  )) {
    const word = token[0].toLowerCase();
    if (word === 'begin') depth += 1;
    else if (word === 'end') depth = Math.max(0, depth - 1);
    else if (word === ';' && depth === 0) {
      statements.push(text.slice(start, token.index));
      start = token.index + 1;
    }
  }
  statements.push(text.slice(start));
  return statements.map((statement) => statement.trim()).filter((statement) => statement !== '');
}

/**
 * Cuts a script at its directives. `-- @atomic` opens a block whose statements hold together until
 * `-- @end`; `-- @atomic unless table.column` skips the block where that column already exists.
 */
export function readSteps(script: string): Step[] {
  return script.split(/^(?=-- @(?:atomic|end)\b)/m).flatMap((part) => {
    const directive = /^-- @atomic(?: unless (\w+\.\w+))?/.exec(part);
    const statements = splitSqlStatements(part);
    return statements.length > 0 ? [{ statements, atomic: directive !== null, unless: directive?.[1] }] : [];
  });
}

/** Neighbouring plain steps go to the engine in one call: calls cost more than statements here. */
function joinPlainSteps(steps: Step[]): Step[] {
  const joined: Step[] = [];
  for (const step of steps) {
    const last = joined.at(-1);
    if (last && !last.atomic && !step.atomic) last.statements.push(...step.statements);
    else joined.push(step);
  }
  return joined;
}

async function runStep(db: SqliteConnection, { statements, atomic, unless }: Step): Promise<void> {
  if (!atomic) return db.runEach(statements, IN_PLACE);
  if (unless) {
    const [table, column] = unless.split('.') as [string, string];
    const found = await db.query('SELECT 1 FROM pragma_table_info(?) WHERE name = ?', [table, column]);
    if (found.length > 0) return;
  }
  await db.execute('SAVEPOINT langkah', false);
  try {
    await db.runEach(statements, IN_PLACE);
    await db.execute('RELEASE langkah', false);
  } catch (error) {
    // A failing disk may have ended the whole transaction by itself, and the savepoint with it.
    await db.execute('ROLLBACK TO langkah; RELEASE langkah', false).catch(() => undefined);
    throw error;
  }
}
