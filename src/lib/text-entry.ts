/**
 * Tells whether an element, or the focused one, takes typed text: inputs other than these types,
 * text areas and editable content.
 */
const NOT_TYPED = ['checkbox', 'radio', 'button', 'submit', 'reset', 'range', 'color', 'file'];

export function isTextEntryElement(element: EventTarget | null): boolean {
  if (element instanceof HTMLInputElement) return !NOT_TYPED.includes(element.type);
  return (
    element instanceof HTMLTextAreaElement || (element instanceof HTMLElement && element.isContentEditable)
  );
}

export function isTextEntryFocused(): boolean {
  return isTextEntryElement(document.activeElement);
}
