import { newId } from '@/lib/uuid';
import { files } from '@/platform/files';
import { pickPicture } from '@/platform/pick';
import { updateOutletSettings } from './outlet-settings.service';

/** Lets somebody choose the outlet's QRIS picture for this tablet. False when nothing was chosen. */
export async function uploadQrisImage(outletId: string): Promise<boolean> {
  const picture = await pickPicture();
  if (!picture) return false;
  const path = `qris/${outletId}/${newId()}.jpg`;
  await files.write('app', path, picture);
  await updateOutletSettings(outletId, { qris_image_path: path });
  return true;
}
