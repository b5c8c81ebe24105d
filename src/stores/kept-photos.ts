import { recordOf } from '@/lib/parse-object';
import { newId } from '@/lib/uuid';
import { files } from '@/platform/files';

const FOLDER = 'foto_di_tangan';
const pathOf = (name: string) => `${FOLDER}/${name}`;

const names = new Map<Blob, string>();

/** Writes a photo down as soon as it is taken: a page that is thrown away has no time left for that. */
export function keepPhoto(photo: Blob): void {
  if (names.has(photo)) return;
  const name = `${newId()}.jpg`;
  names.set(photo, name);
  files
    .write('cache', pathOf(name), photo)
    .catch((error: unknown) => console.warn('[keranjang] foto tidak tersimpan', error));
}

/** Their sale is stored, or is no more. */
export function forgetPhotos(): void {
  for (const name of names.values()) void files.remove('cache', pathOf(name)).catch(() => undefined);
  names.clear();
}

/** For `JSON.stringify`: photos are too large to be kept as text. */
export function photosApart(_: string, value: unknown): unknown {
  return value instanceof Blob ? { keptPhoto: names.get(value) } : value;
}

/** What such a text says, with its photos. */
export async function withPhotos(text: string): Promise<unknown> {
  const photos = new Map<unknown, Blob>();
  for (const { name } of await files.list('cache', FOLDER)) {
    const photo = await files.read('cache', pathOf(name));
    if (!photo) continue;
    photos.set(name, photo);
    names.set(photo, name);
  }
  return JSON.parse(text, (_, value: unknown) => {
    const { keptPhoto } = recordOf(value);
    return keptPhoto ? (photos.get(keptPhoto) ?? null) : value;
  });
}
