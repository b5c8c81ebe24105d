import { AlertDialog } from '@base-ui/react/alert-dialog';
import type { ReactNode } from 'react';

/** For asking: in the middle, and only its own buttons close it. */
export function ModalDialog({
  title,
  message,
  actions,
  role = 'alertdialog',
  beside,
  aboveSheets,
  children,
}: {
  title: ReactNode;
  message?: ReactNode;
  /** Cancel at the left, the action at the right. */
  actions?: ReactNode;
  role?: 'alertdialog' | 'dialog';
  /** Stands above the actions, or in low windows beside everything else. */
  beside?: ReactNode;
  /** For what comes by itself, whatever is open then. */
  aboveSheets?: boolean;
  children?: ReactNode;
}) {
  const layer = aboveSheets ? 'z-70' : 'z-40';
  return (
    <AlertDialog.Root open>
      <AlertDialog.Portal>
        <AlertDialog.Backdrop forceRender className={`fixed inset-0 ${layer} bg-tirai`} />
        <AlertDialog.Popup
          role={role}
          className={`fixed top-1/2 left-1/2 ${layer} flex max-h-[calc(100dvh-32px)] w-110 max-w-[calc(100vw-32px)] -translate-1/2 flex-col gap-3 overflow-y-auto rounded-lembar bg-kertas p-6 shadow-melayang outline-none ${beside ? 'tegak:pendek:w-180 tegak:pendek:flex-row tegak:pendek:gap-6' : ''}`}
        >
          <div
            className={`contents ${beside ? 'tegak:pendek:flex tegak:pendek:flex-1 tegak:pendek:flex-col tegak:pendek:gap-3' : ''}`}
          >
            <AlertDialog.Title className="text-judul font-tebal">{title}</AlertDialog.Title>
            {message && <AlertDialog.Description className="text-tinta-2">{message}</AlertDialog.Description>}
            {children}
            {actions && (
              <div className="order-2 mt-3 grid auto-cols-fr grid-flow-col gap-3 *:px-2">{actions}</div>
            )}
          </div>
          {beside && <div className="order-1 tegak:pendek:flex-1">{beside}</div>}
        </AlertDialog.Popup>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  );
}
