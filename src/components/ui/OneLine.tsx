import { useLayoutEffect, useRef, type ReactNode } from 'react';

/** How far around it a line looks for the edge that would cut it: a figure, its row, their card. */
const PARENTS = 3;

/**
 * Text that is never cut nor broken. What stands beside it gives way first; where that isn't enough, as with letters
 * twice as large, its own get smaller.
 */
export function OneLine({ className = '', children }: { className?: string; children: ReactNode }) {
  const element = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    const line = element.current!;
    let frame = 0;
    // It tells of changes once the screen is laid out anyway, and of a line out of sight only when that is drawn.
    const observer = new ResizeObserver(() => {
      fit(line);
      if (frame) return;
      const parents = parentsOf(line, isBox);
      // In this frame it tells no more of what lies around those that it has told of.
      frame = requestAnimationFrame(() => parents.forEach((parent) => observer.observe(parent)));
    });
    observer.observe(line);
    return () => {
      cancelAnimationFrame(frame);
      observer.disconnect();
    };
  }, []);
  return (
    <span ref={element} className={`inline-block shrink-0 whitespace-nowrap ${className}`}>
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

/** Also one that has no width yet. */
const isBox = (part: HTMLElement) => !['inline', 'contents'].includes(getComputedStyle(part).display);
