import { create } from 'zustand';
import type { ShiftRow } from '@/services/cash/shift.service';

/** The signed-in cashier's open shift at the current outlet. */
export const useActiveShiftStore = create<{
  activeShift: ShiftRow | null;
  setActiveShift: (shift: ShiftRow | null) => void;
  clearActiveShift: () => void;
}>()((set) => ({
  activeShift: null,
  setActiveShift: (activeShift) => set({ activeShift }),
  clearActiveShift: () => set({ activeShift: null }),
}));
