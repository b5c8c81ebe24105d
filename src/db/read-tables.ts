/** Something that is shown, and is read anew once a table that it looked into was written. */
interface Reader {
  tables: Set<string>;
  /** So many of its questions the database is still to answer. */
  open: number;
}

const TABLE = /\b(?:FROM|JOIN)\s+"?(\w+)/gi;

const reading = new Set<Reader>();
/** Whose code runs at the moment. */
let current: Reader | undefined;

/** Runs a reader, and notes in `tables` which ones it looks into. */
export async function notingTables<T>(tables: Set<string>, read: () => T | Promise<T>): Promise<T> {
  const reader = { tables, open: 0 };
  reading.add(reader);
  try {
    current = reader;
    const answer = read();
    current = undefined;
    return await answer;
  } finally {
    reading.delete(reader);
    if (current === reader) current = undefined;
  }
}

/** Puts questions to the database, of which `note` is told each statement. */
export async function asReader<T>(ask: (note: (sql: string) => void) => Promise<T>): Promise<T> {
  const asker = current;
  // Whoever waits for an answer asks nothing meanwhile.
  const askers = [...reading].filter((reader) => reader === asker || reader.open === 0);
  if (asker) asker.open += 1;
  try {
    return await ask((sql) => {
      for (const [, table] of sql.matchAll(TABLE)) askers.forEach(({ tables }) => tables.add(table!));
    });
  } finally {
    if (asker) asker.open -= 1;
    // Each answer comes in a task of its own: until that ends, only who has asked goes on.
    current = asker;
    if (asker) setTimeout(() => (current = undefined));
  }
}
