import { files } from '@/platform/files';
import { pickPicture } from '@/platform/pick';

const LONGEST_SIDE = 1024;
const JPEG_QUALITY = 0.72;

/** A photo of the proof, small enough to keep; null when none was taken. */
export async function takeProofPhoto(): Promise<Blob | null> {
  const picture = await pickPicture();
  return picture && shrinkProofPhoto(picture);
}

/** Stores the photo on this tablet and gives its path. */
export async function saveProofPhoto(name: string, photo: Blob): Promise<string> {
  const path = `payment_proofs/${name}.jpg`;
  await files.write('app', path, photo);
  return path;
}

async function shrinkProofPhoto(picture: Blob): Promise<Blob> {
  const bitmap = await createImageBitmap(picture);
  const scale = Math.min(1, LONGEST_SIDE / Math.max(bitmap.width, bitmap.height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(bitmap.width * scale);
  canvas.height = Math.round(bitmap.height * scale);
  canvas.getContext('2d')?.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  bitmap.close();
  return new Promise((resolve, reject) => {
    canvas.toBlob(
      (blob) => (blob ? resolve(blob) : reject(new Error('Foto tidak bisa diproses. Coba lagi.'))),
      'image/jpeg',
      JPEG_QUALITY,
    );
  });
}

/** A picture that this tablet keeps, or null when it is gone. */
export async function readStoredPicture(path: string | null): Promise<Blob | null> {
  return path ? files.read('app', path).catch(() => null) : null;
}
