import { useEffect, useRef } from 'react';

/** Tells a step that took its time whether the screen or sheet that began it is still there. */
export function useIsOpen(): () => boolean {
  const open = useRef(false);
  useEffect(() => {
    open.current = true;
    return () => void (open.current = false);
  }, []);
  return () => open.current;
}
