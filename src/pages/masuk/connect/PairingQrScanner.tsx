import { X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { IconButton } from '@/components/ui/IconButton';
import { Notice } from '@/components/ui/Notice';
import { watchForPairingCode } from '@/services/device/pairing-camera';

/** Takes the first pairing code that comes before the camera. */
export function PairingQrScanner({
  onCode,
  onClose,
}: {
  onCode: (code: string) => void;
  onClose: () => void;
}) {
  const video = useRef<HTMLVideoElement>(null);
  const found = useRef(onCode);
  const [hasFailed, setFailed] = useState(false);
  useEffect(() => {
    found.current = onCode;
  });
  useEffect(
    () =>
      watchForPairingCode(video.current!, {
        onCode: (code) => found.current(code),
        onFailed: () => setFailed(true),
      }),
    [],
  );
  return (
    <section className="flex flex-col gap-3">
      <header className="flex items-center justify-between gap-3">
        <h1 className="text-layar font-tebal tracking-tight">Pindai QR dari dashboard</h1>
        <IconButton label="Tutup pemindai" icon={<X />} onClick={onClose} />
      </header>
      {hasFailed ? (
        <Notice tone="awas">
          Kamera tidak bisa dibuka. Izinkan kamera untuk Sorvena, atau ketik kodenya.
        </Notice>
      ) : (
        <>
          <div className="relative mx-auto aspect-4/3 max-h-[60dvh] max-w-full overflow-hidden rounded-kartu bg-tinta">
            <video ref={video} muted playsInline className="size-full object-cover" />
            <div className="absolute inset-0 m-auto aspect-square h-3/5 rounded-kartu inset-ring-4 inset-ring-kertas" />
          </div>
          <p className="text-center text-tinta-2">Arahkan kamera ke QR di halaman Tambah tablet.</p>
        </>
      )}
    </section>
  );
}
