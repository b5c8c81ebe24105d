import { Dialog } from '@base-ui/react/dialog';
import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '@/components/ui/IconButton';
import { useViewport } from '@/components/use-viewport';

/** Beside the list where there is room for both, over it elsewhere. */
export function DetailFrame({
  title,
  subtitle,
  footer,
  onClose,
  children,
}: {
  title: string;
  subtitle: string;
  footer: ReactNode;
  onClose: () => void;
  children: ReactNode;
}) {
  const isBeside = useViewport().isLargeTablet;
  return (
    <Dialog.Root
      open
      modal={!isBeside}
      disablePointerDismissal={isBeside}
      onOpenChange={(open) => !open && onClose()}
    >
      <Dialog.Portal>
        {!isBeside && <Dialog.Backdrop className="fixed inset-0 bottom-(--bilah-owner) z-30 bg-tirai" />}
        <Dialog.Popup className="fixed inset-0 bottom-(--bilah-owner) z-30 flex flex-col bg-kertas outline-none lebar:left-auto lebar:w-120 tegak:max-lebar:inset-auto tegak:max-lebar:top-[calc((100dvh-var(--bilah-owner))/2)] tegak:max-lebar:left-1/2 tegak:max-lebar:max-h-[85dvh] tegak:max-lebar:w-160 tegak:max-lebar:max-w-[calc(100vw-32px)] tegak:max-lebar:-translate-1/2 tegak:max-lebar:overflow-hidden tegak:max-lebar:rounded-lembar tegak:max-lebar:shadow-melayang">
          <header className="flex shrink-0 items-start gap-3 py-4 pr-2 pl-5">
            <div className="min-w-0 flex-1">
              <Dialog.Title className="text-judul font-tebal">{title}</Dialog.Title>
              <p className="text-label text-tinta-2">{subtitle}</p>
            </div>
            <IconButton label="Tutup" icon={<X />} onClick={onClose} />
          </header>
          <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto overscroll-contain px-5 pb-5">
            {children}
          </div>
          {footer && (
            <footer className="max-h-2/5 shrink-0 overflow-y-auto border-t border-garis px-5 py-3 empty:hidden">
              {footer}
            </footer>
          )}
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
