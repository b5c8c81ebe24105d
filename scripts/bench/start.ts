import type { OpenedApp } from '#test/browser/app';

const STARTS = 5;

export interface Start {
  /** From opening the file to the end of the last migration. */
  database: number;
  screen: number;
  slowest: [string, number][];
}

export async function measureStarts(app: OpenedApp): Promise<Start> {
  const starts: Start[] = [];
  const page = await app.restart();
  await page.addInitScript(timeWorkerCalls);
  // What its first start corrects in a history that no tablet has written would be stored anew at each further one.
  await page.getByText('Masukkan PIN').waitFor();
  await page.evaluate(() => appDatabase.tuntaskanWal());
  for (let turn = 0; turn < STARTS; turn += 1) {
    await page.reload({ waitUntil: 'commit' });
    const shown = await page.waitForFunction(
      () => document.body?.textContent.includes('Masukkan PIN') && performance.now(),
    );
    const screen = Number(await shown.jsonValue());
    const calls = await page.evaluate(() => workerCalls.filter(({ end }) => end > 0));
    const migrated = calls.find(({ what }) => what.startsWith('commitTransaction'))!;
    const slowest = calls.map(({ what, start, end }) => [what, end - start] as [string, number]);
    starts.push({
      database: migrated.end - calls[0]!.start,
      screen,
      slowest: slowest.toSorted((a, b) => b[1] - a[1]).slice(0, 5),
    });
  }
  return starts.toSorted((a, b) => a.screen - b.screen)[Math.floor(STARTS / 2)]!;
}

declare global {
  /** What the page has asked of its workers so far. */
  var workerCalls: { what: string; start: number; end: number }[];
}

/** Runs in the browser before the app: notes every call to the database and the hashing worker. */
function timeWorkerCalls(): void {
  const calls: typeof workerCalls = (globalThis.workerCalls = []);
  type Call = { id: number; operation?: string; args?: unknown[] };
  globalThis.Worker = class extends Worker {
    override postMessage(message: Call): void {
      const first = [message.args?.[0]].flat()[0] as string | { statement?: string } | null | undefined;
      const text = (typeof first === 'string' ? first : first?.statement) ?? '';
      const what = `${message.operation} ${text.replace(/\s+/g, ' ').slice(0, 90)}`;
      const call = { what, start: performance.now(), end: 0 };
      calls.push(call);
      const onAnswer = ({ data }: MessageEvent<{ id: number }>) => {
        if (data.id !== message.id) return;
        call.end = performance.now();
        this.removeEventListener('message', onAnswer);
      };
      this.addEventListener('message', onAnswer);
      super.postMessage(message);
    }
  };
}
