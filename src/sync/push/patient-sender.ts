import type { PushAnswer } from './results';
import { unitsOf, type PushRecord } from './units';

/** The server has failed over a batch, which may be its own trouble or that of a record. */
export class GalatServerGagal extends Error {
  override readonly name = 'GalatServerGagal';

  constructor(
    message: string,
    /** It has read what was sent, and doesn't want it. */
    readonly isRefusal: boolean,
  ) {
    super(message);
  }
}

/** So often the whole batch comes again: most servers recover. */
const PATIENCE = 2;
/** So often a single one comes before it is given up: money that waits for somebody may wait for days. */
const LAST_TRIES = 4;
/** With so many failures on end, it is the server's own trouble; with so many refusals, that of this tablet. */
const MOST_SUSPECTS = { failed: 10, refused: 100 };

/** How many pushes on end have met a server that failed. */
let failedPushes = 0;

/**
 * Sends batches so that one record, over which the server fails each time, doesn't keep all the others here: after a
 * few such pushes it goes on one by one. What fails while others get through is parked.
 */
export class PatientSender {
  #suspects: { records: readonly PushRecord[]; error: GalatServerGagal }[] = [];
  #hasFailed = false;
  #hasDelivered = false;

  constructor(
    private readonly ask: (records: readonly PushRecord[]) => Promise<PushAnswer>,
    private readonly note: (records: readonly PushRecord[], answer: PushAnswer) => Promise<void>,
    /** Something that the server has taken before. */
    private readonly readKnown: () => Promise<readonly PushRecord[]>,
  ) {}

  async send(batch: readonly PushRecord[]): Promise<void> {
    try {
      await this.#deliver(batch);
    } catch (error) {
      if (!(error instanceof GalatServerGagal)) throw error;
      if (!this.#hasFailed) failedPushes += 1;
      this.#hasFailed = true;
      if (failedPushes <= PATIENCE) throw error;
      const units = unitsOf(batch);
      if (units.length === 1) await this.#suspect(batch, error);
      else for (const { records } of units) await this.#tryAlone(records);
    }
  }

  /** Fails for what the server has failed over if it doesn't take again what it knows: then nothing gets through. */
  async end(): Promise<void> {
    await this.#judgeRefused();
    const [suspect] = this.#suspects;
    if (suspect) {
      const known = await this.readKnown();
      if (known.length === 0) throw suspect.error;
      await this.#deliver(known);
    }
    if (!this.#hasFailed) failedPushes = 0;
  }

  async #tryAlone(records: readonly PushRecord[]): Promise<void> {
    try {
      await this.#deliver(records);
    } catch (error) {
      if (!(error instanceof GalatServerGagal)) throw error;
      await this.#suspect(records, error);
    }
  }

  async #suspect(records: readonly PushRecord[], error: GalatServerGagal): Promise<void> {
    this.#suspects.push({ records, error });
    const most = MOST_SUSPECTS[error.isRefusal ? 'refused' : 'failed'];
    if (this.#suspects.length < most) return;
    await this.#judgeRefused();
    if (this.#suspects.length >= most) throw error;
  }

  async #deliver(records: readonly PushRecord[]): Promise<void> {
    await this.note(records, await this.ask(records));
    this.#hasDelivered = true;
    await this.#judgeSuspects();
  }

  /** Whoever refuses is well: here it also counts what got through before. */
  async #judgeRefused(): Promise<void> {
    if (this.#hasDelivered && this.#suspects.every(({ error }) => error.isRefusal))
      await this.#judgeSuspects();
  }

  async #judgeSuspects(): Promise<void> {
    for (const suspect of this.#suspects.splice(0)) {
      await this.note(suspect.records, await this.#judge(suspect.records, LAST_TRIES));
    }
  }

  /** The server is well now. What makes it fail time and again is the cause. */
  async #judge(records: readonly PushRecord[], tries: number): Promise<PushAnswer> {
    try {
      return await this.ask(records);
    } catch (error) {
      if (!(error instanceof GalatServerGagal)) throw error;
      return tries > 1 ? this.#judge(records, tries - 1) : refusalOf(records, error.message);
    }
  }
}

/** As if the server had refused them for good: they wait until somebody has looked at them. */
function refusalOf(records: readonly PushRecord[], error: string): PushAnswer {
  const refusal = { status: 'rejected', kode: 'uang_ganda', error };
  return { results: records.map(({ table, data }) => ({ ...refusal, table, id: String(data.id) })) };
}
