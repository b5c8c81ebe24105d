import { Dialog } from '@base-ui/react/dialog';
import type { ReactNode } from 'react';

/** For choosing: rises from below on a phone, stands in the middle on a tablet. */
export function BottomSheet({
  judul,
  anakJudul,
  kiri,
  onTutup,
  kaki,
  dataUji,
  children,
}: {
  judul: ReactNode;
  anakJudul?: ReactNode;
  kiri: { label: string; onTekan: () => void; mati?: boolean };
  onTutup: () => void;
  kaki?: ReactNode;
  dataUji?: string;
  children: ReactNode;
}) {
  return (
    <Dialog.Root open onOpenChange={(open) => !open && onTutup()}>
      <Dialog.Portal>
        <Dialog.Backdrop forceRender className="fixed inset-0 bottom-(--bilah-owner) z-50 bg-tirai" />
        <Dialog.Popup
          data-uji={dataUji}
          className="fixed inset-x-0 bottom-(--bilah-owner) z-50 flex max-h-[calc((100dvh-var(--bilah-owner))*0.92)] flex-col rounded-t-lembar bg-kertas shadow-melayang outline-none motion-safe:animate-[lembar-naik_180ms_ease-out] tegak:inset-x-auto tegak:top-[calc((100dvh-var(--bilah-owner))/2)] tegak:bottom-auto tegak:left-1/2 tegak:max-h-[85dvh] tegak:w-160 tegak:max-w-[calc(100vw-32px)] tegak:-translate-1/2 tegak:animate-none tegak:rounded-lembar rendah:max-h-dvh! rendah:overflow-y-auto"
        >
          <div className="mx-auto mt-2 h-1 w-12 shrink-0 rounded-bulat bg-garis-kuat tegak:hidden" />
          <header className="grid shrink-0 grid-cols-[72px_minmax(0,1fr)_72px] tegak:grid-cols-[88px_minmax(0,1fr)_88px] items-center px-1 py-2 text-center tegak:px-3 tegak:pt-4">
            <button
              type="button"
              onClick={kiri.onTekan}
              disabled={kiri.mati}
              className="min-h-12 rounded-tombol px-2 text-label font-tegas enabled:active:bg-baki disabled:text-tinta-2"
            >
              {kiri.label}
            </button>
            <div className="min-w-0">
              <Dialog.Title className="line-clamp-2 text-judul font-tebal text-balance">{judul}</Dialog.Title>
              {anakJudul && <p className="text-label text-balance text-tinta-2">{anakJudul}</p>}
            </div>
          </header>
          <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain px-4 pb-4 tegak:px-6 rendah:flex-none rendah:overflow-visible">
            {children}
          </div>
          {kaki && (
            <footer className="shrink-0 border-t border-garis p-4 pb-[max(16px,env(safe-area-inset-bottom))] tegak:px-6">
              {kaki}
            </footer>
          )}
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
