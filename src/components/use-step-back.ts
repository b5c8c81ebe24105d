import { useEffect, useRef } from 'react';
import { useLocation } from 'react-router';
import { stepBackTo } from './screen-history';

/**
 * Leaves for the screen at a path, with what that is to be told. Whoever came from there finds it as it was left, and the
 * device's back button doesn't lead here again: it would go to and fro between the two.
 */
export function useStepBack(): typeof stepBackTo {
  const { key } = useLocation();
  const hasLeft = useRef(false);
  useEffect(() => {
    hasLeft.current = false;
  }, [key]);
  return (...way) => {
    // A second tap would go a step further.
    if (hasLeft.current) return;
    hasLeft.current = true;
    stepBackTo(...way);
  };
}
