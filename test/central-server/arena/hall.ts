import type { ArenaMatch, ArenaPackage, ArenaQueueEntry, QrStartEntry, RateUnit } from '@/lib/arena/records';

/** The outlet's tables or courts, and who plays there. Tests change it as guests and the dashboard would. */
export interface Hall {
  isActive: boolean;
  rentsByTime: boolean;
  kind: string;
  /** What one unit is called. */
  noun: string;
  units: HallUnit[];
  /** The first is the base tariff; others count within their hours, as clock times in WIB. */
  tariffs: Tariff[];
  rateUnit: RateUnit;
  minimumMinutes: number;
  warningMinutes: number;
  /** 0: overtime is charged by the minute, at the tariff. */
  overtimePerSecond: number;
  paysWhen: 'keduanya' | 'depan' | 'nanti';
  guestsMayOrder: boolean;
  packages: ArenaPackage[];
  queue: ArenaQueueEntry[];
  selfStarts: SelfStart[];
  games: Game[];
}

export interface HallUnit {
  id: string;
  name: string;
  class?: string;
  qr?: string;
  match?: ArenaMatch;
}

export interface Tariff {
  name: string;
  perHour: number;
  from?: string;
  to?: string;
}

export interface Game {
  id: string;
  unitId: string;
  status: 'main' | 'selesai' | 'batal';
  start: string;
  /** Each began after so many ms of play. */
  pauses: { after: number; length: number }[];
  enteredAt: string;
  pausedAt: string | null;
  endedAt: string | null;
  guest: { name: string; phone: string; billId?: string };
  /** With everything that was added. None: free time. */
  package: { name: string; minutes: number; price: number } | null;
  accessCode: string;
  /** What the rent was billed on, the latest last. */
  orderIds: string[];
}

/** Chosen by phone: a package, or free time where there is none. Its game will have the same id. */
export type SelfStart = Pick<
  QrStartEntry,
  'id' | 'jenis' | 'unit_id' | 'metode' | 'dibuat_pada' | 'order_id'
> & {
  package: ArenaPackage | null;
  guest: Game['guest'];
};

export function newHall(): Hall {
  const names = ['Meja 1', 'Meja 2', 'Meja 3', 'VIP Room'];
  return {
    isActive: true,
    rentsByTime: true,
    kind: 'billiard',
    noun: 'Meja',
    units: names.map((name, index) => ({
      id: `unit-${index + 1}`,
      name,
      class: index === 3 ? 'VIP' : 'Reguler',
      qr: `qr-${index + 1}`,
    })),
    tariffs: [
      { name: '', perHour: 30_000 },
      { name: 'Malam', perHour: 42_000, from: '18.00', to: '02.00' },
    ],
    rateUnit: 'jam',
    minimumMinutes: 30,
    warningMinutes: 10,
    overtimePerSecond: 0,
    paysWhen: 'keduanya',
    guestsMayOrder: true,
    packages: [
      { id: 'paket-1', nama: 'Paket 1 jam', harga: 28_000, menit: 60 },
      { id: 'paket-3', nama: 'Paket 3 jam', harga: 75_000, menit: 180 },
      {
        id: 'sepuasnya',
        nama: 'Siang Sepuasnya',
        harga: 90_000,
        menit: 300,
        sepuasnya: true,
        jam_mulai: '10.00',
        jam_selesai: '16.00',
      },
    ],
    queue: [],
    selfStarts: [],
    games: [],
  };
}
