import { picuSinkronSegera } from '@/lib/sync-request';
import { files } from '@/platform/files';
import { pickFile } from '@/platform/pick';
import { updateOutletSettings } from './outlet-settings.service';

const LARGEST_BYTES = 10_000_000;

/**
 * Lets somebody choose the logo of the outlet's receipts. False when nothing was chosen. A linked tablet keeps
 * it, but whether receipts show it is the dashboard's to say.
 */
export async function uploadReceiptLogo(outletId: string, isLinked: boolean): Promise<boolean> {
  const picture = await pickFile('image/png,image/jpeg');
  if (!picture) return false;
  if (picture.size > LARGEST_BYTES) throw new Error('Gambarnya lebih dari 10 MB. Pilih yang lebih kecil.');
  const { saveLogoToFilesystem } = await import('@/printing/logo-converter');
  // What is no picture fails here, and leaves the old logo as it was.
  const bitmap = await saveLogoToFilesystem(picture, outletId, 58);
  const path = await files.write('app', `logos/logo_original_${outletId}.jpg`, picture);
  await updateOutletSettings(outletId, {
    receipt_logo_path: path,
    receipt_logo_bitmap_path: bitmap,
    ...(!isLinked && { receipt_logo_enabled: 1 }),
  });
  picuSinkronSegera();
  return true;
}
