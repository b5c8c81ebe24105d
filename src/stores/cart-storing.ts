import { create } from 'zustand';

/**
 * The cart is being stored, by whichever screen began it. Until that is done nothing may change the
 * cart or store it a second time, also after the screen has gone.
 */
export const useCartStoring = create<{ isStoring: boolean }>()(() => ({ isStoring: false }));

/** Runs the task unless the cart is already being stored; tells whether it ran. */
export async function whileStoringCart(task: () => Promise<void>): Promise<boolean> {
  if (useCartStoring.getState().isStoring) return false;
  useCartStoring.setState({ isStoring: true });
  try {
    await task();
  } finally {
    useCartStoring.setState({ isStoring: false });
  }
  return true;
}
