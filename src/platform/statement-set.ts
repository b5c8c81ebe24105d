import type { SqlStatement, SqlValue } from './sqlite';

/** Statements on their way to the worker. Thousands of rows are written by the same text, which goes along once. */
export interface StatementSet {
  texts: string[];
  runs: [text: number, values: readonly SqlValue[]][];
}

export function packStatements(statements: readonly SqlStatement[]): StatementSet {
  const places = new Map<string, number>();
  const runs = statements.map(({ statement, values = [] }): StatementSet['runs'][number] => {
    const place = places.get(statement) ?? places.size;
    places.set(statement, place);
    return [place, values];
  });
  return { texts: [...places.keys()], runs };
}

export function unpackStatements({ texts, runs }: StatementSet): SqlStatement[] {
  return runs.map(([text, values]) => ({ statement: texts[text]!, values }));
}

/** The memory of all bytes among the values. Thousands of values pass here while somebody at the counter waits. */
export function bytesOf(statements: readonly SqlStatement[]): Transferable[] {
  const buffers: Transferable[] = [];
  for (const { values = [] } of statements) {
    for (const value of values) if (value instanceof Uint8Array) buffers.push(value.buffer);
  }
  return buffers;
}
