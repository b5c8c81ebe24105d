import type { CFB } from '@e965/xlsx';

const NUMBERED = /&#(x?)([\da-f]+);/gi;
const LAST_PLAIN_SIGN = 0x7f;

interface PackedFile {
  name: string;
  content: Uint8Array;
}

/** Some programs write signs such as é and 🍵 by their numbers, which the library misreads. Here they stand as such. */
export function withWrittenSigns(bytes: Uint8Array, { read, write }: typeof CFB): Uint8Array {
  const book = read(bytes, { type: 'buffer' });
  let isChanged = false;
  for (const file of book.FileIndex as PackedFile[]) {
    if (!file.name.endsWith('.xml')) continue;
    const text = new TextDecoder().decode(Uint8Array.from(file.content));
    const written = text.replace(NUMBERED, (numbered, hex: string, digits: string) => {
      const code = Number.parseInt(digits, hex ? 16 : 10);
      return code > LAST_PLAIN_SIGN && code <= 0x10ffff ? String.fromCodePoint(code) : numbered;
    });
    if (written === text) continue;
    file.content = new TextEncoder().encode(written);
    isChanged = true;
  }
  return isChanged ? write(book, { fileType: 'zip', type: 'array' }) : bytes;
}
