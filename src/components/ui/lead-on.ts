import type { FocusEvent, KeyboardEvent } from 'react';
import { isTextEntryElement } from '@/lib/text-entry';

/** All that is filled in or chosen. Of choices that exclude each other, the keyboard stops at one. */
const ENTRIES = 'input, textarea, select, [role=radio], [role=checkbox], [role=switch], [role=combobox]';

/**
 * For a form: Enter goes to what follows. Nothing is saved before all of it was seen, only the last field's Enter
 * presses the form's button.
 */
export const leadsOn = {
  onFocus({ target, currentTarget }: FocusEvent<HTMLFormElement>) {
    if (!(target instanceof HTMLInputElement) || !isTextEntryElement(target)) return;
    target.enterKeyHint = entryAfter(target, currentTarget) ? 'next' : 'done';
  },
  onKeyDown(event: KeyboardEvent<HTMLFormElement>) {
    const { target, currentTarget: form, key } = event;
    if (key !== 'Enter' || event.defaultPrevented || event.nativeEvent.isComposing) return;
    if (!(target instanceof HTMLInputElement) || !form.contains(target)) return;
    const next = entryAfter(target, form);
    if (!next) return;
    event.preventDefault();
    next.focus();
    (next.closest('[data-field]') ?? next).scrollIntoView({ block: 'nearest' });
  },
};

function entryAfter(field: HTMLElement, form: HTMLFormElement): HTMLElement | undefined {
  const entries = [...form.querySelectorAll<HTMLElement>(ENTRIES)];
  return entries
    .slice(entries.indexOf(field) + 1)
    .find((entry) => entry.tabIndex >= 0 && !entry.matches(':disabled') && entry.getClientRects().length > 0);
}
