import { writesSoFar, type Query, type SqlValue } from './database';

/**
 * The answers that an operation has had, for its next steps. What was asked before nobody asks again until something is
 * written, by whomever.
 */
export type Answers = (read: Query) => Query;

export function createAnswers(): Answers {
  const known = new Map<string, Promise<unknown[]>>();
  let writes = writesSoFar();
  return (read) =>
    <T>(sql: string, values: readonly SqlValue[] = []) => {
      if (writes !== writesSoFar()) known.clear();
      writes = writesSoFar();
      const question = JSON.stringify([sql, values]);
      const answer = known.get(question) ?? read(sql, values);
      known.set(question, answer);
      return answer as Promise<T[]>;
    };
}
