import type { SqliteConnection, SqliteHost } from './sqlite';
import type { EngineAnswer, EngineCall } from './sqlite.worker';

/** The database in a worker of its own, on the browser's private file system. */
export const browserSqliteHost: SqliteHost = {
  async open(name) {
    const worker = new Worker(new URL('./sqlite.worker.ts', import.meta.url), { type: 'module' });
    const call = callsTo(worker);
    try {
      await call('open', name);
    } catch (error) {
      worker.terminate();
      throw error;
    }
    // Files that nobody asked to keep may be cleared when the disk runs short.
    navigator.storage.persist().catch(() => false);
    const connection: SqliteConnection = {
      execute: (script, transaction = true) => call('execute', script, transaction),
      runSet: (statements, transaction) => call('runSet', statements, transaction),
      runEach: (statements, tolerated) => call('runEach', statements, tolerated),
      query: (statement, values = []) => call('query', statement, values),
      beginTransaction: () => call('beginTransaction'),
      commitTransaction: () => call('commitTransaction'),
      rollbackTransaction: () => call('rollbackTransaction'),
      // The private file system has no address that another program could copy from.
      fileUrl: () => Promise.resolve(''),
      async close() {
        await call('close');
        worker.terminate();
      },
    };
    return connection;
  },
};

function callsTo(worker: Worker) {
  const waiting = new Map<number, { resolve: (value: never) => void; reject: (error: Error) => void }>();
  let lastId = 0;
  worker.onmessage = ({ data }: MessageEvent<EngineAnswer>) => {
    const caller = waiting.get(data.id);
    waiting.delete(data.id);
    if (data.error) caller?.reject(Object.assign(new Error(data.error.message), { name: data.error.name }));
    else caller?.resolve(data.result as never);
  };
  worker.onerror = (event) => {
    for (const caller of waiting.values())
      caller.reject(new Error(event.message || 'Database berhenti bekerja.'));
    waiting.clear();
  };
  return <Result>(operation: EngineCall['operation'], ...args: unknown[]): Promise<Result> =>
    new Promise((resolve, reject) => {
      lastId += 1;
      waiting.set(lastId, { resolve, reject });
      worker.postMessage({ id: lastId, operation, args } satisfies EngineCall);
    });
}
