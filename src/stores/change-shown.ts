import { create } from 'zustand';

/** The sale is paid, and the cashier reads how much goes back to the guest: nothing may lie over that. */
export const useChangeShown = create<{ isShown: boolean }>()(() => ({ isShown: false }));
