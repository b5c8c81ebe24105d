import { loadQrReader } from '@/lib/web/qr-reader';
import { camera } from '@/platform/camera';
import { normalizePairingCode } from './connect-tablet';

const BETWEEN_LOOKS_MS = 200;
const WIDEST_LOOK = 640;

/**
 * Shows the camera in the element and tells the first pairing code that comes before it; other codes are passed
 * over. Returns the way to stop. Either way the camera is let go.
 */
export function watchForPairingCode(
  video: HTMLVideoElement,
  { onCode, onFailed }: { onCode: (code: string) => void; onFailed: () => void },
): () => void {
  const closing = new AbortController();
  const end = () => closing.abort();
  const watch = async () => {
    await camera.show(video, closing.signal);
    const read = await loadQrReader({ tryInvert: false });
    const surface = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!;
    while (!closing.signal.aborted) {
      const pixels = pixelsOf(video, surface);
      const code = pixels && normalizePairingCode((await read(pixels)) ?? '');
      if (code && !closing.signal.aborted) {
        end();
        return onCode(code);
      }
      await new Promise((resolve) => setTimeout(resolve, BETWEEN_LOOKS_MS));
    }
  };
  watch().catch(() => {
    if (!closing.signal.aborted) onFailed();
    end();
  });
  return end;
}

/** null before the first picture. */
function pixelsOf(video: HTMLVideoElement, surface: CanvasRenderingContext2D): ImageData | null {
  const { videoWidth, videoHeight } = video;
  if (!videoWidth || !videoHeight) return null;
  const width = Math.min(WIDEST_LOOK, videoWidth);
  const height = Math.round((videoHeight * width) / videoWidth);
  Object.assign(surface.canvas, { width, height });
  surface.drawImage(video, 0, 0, width, height);
  return surface.getImageData(0, 0, width, height);
}
