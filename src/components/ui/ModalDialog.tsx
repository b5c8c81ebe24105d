import { AlertDialog } from '@base-ui/react/alert-dialog';
import type { ReactNode } from 'react';
import { useWayOut } from '@/components/use-way-out';
import { useBackCloses } from './back-closes';
import { Button } from './Button';
import { ToastPlace } from './Toast';

/**
 * For asking: in the middle. Only its own buttons close it, and the Escape key, which means the one that leads back.
 * Title and buttons stay, the middle scrolls. What a keyboard leaves of a lying phone holds both in one row.
 */
export function ModalDialog({
  title,
  message,
  footer,
  onClose,
  closeLabel = 'Batal',
  busy,
  role = 'alertdialog',
  beside,
  aboveSheets,
  stacked,
  children,
}: {
  title: ReactNode;
  message?: ReactNode;
  /** The action, at the right of the button that closes the dialog. */
  footer?: ReactNode;
  onClose?: () => void;
  closeLabel?: string;
  /** What runs now must end first. */
  busy?: boolean;
  role?: 'alertdialog' | 'dialog';
  /** Stands above the buttons, or in low windows beside everything else. */
  beside?: ReactNode;
  /** For what comes by itself, whatever is open then. */
  aboveSheets?: boolean;
  /**
   * The answers are too long to stand beside each other: the proposed one comes first, and the way back last. A phone
   * on its side has no room for that, and shows them from right to left.
   */
  stacked?: boolean;
  children?: ReactNode;
}) {
  const { isLocked, leave } = useWayOut(busy, onClose);
  useBackCloses(leave);
  const inRow = stacked
    ? 'ceper:flex ceper:flex-row-reverse ceper:*:flex-1 ceper:*:px-4 ceper:*:py-1.5 ceper:*:text-label ceper:*:text-balance'
    : 'auto-cols-fr grid-flow-col';
  const back = onClose && (
    <Button disabled={isLocked} onClick={leave}>
      {closeLabel}
    </Button>
  );
  // As high as a sheet: whichever was opened later lies above the other.
  const layer = aboveSheets ? 'z-70' : 'z-50';
  const size = beside
    ? 'tegak:pendek:grid tegak:pendek:w-180 tegak:pendek:grid-cols-2 tegak:pendek:grid-rows-[auto_minmax(0,1fr)_auto]'
    : `${stacked ? 'ceper:w-180' : ''} rendah:grid rendah:w-180 rendah:grid-cols-[minmax(0,1fr)_auto] rendah:grid-rows-[auto_minmax(0,1fr)]`;
  return (
    <AlertDialog.Root open onOpenChange={(open) => !open && leave()}>
      <AlertDialog.Portal>
        <AlertDialog.Backdrop forceRender className={`fixed inset-0 ${layer} bg-tirai`} />
        <AlertDialog.Popup
          role={role}
          className={`fixed top-1/2 left-1/2 ${layer} flex max-h-[calc(100dvh-32px)] w-110 max-w-[calc(100vw-32px)] -translate-1/2 flex-col rounded-lembar bg-kertas shadow-melayang outline-none pendek:max-h-[calc(100dvh-16px)] ${size}`}
        >
          <AlertDialog.Title className="shrink-0 px-6 pt-6 pb-2 text-judul font-tebal pendek:px-5 pendek:pt-3 pendek:pb-1 rendah:truncate">
            {title}
          </AlertDialog.Title>
          <div
            className={`relative flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto px-6 py-1 pendek:px-5 ${beside ? 'tegak:pendek:contents' : 'rendah:col-span-2'}`}
          >
            <div
              className={`contents ${beside ? 'tegak:pendek:flex tegak:pendek:min-h-0 tegak:pendek:flex-col tegak:pendek:gap-3 tegak:pendek:overflow-y-auto tegak:pendek:px-5' : ''}`}
            >
              {message && (
                <AlertDialog.Description className="text-tinta-2">{message}</AlertDialog.Description>
              )}
              {children}
            </div>
            {beside && (
              <div className="tegak:pendek:col-start-2 tegak:pendek:row-span-3 tegak:pendek:row-start-1 tegak:pendek:overflow-y-auto tegak:pendek:py-3 tegak:pendek:pr-5">
                {beside}
              </div>
            )}
          </div>
          <ToastPlace />
          <footer
            className={`grid shrink-0 ${inRow} gap-3 px-6 pt-4 pb-6 *:px-2 empty:h-6 empty:p-0 pendek:px-5 pendek:py-3 pendek:*:min-h-12 rendah:col-start-2 rendah:row-start-1 rendah:py-1`}
          >
            {!stacked && back}
            {footer}
            {stacked && back}
          </footer>
        </AlertDialog.Popup>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  );
}
