/** Enough for every card and tile, sharp also on dense screens. */
const WIDTH = 480;

/**
 * The picture in the size in which lists show it. Photos of today's cameras take a tablet a tenth of a second
 * each to draw. Fails when it is no picture that can be shown.
 */
export async function smallPicture(picture: Blob): Promise<Blob> {
  const bitmap = await createImageBitmap(picture, { resizeWidth: WIDTH, resizeQuality: 'medium' });
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0);
  bitmap.close();
  return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.82 });
}
