import { useLocation, useNavigate } from 'react-router';

/**
 * Leaves for the list at `path`, as it was left: whoever came from there brought its path as the entry's state. A
 * step back, so that the device's back button doesn't lead here again.
 */
export function useStepBack(path: string): () => void {
  const { state } = useLocation();
  const navigate = useNavigate();
  return () => void (state === path ? navigate(-1) : navigate(path, { replace: true }));
}
