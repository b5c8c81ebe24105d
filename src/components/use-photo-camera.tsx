import { useRef, type ReactNode } from 'react';
import { takePhotoOutside, takesPhotosInPage } from '@/services/device/photo-camera';
import { PhotoCamera, type Outcome } from './PhotoCamera';
import { usePendingQuestion } from './use-pending-question';

/**
 * Takes a photo of a paper or of another screen; null when none was taken. The camera goes into the sheet that asks, or
 * beside the screen's parts.
 */
export function usePhotoCamera(amount?: number): {
  takePhoto: () => Promise<ImageBitmap | File | null>;
  camera: ReactNode;
} {
  const { asked, ask, answer } = usePendingQuestion<object, Outcome>();
  const isRefused = useRef(false);
  return {
    takePhoto: async () => {
      if (takesPhotosInPage() && !isRefused.current) {
        const outcome = await ask({});
        if (outcome !== 'refused') return outcome;
        // Long after the touch the browser opens nothing else: the next one must lead there at once.
        isRefused.current = true;
      }
      return takePhotoOutside();
    },
    camera: asked && <PhotoCamera amount={amount} onEnd={answer} />,
  };
}
