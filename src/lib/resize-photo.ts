/** The picture as a JPEG whose longer side isn't longer than this. Pictures are never enlarged. */
export async function resizePhotoToJpeg(
  picture: ImageBitmapSource,
  longestSide = 1280,
  quality = 0.75,
): Promise<Blob> {
  const bitmap = await createImageBitmap(picture).catch((cause: unknown) => {
    throw new Error('Berkas ini bukan foto yang bisa dibaca.', { cause });
  });
  const scale = Math.min(1, longestSide / Math.max(bitmap.width, bitmap.height));
  const canvas = new OffscreenCanvas(Math.round(bitmap.width * scale), Math.round(bitmap.height * scale));
  const surface = canvas.getContext('2d');
  if (!surface) throw new Error('Foto tidak bisa diolah di perangkat ini.');
  // Amounts and reference numbers must stay readable.
  surface.imageSmoothingQuality = 'high';
  surface.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  bitmap.close();
  return canvas.convertToBlob({ type: 'image/jpeg', quality });
}
