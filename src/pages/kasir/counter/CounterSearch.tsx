import { useEffect, useRef, type RefObject } from 'react';
import { CODE_ENDS, hasCodes } from '@/components/scanner';
import { SearchField } from '@/components/ui/TextField';
import { isSomethingAsked } from '@/lib/shell/counter-layout';
import { isTextEntryFocused } from '@/lib/text-entry';
import { useAppStore } from '@/stores/app.store';
import { typeMenuSearch, useMenuSearch } from './menu-search';
import { seekArticle } from './ScannedArticles';

export function CounterSearch({ isHidden }: { isHidden: boolean }) {
  const frame = useRef<HTMLDivElement>(null);
  const hasScanner = useAppStore(hasCodes);
  const typed = useMenuSearch((search) => search.typed);
  useEffect(() => (hasScanner ? leadKeysTo(frame) : undefined), [hasScanner]);
  return (
    <div ref={frame} className={`min-w-0 shrink-0 grow basis-44 ${isHidden ? 'invisible' : ''}`}>
      <SearchField
        label="Cari menu"
        placeholder={hasScanner ? 'Cari atau pindai kode...' : 'Cari menu...'}
        value={typed}
        onChange={typeMenuSearch}
        onKeyDown={(event) => {
          // Read what the field holds now, drawn or not.
          const code = event.currentTarget.value;
          if (!CODE_ENDS.includes(event.key)) return;
          if (!hasScanner) event.currentTarget.blur();
          else if (code.trim()) {
            seekArticle(code, true);
            event.currentTarget.select();
          }
        }}
      />
    </div>
  );
}

/**
 * A scanner types wherever the focus is. On the button that was touched last its keys would press that button again, so
 * what is typed outside a field goes into the search, or nowhere while that is out of sight or something is asked.
 */
function leadKeysTo(frame: RefObject<HTMLElement | null>): () => void {
  const lead = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) => {
    if (key.length !== 1 || key === ' ' || ctrlKey || altKey || metaKey || isTextEntryFocused()) return;
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    const field = frame.current?.querySelector('input');
    if (!field || isSomethingAsked()) return;
    field.focus();
    // An earlier search is over: behind its words no code would be found.
    field.select();
  };
  document.addEventListener('keydown', lead, true);
  return () => document.removeEventListener('keydown', lead, true);
}
