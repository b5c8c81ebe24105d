import { useLayoutEffect, useRef } from 'react';
import { useLocation, useNavigate } from 'react-router';
import {
  activeNavItemId,
  BAR_SCREENS,
  bottomBarItems,
  shouldShowBottomBar,
  type BarItemId,
} from '@/lib/shell/bottom-bar';
import { menuTextOf, SCREENS } from '@/lib/shell/screens';
import { useBottomBarStore } from '@/stores/bottom-bar.store';
import { leaveScreen } from './leave-screen';
import { SCREEN_ICONS } from './screen-icons';
import { CountBadge } from './ui/CountBadge';
import { useKeyboardOpen } from './use-keyboard-open';
import { useNavBadgeCounts } from './use-nav-badge-counts';
import { useScreenFacts } from './use-screen-facts';
import { useViewport } from './use-viewport';

/** Always there, so that every place is one tap away. A line marks where one is. */
export function BottomBar() {
  const facts = useScreenFacts();
  const { pathname } = useLocation();
  const navigate = useNavigate();
  const { isPhone, isShortViewport } = useViewport();
  const items = facts ? bottomBarItems({ menu: facts.menu, arena: facts.layarMeja }) : [];
  const applies = shouldShowBottomBar(pathname, items);
  const keyboard = useKeyboardOpen(items.length > 0 && (isPhone || isShortViewport));
  const bar = usePublishedHeight(applies, applies && !keyboard);
  const active = activeNavItemId(pathname, items);
  const isDrawn = applies && !keyboard;
  const has = (id: BarItemId) => isDrawn && items.some((item) => item.id === id);
  const badges: Partial<Record<BarItemId, number>> = useNavBadgeCounts({
    open_bill: has('open_bill'),
    antrean: has('antrean'),
  });

  if (!isDrawn || !facts) return null;
  // Seven names beside each other are wider than a phone: the long ones take two lines. On an upright
  // tablet they stand below their pictures.
  const isFull = items.length > 6;
  const isRow = isShortViewport && !isPhone;
  const wraps = isPhone && isFull;
  // Upright, also half a phone's screen has no room for names beside their pictures.
  const shape = isRow
    ? 'h-11 flex-row gap-2 text-kecil max-[720px]:gap-1.5 max-[720px]:text-mini'
    : `h-14 flex-col gap-0.5 text-mini lebar:flex-row lebar:gap-2 lebar:text-label ${isFull ? 'tegak:text-kecil' : 'tegak:flex-row tegak:gap-2 tegak:text-label'}`;
  const place = `${wraps ? 'justify-start pt-1.5' : 'justify-center'} ${isPhone ? 'px-0.5 leading-[1.09]' : 'whitespace-nowrap'}`;
  // Beside the name where it stands in a row, else at the picture's corner.
  const badgePlace = isRow
    ? ''
    : `max-lebar:absolute max-lebar:top-0.5 max-lebar:left-1/2 max-lebar:ml-1 max-lebar:scale-80 ${isFull ? '' : 'tegak:static tegak:ml-0 tegak:scale-100'}`;
  return (
    <nav
      ref={bar}
      aria-label="Menu utama"
      className={`relative z-30 grid shrink-0 grid-flow-col border-t border-garis bg-kertas pb-[env(safe-area-inset-bottom)] ${wraps ? 'auto-cols-fr' : 'auto-cols-auto lebar:auto-cols-fr'}`}
    >
      {items.map(({ id, jalur }) => {
        const screen = BAR_SCREENS[id];
        const Icon = SCREEN_ICONS[SCREENS[screen].icon];
        // Written like a name here, unlike above the screen itself.
        const label = id === 'semua' ? 'Semua Menu' : menuTextOf(screen, facts).label;
        const current = id === active;
        const count = badges[id] ?? 0;
        return (
          <button
            key={id}
            type="button"
            aria-current={current ? 'page' : undefined}
            aria-label={count > 0 ? `${label}, ${count}` : undefined}
            onClick={() => leaveScreen(() => void navigate(jalur, { replace: jalur === pathname }))}
            className={`relative flex min-w-12 items-center ${shape} ${place} ${current ? 'font-tebal text-tinta before:absolute before:top-0 before:h-[3px] before:w-12 before:rounded-b-tanda before:bg-pilih' : 'font-tegas text-tinta-2'}`}
          >
            <Icon className="size-5.5 shrink-0" aria-hidden />
            <span className={`max-w-full ${isPhone ? 'overflow-hidden text-ellipsis' : 'truncate'}`}>
              {label}
            </span>
            <CountBadge count={count} tone={id === 'antrean' ? 'awas' : 'info'} className={badgePlace} />
          </button>
        );
      })}
    </nav>
  );
}

/** Sheets, toasts and dialogs stay above the bar by reading its height from the page. */
function usePublishedHeight(applies: boolean, drawn: boolean) {
  const bar = useRef<HTMLElement>(null);
  const setBerlaku = useBottomBarStore((state) => state.setBerlaku);
  useLayoutEffect(() => {
    setBerlaku(applies);
    return () => setBerlaku(false);
  }, [applies, setBerlaku]);
  useLayoutEffect(() => {
    const root = document.documentElement;
    const element = bar.current;
    if (!drawn || !element) return;
    const publish = () => root.style.setProperty('--bilah-owner', `${element.offsetHeight}px`);
    publish();
    root.dataset.bilahOwner = '1';
    const observer = new ResizeObserver(publish);
    observer.observe(element);
    return () => {
      observer.disconnect();
      root.style.setProperty('--bilah-owner', '0px');
      delete root.dataset.bilahOwner;
    };
  }, [drawn]);
  return bar;
}
