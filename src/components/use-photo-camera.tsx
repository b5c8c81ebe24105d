import { useRef, useState, type ReactNode } from 'react';
import { takePhotoOutside, takesPhotosInPage } from '@/services/device/photo-camera';
import { PhotoCamera, type Outcome } from './PhotoCamera';

/**
 * Takes a photo of a paper or of another screen; null when none was taken. The camera goes into the sheet that asks, or
 * beside the screen's parts.
 */
export function usePhotoCamera(amount?: number): {
  takePhoto: () => Promise<ImageBitmap | File | null>;
  camera: ReactNode;
} {
  const [end, setEnd] = useState<{ with: (outcome: Outcome) => void } | null>(null);
  const isRefused = useRef(false);
  const takeInPage = () =>
    new Promise<Outcome>((resolve) => {
      const answer = (outcome: Outcome) => {
        setEnd(null);
        resolve(outcome);
      };
      setEnd({ with: answer });
    });
  return {
    takePhoto: async () => {
      if (takesPhotosInPage() && !isRefused.current) {
        const outcome = await takeInPage();
        if (outcome !== 'refused') return outcome;
        // Long after the touch the browser opens nothing else: the next one must lead there at once.
        isRefused.current = true;
      }
      return takePhotoOutside();
    },
    camera: end && <PhotoCamera amount={amount} onEnd={end.with} />,
  };
}
