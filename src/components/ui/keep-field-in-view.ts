import { isTextEntryFocused } from '@/lib/text-entry';

/** The keyboard takes half the window when it opens: the field that it types into stays in sight, with its label. */
export function keepFieldInView(): void {
  window.addEventListener('resize', () =>
    requestAnimationFrame(() => {
      const field = isTextEntryFocused() ? document.activeElement : null;
      field?.closest('[data-field]')?.scrollIntoView({ block: 'nearest' });
      // Letters may be so large that there is no room for both.
      field?.scrollIntoView({ block: 'nearest' });
    }),
  );
}
