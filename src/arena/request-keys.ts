import { newId } from '@/lib/uuid';

/**
 * A request that must not take effect twice keeps its key until it is certain what became of it. Kept in memory
 * alone: after a restart, nobody presses the same button again without looking.
 */
export class IdempotencyKeys {
  readonly #keys = new Map<string, string>();

  async jalankan<Result>(
    name: string,
    call: (key: string) => Promise<Result>,
    statusOf: (error: unknown) => number,
  ): Promise<Result> {
    const key = this.ambil(name);
    // Of two calls with one key, the later mustn't forget what the next has begun with.
    const isStillOurs = () => this.#keys.get(name) === key;
    try {
      const result = await call(key);
      if (isStillOurs()) this.berhasil(name);
      return result;
    } catch (error) {
      if (isStillOurs()) this.gagal(name, statusOf(error));
      throw error;
    }
  }

  /** An earlier call of this name may have taken effect. */
  isOpen(name: string): boolean {
    return this.#keys.has(name);
  }

  ambil(name: string): string {
    const key = this.#keys.get(name) ?? newId();
    this.#keys.set(name, key);
    return key;
  }

  berhasil(name: string): void {
    this.#keys.delete(name);
  }

  gagal(name: string, status: number): void {
    if (isDefiniteRefusal(status)) this.berhasil(name);
  }
}

/** The server has surely not done it. After a conflict, an error of its own or no answer, nobody knows. */
export function isDefiniteRefusal(status: number): boolean {
  return status >= 400 && status < 500 && status !== 409;
}
