import { create } from 'zustand';

const DONE = { isStoring: false, isSlow: false };
/** What is over sooner needn't be told: drawing that would only hold it up. */
export const UNTOLD_MS = 300;

/**
 * The cart is being stored, by whichever screen began it. Until that is done nothing may change the
 * cart or store it a second time, also after the screen has gone.
 */
export const useCartStoring = create<{ isStoring: boolean; isSlow: boolean }>()(() => DONE);

/**
 * Runs the task unless the cart is already being stored; tells whether it ran. What `onStored` changes is drawn together
 * with the end of the storing.
 */
export async function whileStoringCart<Result>(
  task: () => Promise<Result>,
  onStored?: (result: Result) => void,
): Promise<boolean> {
  if (useCartStoring.getState().isStoring) return false;
  useCartStoring.setState({ isStoring: true });
  const slow = setTimeout(() => useCartStoring.setState({ isSlow: true }), UNTOLD_MS);
  let result: Result;
  try {
    result = await task();
  } finally {
    clearTimeout(slow);
    useCartStoring.setState(DONE);
  }
  onStored?.(result);
  return true;
}
