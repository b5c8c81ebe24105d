/** What a main button does while something is missing: the field, marked `data-kolom`, opens for typing. */
export function leadToField(name: string): void {
  const part = document.querySelector<HTMLElement>(`[data-kolom="${name}"]`);
  if (!part) return;
  part.scrollIntoView({ block: 'center' });
  const field = part.matches('input, textarea') ? part : part.querySelector<HTMLElement>('input, button');
  field?.focus({ preventScroll: true });
}
