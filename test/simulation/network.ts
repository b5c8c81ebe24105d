import { recordOf } from '@/lib/parse-object';
import { answer, type Call, type Reply } from '#test/central-server/server';
import type { Business } from '#test/central-server/business';
import { BytesAtOnce, Form } from './files';
import type { Fetch } from './tablet';
import type { VirtualTime } from './virtual-time';

const MINUTE_MS = 60_000;
/** About as long as any request is waited for. */
const SLOWEST_MS = 60_000;
/** Within so many steps of its database, a tablet has stored any answer, and often asked for the next page. */
const STEPS_AFTER_ANSWER = 150;

/** What becomes of a request. Out of a hundred, on a bad day. */
const FATES = [
  ['lost', 4],
  ['answer lost', 6],
  ['late', 3],
  ['twice', 3],
  ['refused', 3],
  ['stored, then refused', 2],
  ['cut off', 4],
  ['answered in part', 3],
  ['slow', 15],
  ['dark', 1],
] as const;
type Fate = (typeof FATES)[number][0] | 'fine';

/** The way of one tablet to the server. */
export class Network {
  isDown = false;
  /** On a good day everything arrives. */
  isBad = true;
  /** Ends its tablet, at once or after so many steps of its database. */
  cutPower: ((steps: number) => void) | undefined;
  readonly #time: VirtualTime;
  readonly #random: (below: number) => number;
  readonly #business: Business;

  constructor(time: VirtualTime, random: (below: number) => number, business: Business) {
    this.#time = time;
    this.#random = random;
    this.#business = business;
  }

  readonly fetch: Fetch = (url, request = {}) =>
    new Promise((resolve, reject) => {
      request.signal?.addEventListener('abort', () => reject(new DOMException('aborted', 'AbortError')));
      const fail = () => reject(new TypeError('Failed to fetch'));
      if (this.isDown) return void this.#time.after(5, fail);
      const call = callOf(url, request);
      const arrive = () => answer(call, this.#business);
      const way = 20 + this.#random(600);
      const thinking = this.#thinkingTime(call);
      const give = (reply: Reply, isWhole = true) =>
        this.#time.after(way + thinking, () => resolve(responseOf(reply, isWhole)));
      const fate = this.#drawFate();
      switch (fate) {
        case 'lost':
          // Some connections say so, others leave the caller waiting.
          if (this.#random(2)) this.#time.after(way, fail);
          return;
        case 'late':
          return void this.#time.after((1 + this.#random(8)) * MINUTE_MS, arrive);
        case 'refused':
          return void give({ status: 500, body: { error: 'Server sibuk.' } });
        case 'slow':
          // People go on working meanwhile.
          return void this.#time.after(way, () => {
            const reply = arrive();
            this.#time.after(this.#random(SLOWEST_MS), () => resolve(responseOf(reply, true)));
          });
        case 'dark':
          return this.#goDark(arrive, way, (reply) => resolve(responseOf(reply, true)));
        default:
          this.#time.after(way, () => {
            const reply = arrive();
            if (fate === 'answer lost') {
              if (this.#random(2)) this.#time.after(way, fail);
            } else if (fate === 'stored, then refused') give({ status: 502, body: 'Bad gateway' });
            else if (fate === 'answered in part') give(this.#partOf(reply));
            else give(reply, fate !== 'cut off');
            if (fate === 'twice') this.#time.after(this.#random(5 * MINUTE_MS), arrive);
          });
      }
    });

  /** Now and then, for the answer to a pull. */
  #thinkingTime({ path }: Call): number {
    const { thinksForSeconds } = this.#business.habits;
    const isSlow = thinksForSeconds > 0 && path.endsWith('/sync/pull') && this.#random(4) === 0;
    return isSlow ? thinksForSeconds * 1000 : 0;
  }

  /** The tablet's battery dies: before the request leaves, before the answer is there, or while that is being stored. */
  #goDark(arrive: () => Reply, way: number, answerWith: (reply: Reply) => void): void {
    const moment = this.#random(4);
    if (moment === 0) return this.cutPower?.(0);
    this.#time.after(way, () => {
      const reply = arrive();
      this.#time.after(way, () => {
        this.cutPower?.(moment === 1 ? 0 : this.#random(STEPS_AFTER_ANSWER));
        answerWith(reply);
      });
    });
  }

  /** The server says nothing about some of what it was sent, and the rest in another order. */
  #partOf(reply: Reply): Reply {
    const { results } = recordOf(reply.body);
    if (!Array.isArray(results)) return reply;
    const some = results.filter(() => this.#random(4) > 0).toReversed();
    return { ...reply, body: { ...recordOf(reply.body), results: some } };
  }

  #drawFate(): Fate {
    if (!this.isBad) return 'fine';
    let at = this.#random(100);
    for (const [fate, share] of FATES) {
      if (at < share) return fate;
      at -= share;
    }
    return 'fine';
  }
}

function callOf(url: string, { method = 'GET', headers = {}, body }: RequestInit): Call {
  const { pathname, searchParams } = new URL(url);
  const lower = Object.entries(headers as Record<string, string>).map(([name, value]) => [
    name.toLowerCase(),
    value,
  ]);
  return {
    method,
    path: pathname,
    params: {},
    query: searchParams,
    headers: Object.fromEntries(lower) as Call['headers'],
    body: typeof body === 'string' && body ? (JSON.parse(body) as Call['body']) : {},
    bytes: Buffer.alloc(0),
    ...(body instanceof Form ? { form: body as unknown as FormData } : {}),
  };
}

/** Only what the app reads of a response, without moments of its own. */
function responseOf({ status = 200, body }: Reply, isWhole: boolean): Response {
  const text = typeof body === 'string' ? body : JSON.stringify(body ?? null);
  const bytes = body instanceof BytesAtOnce ? body.bytes : new TextEncoder().encode(text);
  const chunks = isWhole ? [bytes] : [bytes.slice(0, bytes.length / 2)];
  const read = async () => {
    const value = chunks.shift();
    if (value) return { done: false, value };
    if (!isWhole) throw new TypeError('terminated');
    return { done: true, value: undefined };
  };
  const reader = { read, cancel: async () => undefined };
  const response = { ok: status >= 200 && status < 300, status, body: { getReader: () => reader } };
  return response as unknown as Response;
}
