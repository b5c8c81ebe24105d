import { createListeners } from '@/lib/listeners';

export interface OutletClearedEvent {
  outletId: string;
  asal: 'tablet' | 'pusat';
  total: number;
  belumTerkirim: number;
  /** The safety backup's file name. */
  cadangan: string | null;
  cadanganGagal: string | null;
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

export function describeOutletResetNotice({
  dipulihkan,
  belumTerkirim,
  cadangan,
  cadanganGagal,
}: OutletClearedEvent): { title: string; text: string } {
  const title = dipulihkan ? 'Data outlet dipulihkan' : 'Data outlet dikosongkan';
  const base = dipulihkan
    ? 'Owner memulihkan data outlet ini dari arsip. Data di tablet ini dihapus lalu ditarik ulang dari pusat. Periksa shift yang terbuka sebelum berjualan lagi.'
    : 'Owner mengosongkan data outlet ini. Transaksi lama di tablet ini sudah dihapus. Buka shift baru sebelum berjualan lagi.';
  if (belumTerkirim === 0) return { title, text: base };
  const lost = `${base} Ada ${belumTerkirim} data yang belum terkirim dan ikut terhapus`;
  if (cadangan) {
    return {
      title,
      text: `${lost}. Salinannya tersimpan sebagai arsip di berkas cadangan ${cadangan} dan tidak dikirim ke pusat.`,
    };
  }
  return { title, text: `${lost} tanpa cadangan${cadanganGagal ? `: ${cadanganGagal}` : '.'}` };
}
