import { createListeners } from '@/lib/listeners';

export interface OutletClearedEvent {
  outletId: string;
  asal: 'tablet' | 'pusat';
  total: number;
  belumTerkirim: number;
  dipulihkan: boolean;
}

const listeners = createListeners<OutletClearedEvent>('[kosongkan] yang menyusul pengosongan gagal');
let isFromDialog = false;

/** For whoever keeps something of the outlet in memory. Returns the way to stop. */
export const onOutletDataCleared = listeners.add;
export const tellCleared = listeners.tell;

/** While the dialog itself waits for the clearing, nobody else needs to tell of it. */
export function setResetFromDialog(value: boolean): void {
  isFromDialog = value;
}

export function isResetFromDialog(): boolean {
  return isFromDialog;
}

export function describeOutletResetNotice({ dipulihkan, belumTerkirim }: OutletClearedEvent): {
  title: string;
  text: string;
} {
  const title = dipulihkan ? 'Data outlet dipulihkan' : 'Data outlet dikosongkan';
  const base = dipulihkan
    ? 'Owner memulihkan data outlet ini dari arsip. Data di tablet ini dihapus lalu ditarik ulang dari pusat. Periksa shift yang terbuka sebelum berjualan lagi.'
    : 'Owner mengosongkan data outlet ini. Transaksi lama di tablet ini sudah dihapus. Buka shift baru sebelum berjualan lagi.';
  if (belumTerkirim === 0) return { title, text: base };
  return {
    title,
    text: `${base} ${belumTerkirim} data yang belum terkirim tetap disimpan di tablet ini. Owner memutuskannya di Koneksi Server.`,
  };
}
