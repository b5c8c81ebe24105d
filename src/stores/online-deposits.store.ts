import { create } from 'zustand';
import {
  parseOnlineReservationSettings,
  type DepositHold,
  type DepositHoldState,
  type OnlineReservationSettings,
} from '@/lib/floor/online-deposit';

interface OnlineDeposits {
  /** As the server listed them last, without those that were decided here since. */
  menunggu: readonly DepositHold[];
  tahananHariIni: readonly DepositHold[];
  setelan: OnlineReservationSettings;
  /** By hold. */
  keadaan: Readonly<Record<string, DepositHoldState>>;
  /** What has just come of one, for whoever stands at the till. */
  kabar: string | null;
  setData: (waiting: readonly DepositHold[], today: readonly DepositHold[]) => void;
  setSetelan: (settings: OnlineReservationSettings) => void;
  /** Without a change, nothing is known of it any more. */
  ubah: (id: string, change: DepositHoldState | null) => void;
  setKabar: (news: string | null) => void;
}

/** The tables that guests have booked online, whose deposits wait for somebody to look. */
export const useReservasiOnlineStore = create<OnlineDeposits>((set) => ({
  menunggu: [],
  tahananHariIni: [],
  setelan: parseOnlineReservationSettings(null),
  keadaan: {},
  kabar: null,

  setData: (menunggu, tahananHariIni) =>
    set(({ keadaan }) => ({
      menunggu,
      tahananHariIni,
      keadaan: Object.fromEntries(menunggu.flatMap(({ id }) => (keadaan[id] ? [[id, keadaan[id]]] : []))),
    })),

  setSetelan: (setelan) => set({ setelan }),

  ubah: (id, change) =>
    set(({ keadaan: { [id]: before, ...others } }) => ({
      keadaan: change ? { ...others, [id]: { ...before, ...change } } : others,
    })),

  setKabar: (kabar) => set({ kabar }),
}));
