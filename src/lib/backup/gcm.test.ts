import { expect, test } from 'vitest';
import { sealInPieces } from './gcm';

const random = (count: number) => crypto.getRandomValues(new Uint8Array(count));

test.each([0, 1, 16, 17, 95, 96])(
  '%i bytes are sealed in any pieces as the browser seals them at once',
  async (size) => {
    const [dek, iv, text] = [random(32), random(12), random(size)];
    const key = await crypto.subtle.importKey('raw', dek, 'AES-GCM', false, ['encrypt']);
    const whole = Buffer.from(await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, text));
    for (const pieceSize of [16, 32, 48, 96, 112]) {
      const [seal, opening] = [await sealInPieces(dek, iv), await sealInPieces(dek, iv)];
      const [sealed, opened]: Uint8Array[][] = [[], []];
      for (let from = 0; from < size; from += pieceSize) {
        const piece = await seal.encrypt(text.slice(from, from + pieceSize));
        sealed!.push(piece);
        opened!.push(await opening.decrypt(piece));
      }
      expect(Buffer.concat([...sealed!, seal.tag()])).toEqual(whole);
      expect([Buffer.concat(opened!), opening.tag()]).toEqual([Buffer.from(text), seal.tag()]);
    }
  },
);

test('nothing follows a piece that ends amid a block', async () => {
  const seal = await sealInPieces(random(32), random(12));
  await seal.encrypt(random(17));
  await expect(seal.encrypt(random(16))).rejects.toThrow();
});
