import { newId } from '@/lib/uuid';
import { files } from '@/platform/files';

const EXPENSE_PHOTO_DIR = 'foto_belanja';

/** Keeps the photo on this tablet until it is sent, and gives its path. */
export async function saveExpensePhoto(photo: Blob): Promise<string> {
  const path = `${EXPENSE_PHOTO_DIR}/${newId()}.jpg`;
  await files.write('app', path, photo);
  return path;
}

export async function deleteExpensePhotoFile(path: string | null): Promise<void> {
  if (path) await files.remove('app', path).catch(() => undefined);
}
