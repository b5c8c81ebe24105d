import { create } from 'zustand';
import type { KeadaanBayarTamu, PembayaranTamu } from '@/lib/order/guest-payment';

interface GuestPayments {
  /** As the server listed them last, without those that were decided here since. */
  daftar: readonly PembayaranTamu[];
  /** By payment. */
  keadaan: Readonly<Record<string, KeadaanBayarTamu>>;
  /** What has just come of one, for whoever stands at the till. */
  kabar: string | null;
  setDaftar: (list: readonly PembayaranTamu[]) => void;
  /** Without a change, nothing is known of it any more. */
  ubah: (id: string, change: KeadaanBayarTamu | null) => void;
  setKabar: (news: string | null) => void;
}

/** The payments that guests have made from their phones and that nobody has decided yet. */
export const useBayarTamuStore = create<GuestPayments>((set) => ({
  daftar: [],
  keadaan: {},
  kabar: null,

  setDaftar: (daftar) =>
    set(({ keadaan }) => ({
      daftar,
      keadaan: Object.fromEntries(daftar.flatMap(({ id }) => (keadaan[id] ? [[id, keadaan[id]]] : []))),
    })),

  ubah: (id, change) =>
    set(({ keadaan: { [id]: before, ...others } }) => ({
      keadaan: change ? { ...others, [id]: { ...before, ...change } } : others,
    })),

  setKabar: (kabar) => set({ kabar }),
}));
