import { ArrowLeft } from 'lucide-react';
import { memo, type ReactNode } from 'react';
import { AllMenusButton } from '@/components/AllMenusButton';
import { leaveScreen } from '@/components/leave-screen';
import { OwnerDecides } from '@/components/OwnerDecides';
import { useStepBack } from '@/components/use-step-back';
import { useScreenTitle } from '@/components/use-screen-title';
import { useWayBack } from '@/components/use-way-back';
import { IconButton } from './IconButton';
import { ToastPlace } from './Toast';

/**
 * Title, then filters and content, then the main action under the thumb: the order of every screen, all of it
 * beginning at the left edge. In low windows the action stands in the title's row.
 */
export function Screen({
  title,
  subtitle,
  back,
  tools,
  aside,
  footer,
  wide = false,
  beside,
  news,
  ownerDecides,
  children,
}: {
  /** Only where it says more than the screen's own in the list of screens. */
  title?: ReactNode;
  subtitle?: ReactNode;
  /**
   * Where the arrow leads, or what it asks first; false beside the list that opened this. If nothing is said, it
   * leads to the menus from every screen that the bar below doesn't hold.
   */
  back?: string | (() => void) | false;
  /** What the whole screen is chosen by: beside the title, where there is room for it. */
  tools?: ReactNode;
  aside?: ReactNode;
  footer?: ReactNode;
  /** Lists may use the whole width; forms are easier to read narrower. */
  wide?: boolean;
  /**
   * Where a `DetailPanel` will lie on wide screens, and what is said there until a row is opened; false while there
   * is none to open.
   */
  beside?: ReactNode;
  /** What comes up by itself: below the content, where it pushes nothing away that somebody is about to touch. */
  news?: ReactNode;
  /** On a connected tablet, what is changed here waits for the owner: that stays in sight. */
  ownerDecides?: boolean;
  children: ReactNode;
}) {
  const screen = (
    <div className="grid h-full grid-cols-[minmax(0,1fr)] grid-rows-[auto_auto_minmax(0,1fr)] tegak:pendek:grid-cols-[minmax(0,1fr)_auto]">
      <header className="px-4 pt-3 pb-2 pendek:py-1">
        <div className="flex min-h-12 items-center gap-2 max-tegak:flex-wrap">
          <WayOut back={back} />
          {/* Buttons beside it break their words, or stand below it on a phone, before the title loses one. */}
          <div className={`min-w-min ${tools ? 'mr-4' : 'flex-1'}`}>
            <h1 className="line-clamp-3 text-layar font-tebal tegak:line-clamp-2 tracking-tight tegak:pendek:line-clamp-1 ceper:line-clamp-1 ceper:text-judul">
              {title ?? <ListedTitle />}
            </h1>
            {subtitle && (
              // What a keyboard leaves of a phone belongs to the field that it types into.
              <p className="line-clamp-3 text-label text-tinta-2 ceper:line-clamp-1 max-tegak:ceper:hidden">
                {subtitle}
              </p>
            )}
          </div>
          {tools && <div className="flex min-w-0 flex-1 items-center gap-3">{tools}</div>}
          {aside && <div className="ml-auto flex items-center gap-2 empty:hidden">{aside}</div>}
        </div>
      </header>
      <div className="col-span-full row-start-2">
        {ownerDecides && <OwnerDecides className="px-4 pb-2 rendah:hidden" />}
      </div>
      <div className="col-span-full relative row-start-3 overflow-y-auto px-4 pb-6">
        <div className={`flex min-h-full flex-col gap-4 ${wide ? '' : 'max-w-240'}`}>{children}</div>
      </div>
      {news && (
        <div className="col-span-full flex max-h-[35dvh] flex-col gap-2 overflow-y-auto px-4 py-2 *:shrink-0 empty:hidden">
          {news}
        </div>
      )}
      <ToastPlace />
      {footer && (
        <footer className="col-span-full border-t border-garis bg-kertas px-4 py-3 tegak:pendek:col-span-1 tegak:pendek:col-start-2 tegak:pendek:row-start-1 tegak:pendek:flex tegak:pendek:items-center tegak:pendek:border-0 tegak:pendek:bg-transparent tegak:pendek:py-1 tegak:pendek:pl-0">
          <div className="flex items-center justify-end gap-3 tegak:pendek:[&_button]:min-h-12">{footer}</div>
        </footer>
      )}
    </div>
  );
  if (beside === undefined) return screen;
  return (
    <div className="flex h-full">
      <div className="min-w-0 flex-1">{screen}</div>
      {beside !== false && <aside className="hidden w-120 shrink-0 lebar:flex">{beside}</aside>}
    </div>
  );
}

/** Neither this nor the way out is drawn anew while somebody types on the screen. */
const ListedTitle = memo(function ListedTitle() {
  return useScreenTitle();
});

const WayOut = memo(function WayOut({ back }: { back?: string | (() => void) | false }) {
  const wayBack = useWayBack();
  const arrow = back ?? wayBack;
  return arrow ? <BackArrow to={arrow} /> : <AllMenusButton />;
});

function BackArrow({ to }: { to: string | (() => void) }) {
  const stepBack = useStepBack();
  const leave = typeof to === 'string' ? () => leaveScreen(() => stepBack(to)) : to;
  return <IconButton label="Kembali" icon={<ArrowLeft />} className="-ml-3" onClick={leave} />;
}
