import type { LucideIcon } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef, useState, type CSSProperties } from 'react';
import { createPortal } from 'react-dom';

export interface ActionMenuItem {
  id: string;
  label: string;
  keterangan?: string;
  Ikon?: LucideIcon;
  mati?: boolean;
  merah?: boolean;
  onPilih: () => void;
}

const WIDTH = 256;
const MARGIN = 12;
const GAP = 8;
/** Until its place is known, so that it never flashes elsewhere. Not hidden, or it couldn't take the focus. */
const OUT_OF_SIGHT: CSSProperties = { left: -9999, top: 0, opacity: 0 };

/** A few more things to do, beside the button that opened it. */
export function ActionMenu({
  jangkar,
  kelompok,
  onTutup,
  label = 'Pilihan lain',
}: {
  jangkar: HTMLElement;
  kelompok: ActionMenuItem[][];
  onTutup: () => void;
  label?: string;
}) {
  const menu = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<CSSProperties>(OUT_OF_SIGHT);

  useLayoutEffect(() => {
    const opened = menu.current!;
    const update = () => setPlace(placeBeside(jangkar, opened.offsetHeight));
    update();
    opened.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true });
    window.addEventListener('resize', update);
    return () => {
      window.removeEventListener('resize', update);
      // Whoever came by keyboard goes on at the button.
      if (opened.contains(document.activeElement)) jangkar.focus({ preventScroll: true });
    };
  }, [jangkar]);

  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key === 'Escape' || event.key === 'Tab') onTutup();
    };
    const onScroll = (event: Event) => {
      if (!menu.current?.contains(event.target as Node)) onTutup();
    };
    document.addEventListener('keydown', onKey);
    document.addEventListener('scroll', onScroll, true);
    return () => {
      document.removeEventListener('keydown', onKey);
      document.removeEventListener('scroll', onScroll, true);
    };
  }, [onTutup]);

  return createPortal(
    <div className="fixed inset-0 z-60" role="presentation" onClick={onTutup}>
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
        {kelompok
          .filter((items) => items.length > 0)
          .map((items) => (
            <div key={items[0]!.id} className="not-first:border-t-4 not-first:border-baki">
              {items.map((item) => (
                <button
                  key={item.id}
                  type="button"
                  role="menuitem"
                  disabled={item.mati}
                  onClick={() => {
                    onTutup();
                    item.onPilih();
                  }}
                  className={`group/pilihan flex min-h-12 w-full items-center gap-3 px-4 py-2 text-left not-first:border-t not-first:border-garis enabled:active:bg-baki ${item.merah ? 'text-bahaya' : ''}`}
                >
                  <span className="min-w-0 flex-1">
                    <span className="block font-tegas group-disabled/pilihan:opacity-50">{item.label}</span>
                    {/* Says why the choice is off, so it stays legible then. */}
                    {item.keterangan && (
                      <span className="block text-kecil text-tinta-2">{item.keterangan}</span>
                    )}
                  </span>
                  {item.Ikon && (
                    <item.Ikon className="size-5.5 shrink-0 group-disabled/pilihan:opacity-50" aria-hidden />
                  )}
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
