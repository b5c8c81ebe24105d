import { useEffect, useRef } from 'react';
import { useLocation, useNavigate } from 'react-router';

/**
 * Leaves for the screen at `path`, as it was left: whoever came from there brought its path as the entry's state. A
 * step back, so that the device's back button doesn't lead here again.
 */
export function useStepBack(path: string): () => void {
  const { state, key } = useLocation();
  const navigate = useNavigate();
  const hasLeft = useRef(false);
  useEffect(() => {
    hasLeft.current = false;
  }, [key]);
  return () => {
    // A second tap would go a step further.
    if (hasLeft.current) return;
    hasLeft.current = true;
    void (state === path ? navigate(-1) : navigate(path, { replace: true }));
  };
}
