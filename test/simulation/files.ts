import type { FileStore } from '@/platform/files';

/** Node reads a real one beside the program, at a moment of its own choice. */
export class BytesAtOnce {
  readonly bytes: Buffer;
  readonly lastModified: number;

  constructor(parts: readonly (Uint8Array | BytesAtOnce | string)[], lastModified = 0) {
    this.bytes = Buffer.concat(
      parts.map((part) => (part instanceof BytesAtOnce ? part.bytes : Buffer.from(part as Uint8Array))),
    );
    this.lastModified = lastModified;
  }

  get size(): number {
    return this.bytes.length;
  }

  async arrayBuffer(): Promise<ArrayBuffer> {
    return new Uint8Array(this.bytes).buffer;
  }
}

/** As a tablet sends pictures. */
export class Form {
  readonly #fields = new Map<string, unknown>();

  set(name: string, value: unknown): void {
    this.#fields.set(name, value);
  }

  get(name: string): unknown {
    return this.#fields.get(name);
  }
}

/** The tablet's files, which last as long as it does. */
export function storeIn(kept: Map<string, BytesAtOnce>, now: () => number): FileStore {
  return {
    async write(place, path, data) {
      kept.set(`${place}/${path}`, new BytesAtOnce([data as unknown as BytesAtOnce], now()));
      return path;
    },
    read: async (place, path) => (kept.get(`${place}/${path}`) ?? null) as Blob | null,
    remove: async (place, path) => void kept.delete(`${place}/${path}`),
    async list(place, folder) {
      const start = `${place}/${folder}/`;
      return [...kept]
        .filter(([path]) => path.startsWith(start))
        .map(([path, { size, lastModified: changedAt }]) => ({
          name: path.slice(start.length),
          size,
          changedAt,
        }));
    },
    handOut: async () => undefined,
    room: async () => Infinity,
    address: async () => '',
  };
}
