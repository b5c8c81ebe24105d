import { Dialog } from '@base-ui/react/dialog';
import type { ReactNode } from 'react';
import { useWayOut } from '@/components/use-way-out';
import { useBackCloses } from './back-closes';
import { ToastPlace } from './Toast';

interface BottomSheetProps {
  title: ReactNode;
  subtitle?: ReactNode;
  /** The action, always in sight. */
  footer?: ReactNode;
  /** Called by the button at the left, the Escape key and, unless it is a form, a touch beside the sheet. */
  onClose: () => void;
  closeLabel?: string;
  /** For a second step: the button at the left leads back to the first. */
  onBack?: () => void;
  /** What runs now must end first. */
  busy?: boolean;
  /** Small for a question or two, wide for two columns on a large tablet. */
  size?: keyof typeof WIDTHS;
  /** Its way back stands in its foot, and a touch beside it loses nothing that was typed. */
  isForm?: boolean;
  'data-uji'?: string;
  children: ReactNode;
}

const WIDTHS = {
  small: 'tegak:w-110 tegak:rendah:w-160',
  usual: 'tegak:w-160',
  wide: 'tegak:w-160 lebar:w-240',
};

/**
 * For choosing: rises from below on a phone, stands in the middle on a tablet. Head and foot stay, the middle
 * scrolls. What a keyboard leaves of a lying phone holds both in one row.
 */
export function BottomSheet({
  title,
  subtitle,
  footer,
  onClose,
  closeLabel = 'Tutup',
  onBack,
  busy,
  size = 'usual',
  isForm,
  children,
  ...mark
}: BottomSheetProps) {
  const { isLocked, leave: close } = useWayOut(busy, onClose);
  const { leave: goBack } = useWayOut(busy, onBack ?? onClose);
  useBackCloses(goBack);
  return (
    <Dialog.Root open disablePointerDismissal={isForm} onOpenChange={(open) => !open && close()}>
      <Dialog.Portal>
        <Dialog.Backdrop forceRender className="fixed inset-0 bottom-(--bilah-owner) z-50 bg-tirai" />
        <Dialog.Popup
          {...mark}
          className={`group/lembar fixed inset-x-0 bottom-(--bilah-owner) z-50 flex max-h-[calc((100dvh-var(--bilah-owner))*0.92)] flex-col rounded-t-lembar bg-kertas shadow-melayang outline-none motion-safe:animate-[lembar-naik_180ms_ease-out] tegak:inset-x-auto tegak:top-[calc((100dvh-var(--bilah-owner))/2)] tegak:bottom-auto tegak:left-1/2 tegak:max-h-[85dvh] tegak:max-w-[calc(100vw-32px)] tegak:-translate-1/2 tegak:animate-none tegak:rounded-lembar pendek:max-h-[calc(100dvh-var(--bilah-owner)-8px)]! rendah:grid rendah:grid-cols-[minmax(0,1fr)_auto] rendah:grid-rows-[auto_minmax(0,1fr)] ${WIDTHS[size]}`}
        >
          <header className="shrink-0">
            <div className="mx-auto mt-2 h-1 w-12 rounded-bulat bg-garis-kuat tegak:hidden pendek:hidden" />
            <div
              className={
                isForm
                  ? 'px-4 pt-3 pb-2 tegak:px-6 tegak:pt-5 pendek:py-2!'
                  : 'grid grid-cols-[minmax(72px,auto)_minmax(0,1fr)_72px] items-center px-1 py-2 text-center tegak:grid-cols-[minmax(88px,auto)_minmax(0,1fr)_88px] tegak:px-3 tegak:pt-4 pendek:py-1! rendah:grid-cols-[auto_minmax(0,1fr)]! rendah:text-left'
              }
            >
              {!isForm && (
                <button
                  type="button"
                  onClick={goBack}
                  disabled={isLocked}
                  className="min-h-12 justify-self-start rounded-tombol px-3 text-label font-tegas enabled:active:bg-baki disabled:text-tinta-2"
                >
                  {onBack ? 'Kembali' : closeLabel}
                </button>
              )}
              <div className="min-w-0">
                <Dialog.Title className="line-clamp-3 text-judul font-tebal text-balance tegak:line-clamp-2 pendek:line-clamp-1">
                  {title}
                </Dialog.Title>
                {subtitle && <p className="text-label text-balance text-tinta-2 pendek:hidden">{subtitle}</p>}
              </div>
            </div>
          </header>
          <div className="relative min-h-0 flex-1 overflow-y-auto overscroll-contain px-4 pb-4 group-has-data-toast/lembar:min-h-[min(176px,40dvh)] tegak:px-6 rendah:col-span-2">
            {/* What a toast covers can be scrolled out from under it. The sheet doesn't grow by one: its head would move. */}
            <div className="relative group-has-data-toast/lembar:after:absolute group-has-data-toast/lembar:after:top-full group-has-data-toast/lembar:after:h-24 group-has-data-toast/lembar:after:w-px">
              {children}
            </div>
          </div>
          <div className="relative rendah:col-span-2">
            <ToastPlace className="absolute inset-x-0 bottom-0 bg-kertas" />
          </div>
          {footer && (
            <footer className="shrink-0 border-t border-garis p-4 pb-[max(16px,env(safe-area-inset-bottom))] tegak:px-6 pendek:py-2! rendah:col-start-2 rendah:row-start-1 rendah:max-w-[60vw] rendah:border-0 rendah:py-1!">
              {footer}
            </footer>
          )}
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
