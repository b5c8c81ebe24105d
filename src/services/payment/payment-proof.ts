import { shrinkPicture } from '@/lib/shrink-picture';
import { files } from '@/platform/files';
import { pickPicture } from '@/platform/pick';

const LONGEST_SIDE = 1024;
const JPEG_QUALITY = 0.72;

/** A photo of the proof, small enough to keep; null when none was taken. */
export async function takeProofPhoto(): Promise<Blob | null> {
  const picture = await pickPicture('camera');
  return picture && shrinkPicture(picture, LONGEST_SIDE, JPEG_QUALITY);
}

/** Stores the photo on this tablet and gives its path. */
export async function saveProofPhoto(name: string, photo: Blob): Promise<string> {
  const path = `payment_proofs/${name}.jpg`;
  await files.write('app', path, photo);
  return path;
}

/** A picture that this tablet keeps, as the address of an image; null when it is gone. */
export async function readPaymentProof(path: string | null): Promise<string | null> {
  const picture = path ? await files.read('app', path).catch(() => null) : null;
  return picture?.size ? dataUrl(picture).catch(() => null) : null;
}

function dataUrl(picture: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.addEventListener('load', () => resolve(reader.result as string));
    reader.addEventListener('error', () => reject(reader.error));
    reader.readAsDataURL(picture);
  });
}
