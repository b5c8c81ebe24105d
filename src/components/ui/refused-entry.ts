const LAYER = '[role=dialog], [role=alertdialog]';

/**
 * What a field of this form shows and can't be stored, such as 31/11/2026. The form itself only knows what stood
 * there before, and would save that. The field is led to.
 */
export function refusedEntry(): string | null {
  const layer = document.activeElement?.closest(LAYER) ?? null;
  // A question is about whatever lies below it.
  const isQuestion = layer?.getAttribute('role') === 'alertdialog';
  const field = [...document.querySelectorAll<HTMLElement>('[data-refused]')].find(
    (one) => isQuestion || one.closest(LAYER) === layer,
  );
  if (!field) return null;
  field.scrollIntoView({ block: 'nearest' });
  return `${field.querySelector('label')?.textContent}: ${field.dataset.refused}`;
}
