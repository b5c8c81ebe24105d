import type { Role } from '@/lib/people/hak-akses';
import { APP_VERSION } from '@/lib/web/app-version';
import { OUTLET_ID, TENANT_ID } from '#test/accounts';
import { newCarWash, type CarWash } from './arena/car-wash';
import { newHall, type Hall } from './arena/hall';
import { newRaffles, type Raffles } from './arena/raffles';
import type { ServerCustomer } from './customers';
import type { BalanceCharge, ServerMember } from './member-balance';
import type { ServerGuestPayment } from './guest-payments';
import { usualHabits, type Habits } from './habits';
import type { ServerMenuChange } from './menu-changes';
import type { ServerHold } from './online-bookings';
import type { Reply } from './server';
import { newSyncState, type SyncState } from './sync/state';

export interface ServerAccount {
  id: string;
  name: string;
  email: string;
  role: Role;
  password: string;
  /** Empty while the server holds none; the version counts its changes. */
  pin: string;
  pinVersion: number;
}

/** A registered tablet. */
export interface ServerDevice {
  id: string;
  /** Its order numbers begin with it. */
  code: string;
  token: string;
  name: string;
  /** Of the installation, by which a tablet that registers again is known. */
  fingerprint?: string;
  /** Without one, it stands in the first. */
  outletId?: string;
}

export interface Business {
  habits: Habits;
  id: string;
  name: string;
  outlets: { id: string; name: string }[] | null;
  /** Which of them a code is for, where the dashboard has said so. */
  preselectedOutlet: string | null;
  accounts: ServerAccount[];
  devices: ServerDevice[];
  /** How often each outlet's data was emptied. */
  resetCounters: Record<string, number>;
  /** One-time codes of the dashboard that connect a tablet. */
  tabletCodes: string[];
  /** Google accounts by their token; the e-mail of an account that has no business yet is new here. */
  googleTokens: Record<string, string>;
  revokedTokens: string[];
  /** Given to owners and managers for their PIN. */
  reportTokens: string[];
  latestVersion: {
    version_code: number;
    version_name: string;
    download_url: string;
    wajib: boolean;
    catatan?: string;
  };
  /** Where the tablets can be rung, with the user of each. */
  pushAddresses: Record<string, string>;
  sendsPushMessages: boolean;
  customers: ServerCustomer[];
  /** Memberships by phone number. */
  memberFacts: Record<string, object>;
  /** Who has a balance here, and what was taken from it for bills. */
  members: ServerMember[];
  balanceCharges: BalanceCharge[];
  /** Paid dishes that a kitchen refused. */
  menuChanges: ServerMenuChange[];
  guestPayments: ServerGuestPayment[];
  /** Guests' bills that somebody may be paying by phone, and until when. */
  payingByPhone: Map<string, string>;
  holds: ServerHold[];
  hall: Hall;
  carWash: CarWash;
  raffles: Raffles;
  /** By idempotency key, of what must not happen twice. */
  firstAnswers: Map<string, Reply>;
  sync: SyncState;
}

export function newBusiness(): Business {
  const outlets = [{ id: OUTLET_ID, name: 'Pusat' }];
  const accounts: ServerAccount[] = [
    {
      id: 'ibu',
      name: 'Ibu Sari',
      email: 'ibu@warung.id',
      role: 'owner',
      password: ' sandi dasbor ',
      pin: '',
      pinVersion: 0,
    },
  ];
  const users = accounts.map(({ id, name, email, role }) => ({ id, name, email, role, is_active: 1 }));
  return {
    habits: usualHabits(),
    id: TENANT_ID,
    name: 'Warung Ibu',
    outlets,
    preselectedOutlet: OUTLET_ID,
    accounts,
    devices: [{ id: 'perangkat-1', code: 'K1', token: 'token-perangkat', name: 'Kasir Depan' }],
    resetCounters: {},
    tabletCodes: ['K7Q2M9'],
    googleTokens: { 'google-ibu': 'ibu@warung.id', 'google-baru': 'baru@warung.id' },
    revokedTokens: [],
    reportTokens: [],
    latestVersion: {
      version_code: APP_VERSION.kode,
      version_name: APP_VERSION.nama,
      download_url: 'https://unduhan.sorvena.example/sorvena.apk',
      wajib: false,
    },
    pushAddresses: {},
    sendsPushMessages: true,
    customers: [],
    memberFacts: {},
    members: [
      { id: 'anggota', nama: 'Bu Ratna', nomor: 'A-7', hp: '081234567890', saldo: 500_000, pin: '2468' },
    ],
    balanceCharges: [],
    menuChanges: [],
    guestPayments: [],
    payingByPhone: new Map(),
    holds: [],
    hall: newHall(),
    carWash: newCarWash(),
    raffles: newRaffles(),
    firstAnswers: new Map(),
    sync: newSyncState({ outlets, users }),
  };
}
