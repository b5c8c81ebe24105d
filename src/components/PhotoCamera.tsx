import { Camera } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState, type RefObject } from 'react';
import { showPhotoCamera } from '@/services/device/photo-camera';
import { Amount } from './ui/Amount';
import { BottomSheet } from './ui/BottomSheet';
import { Button } from './ui/Button';

/** Null when it was closed; refused where the page may not use the camera, or there is none. */
export type Outcome = ImageBitmap | null | 'refused';

/** What the camera at the back sees, until a photo is taken of it. */
export function PhotoCamera({
  amount,
  onEnd,
}: {
  /** What the paper or the other screen has to say. */
  amount?: number;
  onEnd: (outcome: Outcome) => void;
}) {
  const video = useRef<HTMLVideoElement>(null);
  const [isReady, setReady] = useState(false);
  const close = () => onEnd(null);
  const refuse = () => onEnd('refused');
  return (
    <BottomSheet
      isForm
      title={
        <span className="flex items-baseline justify-between gap-3">
          Foto bukti {amount !== undefined && <Amount value={amount} size="uang" />}
        </span>
      }
      onClose={close}
      footer={
        <div className="flex gap-3 *:min-h-18 pendek:*:min-h-14">
          <Button onClick={close}>Batal</Button>
          <Button
            kind="aksi"
            className="flex-1"
            icon={<Camera className="size-5.5 shrink-0" aria-hidden />}
            busy={!isReady && 'Membuka kamera...'}
            onClick={() => void createImageBitmap(video.current!).then(onEnd, refuse)}
          >
            Ambil foto
          </Button>
        </div>
      }
    >
      <LivePicture video={video} onReady={() => setReady(true)} onRefused={refuse} />
    </BottomSheet>
  );
}

function LivePicture({
  video,
  onReady,
  onRefused,
}: {
  video: RefObject<HTMLVideoElement | null>;
  onReady: () => void;
  onRefused: () => void;
}) {
  const tell = useEffectEvent((isShown: boolean) => (isShown ? onReady() : onRefused()));
  useEffect(() => {
    const closing = new AbortController();
    const tellUnlessClosed = (isShown: boolean) => closing.signal.aborted || tell(isShown);
    showPhotoCamera(video.current!, closing.signal).then(
      () => tellUnlessClosed(true),
      () => tellUnlessClosed(false),
    );
    return () => closing.abort();
  }, [video]);
  return (
    <video
      ref={video}
      muted
      playsInline
      className="h-[56dvh] w-full pendek:h-[50dvh] rounded-tombol bg-baki object-contain"
    />
  );
}
