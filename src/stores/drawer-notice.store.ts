import { create } from 'zustand';
import type { CashDrawerEvent, DrawerKickResult } from '@/services/cash/cash-drawer.service';

interface DrawerNotices {
  /** The last drawer that should have opened by itself and didn't. */
  kabar: { pesan: string; waktu: number } | null;
  lapor: (pesan: string) => void;
  tutup: () => void;
}

export const useDrawerNoticeStore = create<DrawerNotices>((set) => ({
  kabar: null,
  lapor: (pesan) => set({ kabar: { pesan, waktu: Date.now() } }),
  tutup: () => set({ kabar: null }),
}));

/** Opens the drawer for cash that came or goes. Nobody waits for it, and it can't make them fail. */
export async function openDrawerOnCashEvent(event: CashDrawerEvent): Promise<DrawerKickResult> {
  const { openDrawerForCash } = await import('@/services/cash/cash-drawer.service');
  const result = await openDrawerForCash(event);
  if (result.status === 'gagal') useDrawerNoticeStore.getState().lapor(result.pesan);
  return result;
}
