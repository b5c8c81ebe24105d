import { useEffect, useEffectEvent, type RefObject } from 'react';
import { flushSync } from 'react-dom';
import { SearchField } from '@/components/ui/TextField';
import { isSomethingAsked } from '@/lib/shell/counter-layout';
import { isTextEntryFocused } from '@/lib/text-entry';
import { typeMenuSearch, useMenuSearch } from './menu-search';
import { useHasScanner } from './scanned-articles';

export function CounterSearch({
  frame,
  isHidden,
  onShow,
  onCode,
}: {
  frame: RefObject<HTMLDivElement | null>;
  isHidden: boolean;
  onShow: () => void;
  onCode: (code: string, isTyped: boolean) => void;
}) {
  const hasScanner = useHasScanner();
  const typed = useMenuSearch((search) => search.typed);
  const show = useEffectEvent(() => isHidden && flushSync(onShow));
  useEffect(() => (hasScanner ? leadKeysTo(frame, () => show()) : undefined), [hasScanner, frame]);
  return (
    <div ref={frame} className={`min-w-0 shrink-0 grow basis-44 ${isHidden ? 'invisible' : ''}`}>
      <SearchField
        label="Cari menu"
        placeholder={hasScanner ? 'Cari atau pindai kode...' : 'Cari menu...'}
        value={typed}
        onChange={typeMenuSearch}
        onKeyDown={(event) => {
          // A slow scanner's keys look like those of a hand. Read what the field holds now, drawn or not.
          const code = event.currentTarget.value;
          if (event.key !== 'Enter') return;
          if (!hasScanner) event.currentTarget.blur();
          else if (code.trim()) {
            // Nobody types so many digits to find a dish.
            onCode(code, !/\d{6}/.test(code));
            event.currentTarget.select();
          }
        }}
      />
    </div>
  );
}

/**
 * A scanner types wherever the focus is. On the button that was touched last its Enter would press that
 * button again, so what is typed outside a field goes into the search, or nowhere while something is asked.
 */
function leadKeysTo(frame: RefObject<HTMLElement | null>, show: () => void): () => void {
  const lead = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) => {
    if (key.length !== 1 || key === ' ' || ctrlKey || altKey || metaKey || isTextEntryFocused()) return;
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    const field = frame.current?.querySelector('input');
    if (!field || isSomethingAsked()) return;
    // Behind the cart it would get nothing, and a slow scanner's code would be lost.
    show();
    field.focus();
    // An earlier search is over: behind its words no code would be found.
    field.select();
  };
  document.addEventListener('keydown', lead, true);
  return () => document.removeEventListener('keydown', lead, true);
}
