import { useEffect, useLayoutEffect, useRef, useState, type CSSProperties, type ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { useBackCloses } from './back-closes';

export interface ActionMenuItem {
  id: string;
  label: string;
  description?: string;
  icon?: ReactNode;
  disabled?: boolean;
  danger?: boolean;
  onSelect: () => void;
}

const WIDTH = 256;
const MARGIN = 12;
const GAP = 8;
/** Until its place is known, so that it never flashes elsewhere. Not hidden, or it couldn't take the focus. */
const OUT_OF_SIGHT: CSSProperties = { left: -9999, top: 0, opacity: 0 };

/** A few more things to do, beside the button that opened it. */
export function ActionMenu({
  anchor,
  groups,
  onClose,
  label = 'Pilihan lain',
}: {
  anchor: HTMLElement;
  groups: ActionMenuItem[][];
  onClose: () => void;
  label?: string;
}) {
  const menu = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<CSSProperties>(OUT_OF_SIGHT);
  useBackCloses(onClose);

  useLayoutEffect(() => {
    const opened = menu.current!;
    const update = () => setPlace(placeBeside(anchor, opened.offsetHeight));
    update();
    opened.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true });
    window.addEventListener('resize', update);
    return () => {
      window.removeEventListener('resize', update);
      // Whoever came by keyboard goes on at the button.
      if (opened.contains(document.activeElement)) anchor.focus({ preventScroll: true });
    };
  }, [anchor]);

  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key === 'Escape' || event.key === 'Tab') onClose();
    };
    const onScroll = (event: Event) => {
      if (!menu.current?.contains(event.target as Node)) onClose();
    };
    document.addEventListener('keydown', onKey);
    document.addEventListener('scroll', onScroll, true);
    return () => {
      document.removeEventListener('keydown', onKey);
      document.removeEventListener('scroll', onScroll, true);
    };
  }, [onClose]);

  return createPortal(
    <div className="fixed inset-0 z-60" role="presentation" onClick={onClose}>
      <div
        ref={menu}
        role="menu"
        tabIndex={-1}
        aria-label={label}
        style={{ ...place, width: Math.min(WIDTH, window.innerWidth - 2 * MARGIN) }}
        className="fixed max-h-[calc(100dvh-24px)] overflow-y-auto rounded-kartu bg-kertas shadow-melayang motion-safe:animate-[menu-tumbuh_140ms_ease-out]"
        onClick={(event) => event.stopPropagation()}
        onKeyDown={moveFocus}
      >
        {groups
          .filter((items) => items.length > 0)
          .map((items) => (
            <div key={items[0]!.id} className="not-first:border-t-4 not-first:border-baki">
              {items.map((item) => (
                <button
                  key={item.id}
                  type="button"
                  role="menuitem"
                  disabled={item.disabled}
                  onClick={() => {
                    onClose();
                    item.onSelect();
                  }}
                  className={`group/pilihan flex min-h-12 w-full items-center gap-3 px-4 py-2 text-left not-first:border-t not-first:border-garis enabled:active:bg-baki ${item.danger ? 'text-bahaya' : ''}`}
                >
                  <span className="min-w-0 flex-1">
                    <span className="block font-tegas group-disabled/pilihan:opacity-50">{item.label}</span>
                    {/* Says why the choice is off, so it stays legible then. */}
                    {item.description && (
                      <span className="block text-kecil text-tinta-2">{item.description}</span>
                    )}
                  </span>
                  <span className="shrink-0 group-disabled/pilihan:opacity-50 [&_svg]:size-5.5">
                    {item.icon}
                  </span>
                </button>
              ))}
            </div>
          ))}
      </div>
    </div>,
    document.body,
  );
}

function placeBeside(anchor: HTMLElement, height: number): CSSProperties {
  const { right, top, bottom } = anchor.getBoundingClientRect();
  const width = Math.min(WIDTH, window.innerWidth - 2 * MARGIN);
  const left = Math.max(MARGIN, Math.min(right - width, window.innerWidth - width - MARGIN));
  const bar = Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--bilah-owner'));
  const limit = window.innerHeight - (bar || 0) - MARGIN;
  const below = bottom + GAP + height <= limit;
  return below
    ? { left, top: bottom + GAP, transformOrigin: 'top right' }
    : { left, top: Math.max(MARGIN, top - GAP - height), transformOrigin: 'bottom right' };
}

function moveFocus(event: React.KeyboardEvent<HTMLDivElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')];
  const at = items.indexOf(document.activeElement as HTMLElement);
  items[(at + step + items.length) % items.length]?.focus();
}
