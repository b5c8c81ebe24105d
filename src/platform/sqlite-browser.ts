import { onResume } from './lifecycle';
import { ENGINE_MISSING, lockOf, OPEN_ELSEWHERE, type SqliteConnection, type SqliteHost } from './sqlite';
import type { EngineOperation } from './sqlite.worker';
import { bytesOf, packStatements } from './statement-set';
import { callsTo } from './worker-calls';

const ENGINE_ENDED =
  'Tablet sempat berhenti menyimpan. Periksa dulu apakah yang terakhir sudah masuk sebelum mencoba lagi.';

const LOOK_EVERY_MS = 3000;
const WAIT_FOR_OTHER_MS = 2000;

/** From then on somebody works in this window, also while its engine has to be started once more. */
let hasStarted = false;

/** The database in a worker of its own, on the browser's private file system. */
export const browserSqliteHost: SqliteHost = {
  async open(name, onEnd) {
    const worker = new Worker(new URL('./sqlite.worker.ts', import.meta.url), { type: 'module' });
    const { call, callWith, refuse } = callsTo<EngineOperation>(worker);
    worker.onerror = () => refuse(ENGINE_MISSING);
    const watch = new AbortController();
    // Safari keeps a page that was left, for its back button, and its worker with the files: nobody could open them again.
    const onLeft = ({ persisted }: PageTransitionEvent) => {
      if (!persisted) return;
      watch.abort();
      worker.terminate();
      addEventListener('pageshow', () => location.reload(), { once: true });
    };
    addEventListener('pagehide', onLeft, { signal: watch.signal });
    try {
      await call('open', name);
    } catch (error) {
      watch.abort();
      worker.terminate();
      const isElsewhere = error instanceof Error && error.message === OPEN_ELSEWHERE;
      if (isElsewhere && !hasStarted) startOnceFree(name);
      throw error;
    }
    hasStarted = true;
    worker.onerror = () => worker.terminate();
    // Nothing else tells that a worker has ended, and its callers would wait for ever.
    navigator.locks
      .request(lockOf(name), { signal: watch.signal }, () => {
        refuse(ENGINE_ENDED);
        watch.abort();
        onEnd();
      })
      .catch(() => undefined);
    // Whoever comes back finds a database that works, and not that it has been lost meanwhile.
    const stopLooking = onResume(() => void call('look').catch(() => undefined));
    watch.signal.addEventListener('abort', stopLooking);
    // Files that nobody asked to keep may be cleared when the disk runs short.
    navigator.storage.persist().catch(() => false);
    const connection: SqliteConnection = {
      execute: (script, transaction = true) => call('execute', script, transaction),
      runSet(statements, transaction) {
        return callWith({ transfer: bytesOf(statements) }, 'runSet', packStatements(statements), transaction);
      },
      runEach: (statements, tolerated) => call('runEach', statements, tolerated),
      query: (statement, values = []) => call('query', statement, values),
      look: () => call('look'),
      beginTransaction: () => call('beginTransaction'),
      commitTransaction: () => call('commitTransaction'),
      rollbackTransaction: () => call('rollbackTransaction'),
      holdFile: () => call('holdFile'),
      readFile: (from, count) => call('readFile', from, count),
      releaseFile: () => call('releaseFile'),
      // The private file system has no address that another program could copy from.
      fileUrl: () => Promise.resolve(''),
      async close() {
        watch.abort();
        await call('close').finally(() => worker.terminate());
      },
    };
    return connection;
  },
  watch(name, onDeleted) {
    let isTold = false;
    const look = () =>
      void hasFolder(name).then((isThere) => {
        if (isThere || isTold) return;
        isTold = true;
        clearInterval(timer);
        removeEventListener('storage', look);
        onDeleted();
      });
    const timer = setInterval(look, LOOK_EVERY_MS);
    // The small settings are deleted along with the files, which is told at once.
    addEventListener('storage', look);
  },
};

/** An installed app has no button that loads it anew: whoever has closed the other window and comes back goes on. */
function startOnceFree(name: string): void {
  const look = () => {
    // The other one may still be closing.
    const signal = AbortSignal.timeout(WAIT_FOR_OTHER_MS);
    navigator.locks.request(lockOf(name), { signal }, loadAnew).catch(() => undefined);
  };
  onResume(look);
  // Windows that stand side by side are both in front, and this one stays there when the other one crashes.
  for (const sign of ['focus', 'pointerdown']) addEventListener(sign, look);
}

/** Keeps the name until this page is gone: an impatient tap would break off the load, and begin it once more. */
function loadAnew(): Promise<never> {
  location.reload();
  return new Promise(() => {});
}

/** Whatever else goes wrong says nothing of the files. */
async function hasFolder(name: string): Promise<boolean> {
  try {
    const root = await navigator.storage.getDirectory();
    await root.getDirectoryHandle(name);
    return true;
  } catch (error) {
    return !(error instanceof DOMException && error.name === 'NotFoundError');
  }
}
