import { SlidersHorizontal } from 'lucide-react';
import { Children, useState, type ReactNode } from 'react';
import { useViewport } from '@/components/use-viewport';
import { BottomSheet } from './BottomSheet';
import { Button } from './Button';
import { CountBadge } from './CountBadge';
import { EmptyDay } from './DateField';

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
  const { isPhone, isShortViewport } = useViewport();
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
  const fields = <EmptyDay value="Semua">{children}</EmptyDay>;
  if (!isPhone && !isShortViewport) {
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
