import { resizePhotoToJpeg } from '@/lib/resize-photo';
import { newId } from '@/lib/uuid';
import { files } from '@/platform/files';
import { pickPicture } from '@/platform/pick';

const EXPENSE_PHOTO_DIR = 'foto_belanja';

/** The receipt of a purchase, small enough to keep and to send; null when none was taken. */
export async function takeExpensePhoto(): Promise<Blob | null> {
  const picture = await pickPicture('camera');
  return picture && resizePhotoToJpeg(picture);
}

/** Keeps the photo on this tablet until it is sent, and gives its path. */
export async function saveExpensePhoto(photo: Blob): Promise<string> {
  const path = `${EXPENSE_PHOTO_DIR}/${newId()}.jpg`;
  await files.write('app', path, photo);
  return path;
}

export async function deleteExpensePhotoFile(path: string | null): Promise<void> {
  if (path) await files.remove('app', path).catch(() => undefined);
}
