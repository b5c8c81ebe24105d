/**
 * For what appears while somebody looks elsewhere: given as a ref, it shows itself once. A refusal out of sight would
 * look as if the button did nothing.
 */
export function bringIntoView(appeared: HTMLElement | null): void {
  appeared?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
}
