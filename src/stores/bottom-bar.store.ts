import { create } from 'zustand';

/** Whether the bar belongs to the current screen, also while a keyboard hides it. */
export const useBottomBarStore = create<{ berlaku: boolean; setBerlaku: (berlaku: boolean) => void }>()(
  (set) => ({ berlaku: false, setBerlaku: (berlaku) => set({ berlaku }) }),
);
