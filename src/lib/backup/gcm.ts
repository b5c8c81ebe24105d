type Bytes = Uint8Array<ArrayBuffer>;

/** Every piece but the last is one of whole blocks. */
export interface Seal {
  encrypt: (piece: Bytes) => Promise<Bytes>;
  /** What it gives may be used once the tag is the same. */
  decrypt: (piece: Bytes) => Promise<Bytes>;
  /** The same from any block on, of what has been found to be right before. */
  decryptAt: (block: number, piece: Bytes) => Promise<Bytes>;
  /** What follows the encrypted data. */
  tag: () => Bytes;
}

export const TAG_BYTES = 16;
export const BLOCK_BYTES = 16;
const BLOCK_BITS = 128n;
/** Of the field in which AES-GCM reckons: its first bit is the lowest power. */
const ONE = 1n << 127n;
const REDUCER = 0xe1n << 120n;

/**
 * AES-GCM, piece by piece. The browser's own wants the whole text at once and holds it three times, which ends the app
 * where a long history meets a cheap tablet. What it gives for a piece is enough:
 * - It encrypts by counter, from any block on.
 * - The tag is a polynomial of the encrypted blocks and their length, at the secret `hashKey`, under a `mask`. Sealing
 *   nothing, with the piece as `additionalData`, gives that of the piece alone. All that came before it stands as many
 *   powers higher as the piece has blocks.
 */
export async function sealInPieces(dek: Bytes, iv: Bytes): Promise<Seal> {
  const [byCounter, tagging] = await Promise.all(
    ['AES-CTR', 'AES-GCM'].map((name) => crypto.subtle.importKey('raw', dek, name, false, ['encrypt'])),
  );
  const encryptFrom = async (counter: Bytes, data: Bytes) =>
    new Uint8Array(await crypto.subtle.encrypt({ name: 'AES-CTR', counter, length: 32 }, byCounter!, data));
  const counterAt = (block: number) => {
    const counter = new Uint8Array(BLOCK_BYTES);
    counter.set(iv);
    new DataView(counter.buffer).setUint32(iv.length, block);
    return counter;
  };
  const nothing = new Uint8Array(BLOCK_BYTES);
  const hashKey = numberOf(await encryptFrom(nothing, nothing));
  const mask = numberOf(await encryptFrom(counterAt(1), nothing));
  let [blocks, bits, hash] = [0, 0n, 0n];
  const add = async (data: Bytes) => {
    if (bits % BLOCK_BITS > 0n) throw new Error('a piece after the last one');
    const tag = await crypto.subtle.encrypt(
      { name: 'AES-GCM', iv, additionalData: data },
      tagging!,
      new Uint8Array(),
    );
    const [count, size] = [Math.ceil(data.length / BLOCK_BYTES), BigInt(data.length * 8)];
    const ownHash = numberOf(new Uint8Array(tag)) ^ mask ^ times(size << 64n, hashKey);
    hash = times(hash, power(hashKey, count)) ^ ownHash;
    blocks += count;
    bits += size;
  };
  return {
    async encrypt(piece) {
      const data = await encryptFrom(counterAt(blocks + 2), piece);
      await add(data);
      return data;
    },
    async decrypt(piece) {
      const data = await encryptFrom(counterAt(blocks + 2), piece);
      await add(piece);
      return data;
    },
    decryptAt: (block, piece) => encryptFrom(counterAt(block + 2), piece),
    tag: () => bytesOf(hash ^ times(bits, hashKey) ^ mask),
  };
}

function times(one: bigint, other: bigint): bigint {
  let product = 0n;
  for (let [bit, shifted] = [ONE, other]; bit > 0n; bit >>= 1n) {
    if (one & bit) product ^= shifted;
    shifted = shifted & 1n ? (shifted >> 1n) ^ REDUCER : shifted >> 1n;
  }
  return product;
}

function power(base: bigint, exponent: number): bigint {
  if (exponent === 0) return ONE;
  const half = power(base, Math.floor(exponent / 2));
  const square = times(half, half);
  return exponent % 2 === 0 ? square : times(square, base);
}

function numberOf(block: Bytes): bigint {
  const view = new DataView(block.buffer);
  return (view.getBigUint64(0) << 64n) | view.getBigUint64(8);
}

function bytesOf(number: bigint): Bytes {
  const block = new Uint8Array(BLOCK_BYTES);
  const view = new DataView(block.buffer);
  view.setBigUint64(0, number >> 64n);
  view.setBigUint64(8, BigInt.asUintN(64, number));
  return block;
}
