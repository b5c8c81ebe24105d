import type { Preferences } from './preferences';

/** Small secrets that must not lie readable on the device. */
export type SecureStore = Preferences;

const DATABASE = 'sorvena-rahasia';
const VALUES = 'nilai';
const KEY = 'kunci';
const SHUT = 'Browser belum memberi akses ke sandi yang tersimpan. Tutup Sorvena, buka lagi, lalu coba lagi.';

interface SealedValue {
  iv: Uint8Array<ArrayBuffer>;
  data: ArrayBuffer;
}

/** Sealed with a key that lives in the browser and can't be taken out of it. */
const browserSecureStore: SecureStore = {
  async get(name) {
    const sealed = await request<SealedValue | undefined>('readonly', (store) => store.get(`isi:${name}`));
    if (!sealed) return null;
    const opened = await crypto.subtle.decrypt(
      { name: 'AES-GCM', iv: sealed.iv },
      await sealingKey(),
      sealed.data,
    );
    return new TextDecoder().decode(opened);
  },
  async set(name, value) {
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const data = await crypto.subtle.encrypt(
      { name: 'AES-GCM', iv },
      await sealingKey(),
      new TextEncoder().encode(value),
    );
    await request('readwrite', (store) => store.put({ iv, data } satisfies SealedValue, `isi:${name}`));
  },
  async remove(name) {
    await request('readwrite', (store) => store.delete(`isi:${name}`));
  },
};

export let secureStore: SecureStore = browserSecureStore;

/** The native shell brings the device's own key store; the tests one in memory. */
export function setSecureStore(replacement: SecureStore): void {
  secureStore = replacement;
}

async function sealingKey(): Promise<CryptoKey> {
  const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  // Only the first one ever made counts: two callers at once must not seal with two keys.
  await request('readwrite', (store) => store.add(made, KEY)).catch((error: unknown) => {
    if (!(error instanceof DOMException && error.name === 'ConstraintError')) throw error;
  });
  return request('readonly', (store) => store.get(KEY));
}

async function request<Result>(
  mode: IDBTransactionMode,
  ask: (store: IDBObjectStore) => IDBRequest,
): Promise<Result> {
  const database = await open();
  try {
    return await new Promise<Result>((resolve, reject) => {
      const transaction = database.transaction(VALUES, mode, { durability: 'strict' });
      const asked = ask(transaction.objectStore(VALUES));
      transaction.oncomplete = () => resolve(asked.result as Result);
      transaction.onabort = () => reject(asked.error ?? transaction.error);
    });
  } finally {
    database.close();
  }
}

function open(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const asked = indexedDB.open(DATABASE, 1);
    asked.onupgradeneeded = () => asked.result.createObjectStore(VALUES);
    asked.onsuccess = () => resolve(asked.result);
    asked.onerror = () => reject(new Error(SHUT, { cause: asked.error }));
  });
}
