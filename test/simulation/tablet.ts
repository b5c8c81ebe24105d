import { databaseFrom, fileInMemory, sqlite3 } from '#test/database';
import type { Row, SqliteConnection, SqlValue } from '@/platform/sqlite';
import { SqliteEngine } from '@/platform/sqlite-engine';
import { textOf } from '@/lib/parse-object';
import type { Database } from '@sqlite.org/sqlite-wasm';
import { BytesAtOnce, Form, storeIn } from './files';
import { sha256, type App, type Program, type Surroundings } from './program';
import type { VirtualTime } from './virtual-time';

export type Fetch = (url: string, request?: RequestInit) => Promise<Response>;

export interface World {
  time: VirtualTime;
  program: Program;
  /** What the database says of its own tables: the same in all of them, and slow to tell. */
  schema: Map<string, Row[]>;
  /** The version of the app that it has from the next start on. */
  newer?: Pick<World, 'program' | 'schema'>;
  /** Whole numbers below the bound. */
  random: (below: number) => number;
}

/** So well a tablet knows the right time that it has from the server's answers. */
export const KNOWN_WITHIN_MS = 8000;

/** One tablet: a database that lasts, and an app that may end at any moment and start again on it. */
export class Tablet {
  app!: App;
  readonly database: Database;
  readonly #engine: SqliteEngine;
  readonly #files = new Map<string, BytesAtOnce>();
  #world: World;
  readonly #fetch: Fetch;
  /** What the app has said, for whoever looks into a failure. */
  readonly said: string[] = [];
  /** Ends when the tablet goes dark. What it was doing never does. */
  darkness!: Promise<undefined>;
  isDark = true;
  #stop: () => void = () => {};
  /** So many questions and changes of its database are left before the battery dies. */
  #stepsLeft = Infinity;

  /** At any time of the day. */
  hadWrongClock = false;
  #clockError = 0;
  /** When goods were moved here, by the right time. */
  readonly moved = new Map<string, number>();
  /** Goods were moved before the tablet could learn the right time. */
  hasMovedAtWrongTime = false;
  /** An image has every migration behind it. After a restart, they run again on what has happened since. */
  #isMigrated: boolean;

  /** How long its storage may take for one question or change. */
  readonly #slowness: number;

  constructor(world: World, fetch: Fetch, image?: Uint8Array, { clockError = 0, slowness = 0 } = {}) {
    this.clockError = clockError;
    this.#slowness = slowness;
    this.#isMigrated = image !== undefined;
    this.#world = world;
    this.#fetch = fetch;
    this.database = databaseFrom(image);
    if (image) this.#watchGoods();
    this.#engine = new SqliteEngine(sqlite3, this.database, fileInMemory(this.database));
  }

  /** How far the tablet's clock is from the right time. */
  get clockError(): number {
    return this.#clockError;
  }

  set clockError(error: number) {
    this.#clockError = error;
    this.hadWrongClock ||= error !== 0;
  }

  async start(): Promise<App> {
    if (this.app) this.#world = { ...this.#world, ...this.#world.newer };
    const life = { isOver: false };
    this.isDark = false;
    this.#stepsLeft = Infinity;
    this.darkness = new Promise((resolve) => {
      this.#stop = () => {
        life.isOver = true;
        this.isDark = true;
        resolve(undefined);
      };
    });
    this.app = this.#world.program(this.#surroundings(life));
    Object.assign(
      this.app.files,
      storeIn(this.#files, () => this.#world.time.now),
    );
    this.app.setSqliteHost({ open: async () => this.#connection(life) });
    await this.app.initDatabase();
    this.#isMigrated = false;
    return this.app;
  }

  timesEmptied(): number {
    const counter = "SELECT value FROM app_settings WHERE key LIKE 'kosong_ke:%'";
    return Number(this.database.selectValue(counter) ?? 0);
  }

  /** As when the battery dies: what was under way is never heard of again. */
  kill(): void {
    this.#stop();
    try {
      this.database.exec('ROLLBACK');
    } catch {
      // Nothing was open.
    }
  }

  /** In the middle of what it does next. */
  killSoon(steps: number): void {
    this.#stepsLeft = steps;
  }

  close(): void {
    this.#stop();
    this.#engine.close();
  }

  #watchGoods(): void {
    const { time } = this.#world;
    this.database.createFunction(
      'goods_moved',
      (_context, id, createdAt) => {
        this.moved.set(textOf(id), time.now);
        const isKnown = Math.abs(Date.parse(textOf(createdAt)) - time.now) < KNOWN_WITHIN_MS;
        this.hasMovedAtWrongTime ||= this.hadWrongClock && !isKnown;
      },
      { arity: 2 },
    );
    this.database.exec(`CREATE TEMP TRIGGER goods_moved AFTER INSERT ON main.stock_mutations
      WHEN NEW.synced_at IS NULL AND COALESCE(NEW.reference_type, '') <> 'gerak_susulan'
      BEGIN SELECT goods_moved(NEW.id, NEW.created_at); END`);
  }

  #connection(life: { isOver: boolean }): SqliteConnection {
    const engine = this.#engine;
    const { time, random } = this.#world;
    const alive = async <T>(work: () => T): Promise<T> => {
      // On a slow tablet, people act between any two steps of a sync.
      if (this.#slowness > 0) await time.wait(random(this.#slowness));
      if (!life.isOver && this.#stepsLeft-- <= 0) this.kill();
      return life.isOver ? new Promise<T>(() => {}) : work();
    };
    return {
      execute: (script, transaction) => alive(() => engine.execute(script, transaction)),
      runSet: (statements, transaction) => alive(() => engine.runSet(statements, transaction)),
      runEach: (statements, tolerated) =>
        alive(() => (this.#isMigrated ? undefined : engine.runEach(statements, tolerated))),
      query: (statement, values) => alive(() => this.#query(statement, values)),
      beginTransaction: () => alive(() => engine.beginTransaction()),
      commitTransaction: () => alive(() => engine.commitTransaction()),
      rollbackTransaction: () => alive(() => engine.rollbackTransaction()),
      look: async () => undefined,
      holdFile: () => alive(() => engine.holdFile()),
      readFile: (from, count) => alive(() => engine.readFile(from, count)),
      releaseFile: () => alive(() => engine.releaseFile()),
      fileUrl: async () => '',
      close: async () => undefined,
    };
  }

  #query(statement: string, values: readonly SqlValue[] = []): Row[] {
    // Whether each row has its parent, it tells of what is stored now.
    const isOfTables = /sqlite_schema|pragma_/.test(statement) && !statement.includes('foreign_key_check');
    if (!isOfTables) return this.#engine.query(statement, values);
    const { schema } = this.#world;
    const key = JSON.stringify([statement, values]);
    const rows = schema.get(key) ?? this.#engine.query(statement, values);
    schema.set(key, rows);
    return rows.map((row) => ({ ...row }));
  }

  #surroundings(life: { isOver: boolean }): Surroundings {
    const { time, random } = this.#world;
    const timers = new Map<number, () => void>();
    let count = 0;
    const setTimeout = (happen: (...values: unknown[]) => void, ms = 0, ...values: unknown[]) => {
      count += 1;
      const id = count;
      const cancel = time.after(ms, () => {
        timers.delete(id);
        if (!life.isOver) happen(...values);
      });
      timers.set(id, cancel);
      return id;
    };
    const clearTimeout = (id: number) => {
      timers.get(id)?.();
      timers.delete(id);
    };
    const setInterval = (happen: () => void, ms: number) => {
      count += 1;
      const id = count;
      const again = () => {
        timers.set(
          id,
          time.after(ms, () => {
            if (life.isOver) return;
            again();
            happen();
          }),
        );
      };
      again();
      return id;
    };
    const bytes = (array: Uint8Array) => array.map(() => random(256));
    const own = {
      Date: clockOf(() => time.now + this.clockError),
      setTimeout,
      clearTimeout,
      setInterval,
      clearInterval: clearTimeout,
      setImmediate: (happen: () => void) => setTimeout(happen),
      performance: { now: () => time.now },
      // Nobody is there any more for an answer that comes later.
      fetch: (url: string, request?: RequestInit) =>
        new Promise<Response>((resolve, reject) => {
          if (life.isOver) return;
          this.#fetch(url, request).then(
            (response) => !life.isOver && resolve(response),
            (error: unknown) => !life.isOver && reject(error),
          );
        }),
      crypto: {
        randomUUID: () => uuid(bytes(new Uint8Array(16))),
        getRandomValues: (array: Uint8Array) => {
          array.set(bytes(array));
          return array;
        },
        subtle: { digest: async (_name: string, data: ArrayBuffer) => sha256(data) },
      },
      Blob: BytesAtOnce,
      FormData: Form,
      navigator: { onLine: true },
      localStorage: memory(),
      console: {
        info: (...values: unknown[]) => this.#note(values),
        warn: (...values: unknown[]) => this.#note(values),
        error: (...values: unknown[]) => this.#note(values),
      },
      Worker: undefined,
    };
    return { ...own, globalThis: { ...own } };
  }

  #note(values: unknown[]): void {
    const text = values.map((value) => (typeof value === 'string' ? value : String(value))).join(' ');
    this.said.push(`${new Date(this.#world.time.now).toISOString()} ${text}`);
  }
}

function clockOf(now: () => number): DateConstructor {
  return class extends Date {
    constructor(...values: [number?]) {
      if (values.length === 0) super(now());
      else super(...(values as [number]));
    }

    static override now(): number {
      return now();
    }
  } as DateConstructor;
}

/** As devices and servers make them. */
export function uuid(bytes: Uint8Array): string {
  bytes[6] = (bytes[6]! & 0x0f) | 0x40;
  bytes[8] = (bytes[8]! & 0x3f) | 0x80;
  const hex = Buffer.from(bytes).toString('hex');
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5');
}

function memory(): Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> {
  const kept = new Map<string, string>();
  return {
    getItem: (key) => kept.get(key) ?? null,
    setItem: (key, value) => void kept.set(key, value),
    removeItem: (key) => void kept.delete(key),
  };
}
