import { files } from '@/platform/files';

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
