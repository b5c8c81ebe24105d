/** Side by side, side by side on a low window, or as two tabs. */
export type CashierLayout = 'pisah' | 'pisah-pendek' | 'tab';

export interface HeldViewport {
  lebar: number;
  tinggi: number;
  ditahan: boolean;
}

/** Below it a window has no height for strips above the menu. */
export const SHORT_HEIGHT = 480;

export function cashierLayoutMode(width: number, heldHeight: number): CashierLayout {
  if (width >= 1024) return 'pisah';
  return heldHeight < SHORT_HEIGHT && width >= 520 ? 'pisah-pendek' : 'tab';
}

/** The keyboard takes height while the cashier types; the layout must not turn over for it. */
export function holdViewportHeight(
  previous: HeldViewport | null,
  width: number,
  height: number,
  isTyping: boolean,
): HeldViewport {
  const isShrunk = previous !== null && previous.lebar === width && height < previous.tinggi;
  if (isShrunk && (isTyping || previous.ditahan)) return { ...previous, ditahan: true };
  return { lebar: width, tinggi: height, ditahan: false };
}

export function cartColumnWidth(layout: CashierLayout, width: number): number {
  if (layout === 'pisah') return 340;
  if (width >= 760) return 300;
  return width >= 640 ? 260 : 240;
}

export function compactGridColumns(width: number): number {
  if (width >= 760) return 4;
  return width >= 600 ? 3 : 2;
}

/** A question, a sheet or the lock screen lies over everything else. */
export function isSomethingAsked(): boolean {
  return document.querySelector('[role="dialog"], [role="alertdialog"]') !== null;
}
