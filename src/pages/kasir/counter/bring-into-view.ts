/** For what appears while the cashier looks elsewhere: given as a ref, it shows itself once. */
export function bringIntoView(details: HTMLElement | null): void {
  details?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
}
