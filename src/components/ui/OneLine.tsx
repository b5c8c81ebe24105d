import { useLayoutEffect, useRef, type ReactNode } from 'react';

/** How far around it a line looks for the edge that would cut it: a figure, its row, their card. */
const PARENTS = 3;

/**
 * Text that is never cut nor broken. What stands beside it gives way first; where that isn't enough, as with letters
 * twice as large, its own get smaller.
 */
export function OneLine({ className = '', children }: { className?: string; children: ReactNode }) {
  const line = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    // It tells of changes once the screen is laid out anyway, which costs a tap at the counter nothing.
    const observer = new ResizeObserver(() => line.current && fit(line.current));
    observer.observe(line.current!);
    for (const parent of parentsOf(line.current!, isBox)) observer.observe(parent);
    return () => observer.disconnect();
  }, []);
  return (
    <span ref={line} className={`inline-block shrink-0 whitespace-nowrap ${className}`}>
      {children}
    </span>
  );
}

function fit(line: HTMLElement): void {
  if (line.style.zoom) line.style.zoom = '';
  const width = line.offsetWidth;
  const excess = Math.max(...parentsOf(line, hasWidth).map((parent) => excessIn(parent, width)));
  if (excess > 0 && excess < width) line.style.zoom = String((width - excess) / width);
}

/** What sticks out at the right, or would at the left, where nobody can scroll to. */
function excessIn(parent: HTMLElement, width: number): number {
  const { paddingLeft, paddingRight } = getComputedStyle(parent);
  const room = parent.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
  return Math.max(parent.scrollWidth - parent.clientWidth, Math.ceil(width - room));
}

/** Without those that are only part of a line themselves. */
function parentsOf(line: HTMLElement, counts: (part: HTMLElement) => boolean): HTMLElement[] {
  const parents: HTMLElement[] = [];
  for (let part = line.parentElement; part && parents.length < PARENTS; part = part.parentElement) {
    if (counts(part)) parents.push(part);
  }
  return parents;
}

const hasWidth = (part: HTMLElement) => part.clientWidth > 0;

/** Asking for its width would have the whole screen laid out at once, in the middle of a tap. */
const isBox = (part: HTMLElement) => !['inline', 'contents'].includes(getComputedStyle(part).display);
