import { Dialog } from '@base-ui/react/dialog';
import { X } from 'lucide-react';
import { useState, type ReactNode } from 'react';
import { useViewport } from '@/components/use-viewport';
import { useBackCloses } from './back-closes';
import { IconButton } from './IconButton';
import { ToastPlace } from './Toast';

/**
 * What a touched row opens: beside the list where there is room for both, over it elsewhere. The list's screen
 * keeps that room with `beside`.
 */
export function DetailPanel({
  title,
  subtitle,
  amount,
  footer,
  onClose,
  children,
}: {
  title: ReactNode;
  subtitle?: ReactNode;
  /** What the whole thing is about, in sight however far the rest is scrolled. */
  amount?: ReactNode;
  footer?: ReactNode;
  onClose: () => void;
  children: ReactNode;
}) {
  const isBeside = useViewport().isLargeTablet;
  useBackCloses(onClose, !isBeside);
  // Whoever turns the tablet over a question still has to answer that: it may not vanish behind this for screen readers.
  const [hasOpenedBeside] = useState(isBeside);
  return (
    <Dialog.Root
      open
      modal={!isBeside && !hasOpenedBeside}
      disablePointerDismissal={isBeside}
      onOpenChange={(open) => !open && onClose()}
    >
      <Dialog.Portal>
        {!isBeside && <Dialog.Backdrop className="fixed inset-0 bottom-(--bilah-owner) z-30 bg-tirai" />}
        <Dialog.Popup className="fixed inset-0 bottom-(--bilah-owner) z-30 flex flex-col bg-kertas outline-none lebar:left-auto lebar:w-120 tegak:max-lebar:inset-auto tegak:max-lebar:top-[calc((100dvh-var(--bilah-owner))/2)] tegak:max-lebar:left-1/2 tegak:max-lebar:max-h-[85dvh] tegak:max-lebar:w-160 tegak:max-lebar:max-w-[calc(100vw-32px)] tegak:max-lebar:-translate-1/2 tegak:max-lebar:overflow-hidden tegak:max-lebar:rounded-lembar tegak:max-lebar:shadow-melayang tegak:max-lebar:pendek:max-h-[calc(100dvh-var(--bilah-owner)-8px)]">
          <header className="flex shrink-0 items-start gap-3 py-4 pr-2 pl-5 pendek:py-1">
            <div className="min-w-0 flex-1 pendek:py-1">
              <Dialog.Title className="text-judul font-tebal">{title}</Dialog.Title>
              <div className="flex flex-wrap items-baseline gap-x-3">
                {amount}
                {subtitle && <p className="text-label text-tinta-2">{subtitle}</p>}
              </div>
            </div>
            <IconButton label="Tutup" icon={<X />} onClick={onClose} />
          </header>
          <div className="relative flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto overscroll-contain px-5 pb-5">
            {children}
          </div>
          <ToastPlace />
          {footer && (
            <footer className="max-h-2/5 shrink-0 overflow-y-auto border-t border-garis px-5 py-3 empty:hidden pendek:py-2">
              {footer}
            </footer>
          )}
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
