import { SlidersHorizontal } from 'lucide-react';
import { Children, useEffect, useState, type ReactNode } from 'react';
import { useViewport } from '@/components/use-viewport';
import { isTextEntryFocused } from '@/lib/text-entry';
import { BottomSheet } from './BottomSheet';
import { Button } from './Button';
import { CountBadge } from './CountBadge';
import { EmptyDay } from './DateField';

/** Until then it still takes its height, though the focus has left the field. */
const KEYBOARD_GOES_MS = 1000;

/** Stays while the list scrolls. */
const PLACE = 'sticky top-0 z-10 -mb-3 bg-meja pb-3';

/**
 * What narrows a list: side by side on a tablet, a single one beside the search; behind one button where the list
 * needs the room.
 */
export function Filters({
  search,
  summary,
  active = 0,
  onClear,
  children,
}: {
  /** Stays in sight beside the button. */
  search?: ReactNode;
  /** What the list shows now, in a few words, where the filters are folded. */
  summary?: ReactNode;
  /** How many filters differ from what the screen begins with. */
  active?: number;
  onClear?: () => void;
  children: ReactNode;
}) {
  const isFolded = useIsFolded();
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
  const fields = <EmptyDay value="Semua">{children}</EmptyDay>;
  if (!isFolded) {
    if (search && Children.count(children) === 1) {
      return (
        <div className={`${PLACE} flex items-end gap-3`}>
          <div className="flex-1">{search}</div>
          <div className="w-72">{fields}</div>
        </div>
      );
    }
    return (
      <div className={`${PLACE} flex flex-col gap-3`}>
        <div className="grid grid-cols-[repeat(auto-fit,minmax(176px,1fr))] items-start gap-3">{fields}</div>
        {search}
      </div>
    );
  }
  return (
    <div className={`${PLACE} flex items-center gap-2`}>
      <div className="min-w-0 flex-1">{search ?? <p className="text-label text-tinta-2">{summary}</p>}</div>
      <Button
        size="sedang"
        className="shrink-0"
        icon={<SlidersHorizontal className="size-5" aria-hidden />}
        onClick={() => setOpen(true)}
      >
        Filter <CountBadge count={active} tone="pilih" />
      </Button>
      {isOpen && (
        <BottomSheet
          title="Filter"
          onClose={close}
          footer={
            <div className="grid auto-cols-fr grid-flow-col gap-3">
              {onClear && active > 0 && <Button onClick={onClear}>Hapus filter</Button>}
              <Button kind="aksi" onClick={close}>
                Tampilkan
              </Button>
            </div>
          }
        >
          <div className="grid items-end gap-3 tegak:grid-cols-2">{fields}</div>
        </BottomSheet>
      )}
    </div>
  );
}

/**
 * Whether the list needs the room. Where only the keyboard has taken it, the field that it came for must not make way
 * for something else.
 */
function useIsFolded(): boolean {
  const { isPhone, isShortViewport } = useViewport();
  const lacksRoom = isPhone || isShortViewport;
  const [isFolded, setFolded] = useState(lacksRoom);
  useEffect(() => {
    if (isFolded === lacksRoom) return;
    const settle = () => {
      if (!isTextEntryFocused()) setFolded(lacksRoom);
    };
    settle();
    let timer: ReturnType<typeof setTimeout> | undefined;
    const settleLater = () => {
      clearTimeout(timer);
      timer = setTimeout(settle, KEYBOARD_GOES_MS);
    };
    document.addEventListener('focusout', settleLater);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('focusout', settleLater);
    };
  }, [isFolded, lacksRoom]);
  return isFolded;
}
