import { resizePhotoToJpeg } from '@/lib/resize-photo';
import { files } from '@/platform/files';
import { pickPicture } from '@/platform/pick';

const LONGEST_SIDE = 1024;
const JPEG_QUALITY = 0.72;

/** A photo of the proof, small enough to keep; null when none was taken. */
export async function takeProofPhoto(): Promise<Blob | null> {
  const picture = await pickPicture('camera');
  return picture && resizePhotoToJpeg(picture, LONGEST_SIDE, JPEG_QUALITY);
}

/** Stores the photo on this tablet and gives its path. */
export async function saveProofPhoto(name: string, photo: Blob): Promise<string> {
  const path = `payment_proofs/${name}.jpg`;
  await files.write('app', path, photo);
  return path;
}
