import { resizePhotoToJpeg } from '@/lib/resize-photo';
import { files } from '@/platform/files';

const LONGEST_SIDE = 1024;
const JPEG_QUALITY = 0.72;

/** Small enough to keep. */
export function shrinkProofPhoto(photo: ImageBitmapSource): Promise<Blob> {
  return resizePhotoToJpeg(photo, LONGEST_SIDE, JPEG_QUALITY);
}

/** Stores the photo on this tablet and gives its path. */
export async function saveProofPhoto(name: string, photo: Blob): Promise<string> {
  const path = `payment_proofs/${name}.jpg`;
  await files.write('app', path, photo);
  return path;
}
