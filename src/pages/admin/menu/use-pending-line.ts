import { useEffect, type RefObject } from 'react';

/** Adds the line that is typed below the product's other fields, or throws what it lacks. Null with nothing typed. */
export type PendingLine = RefObject<(() => Promise<void>) | null>;

/** Lets the product's own save take the line along: nobody presses two buttons for one dish. */
export function usePendingLine(pendingRef: PendingLine, add: (() => Promise<void>) | null): void {
  useEffect(() => {
    pendingRef.current = add;
    return () => {
      pendingRef.current = null;
    };
  }, [pendingRef, add]);
}
