import { picuSinkronSegera } from '@/lib/sync-request';
import { askServer, GalatBelumTersambung } from '@/services/central/ask-server';
import { recordOf } from '@/lib/parse-object';
import { pathOf } from '@/lib/shell/screens';
import { pushMessages, type PushChannel, type PushMessage } from '@/platform/push';
import { playChime } from '@/platform/sound';

export type PushStatus =
  | 'tidak_didukung'
  | 'belum'
  | 'menunggu'
  | 'ditolak'
  | 'gagal'
  /** The server announces orders to this tablet. */
  | 'aktif'
  /** The server knows the tablet, but can't announce anything yet. */
  | 'pusat_belum';

export interface PushHandlers {
  /** A message that came while the app is open. */
  onMessage: (message: PushMessage) => void;
  /** A notification that somebody tapped. */
  onOpened: (message: PushMessage) => void;
}

const LIMIT_MS = 15_000;
const OLD_CHANNEL_ID = 'pesanan_masuk';
const ORDER_CHANNEL: PushChannel = {
  id: 'pesanan_suara',
  name: 'Pesanan masuk',
  description: 'Pesanan baru dari QR dan meja Arena yang perlu dilayani',
  importance: 5,
  visibility: 1,
  sound: 'pesanan_suara',
  vibration: true,
  lights: true,
  lightColor: '#E84A0A',
};

let status: PushStatus = 'belum';
let token = '';
let userId = '';
let outletId = '';
/** What the server has last been told, so that it isn't told twice. */
let registeredKey = '';
let setup: Promise<void> | undefined;
let listening: Promise<void> | undefined;
let handlers: PushHandlers | undefined;
const statusListeners = new Set<(status: PushStatus) => void>();

/** Prepares the tablet for order notifications. One attempt serves all callers; a failed one is repeated. */
export async function initPushNotifications(ask = true): Promise<void> {
  if (!pushMessages.tersedia) return;
  const attempt = (setup ??= setUp(ask));
  await attempt;
  if (setup === attempt && ['belum', 'ditolak', 'gagal'].includes(status)) setup = undefined;
}

/** After a sync the network is there: what has failed before may succeed now. Asks nobody anything. */
export async function keepPushRegistered(): Promise<void> {
  if (status === 'gagal') setup = undefined;
  await initPushNotifications(false);
  await registerPushAddress();
}

export async function retryPushSetup(): Promise<PushStatus> {
  setup = undefined;
  await initPushNotifications();
  return getPushStatus();
}

/** Tells the server which address belongs to whom, when there is something new to tell. Never fails. */
export async function registerPushAddress(): Promise<void> {
  if (!token) return;
  const key = [token, userId, outletId].join('|');
  if (key === registeredKey) return;
  try {
    const answer = await askServer({
      path: '/api/v1/mobile/sync/notif/alamat',
      method: 'PUT',
      body: { token, user_id: userId },
      as: 'registered',
      limitMs: LIMIT_MS,
      lane: 'notif/alamat',
    });
    if (answer.kind === 'unreachable') {
      if (answer.error instanceof GalatBelumTersambung) return;
      throw answer.error;
    }
    if (answer.kind === 'refused') throw new Error(`server menjawab ${answer.status}`);
    registeredKey = key;
    setStatus(recordOf(answer.data).aktif === true ? 'aktif' : 'pusat_belum');
  } catch (error) {
    console.warn('[notifikasi] alamat belum terdaftar', error);
  }
}

export async function setPushIdentity(user: string, outlet: string): Promise<void> {
  if (user === userId && outlet === outletId) return;
  userId = user;
  outletId = outlet;
  await registerPushAddress();
}

export function setPushHandlers(next: PushHandlers): void {
  handlers = next;
}

export function getPushStatus(): PushStatus {
  return pushMessages.tersedia ? status : 'tidak_didukung';
}

export function onPushStatusChange(listener: (status: PushStatus) => void): () => void {
  statusListeners.add(listener);
  return () => statusListeners.delete(listener);
}

/** Lets people hear what they will hear. */
export const playOrderChime = playChime;

/** The screen that a tapped notification is about. */
export function routeForNotice(jenis: string | undefined): string {
  if (jenis === 'arena') return pathOf('arena');
  return jenis === 'lunas' ? pathOf('orderHistory') : pathOf('openBills');
}

async function setUp(ask: boolean): Promise<void> {
  try {
    await pushMessages.deleteChannel(OLD_CHANNEL_ID).catch(() => undefined);
    await pushMessages.createChannel(ORDER_CHANNEL);
    await listenOnce();
    let permission = await pushMessages.checkPermission();
    if (permission === 'prompt' && ask) permission = await pushMessages.requestPermission();
    setStatus(({ granted: 'menunggu', denied: 'ditolak', prompt: 'belum' } as const)[permission]);
    if (permission === 'granted') await pushMessages.register();
  } catch (error) {
    console.warn('[notifikasi] gagal disiapkan', error);
    setStatus('gagal');
  }
}

/** A second set of listeners would ring and open everything twice. */
async function listenOnce(): Promise<void> {
  listening ??= pushMessages.listen({
    onToken(received) {
      token = received;
      registeredKey = '';
      void registerPushAddress();
    },
    onTokenError: () => setStatus('gagal'),
    onMessage: (message) => {
      picuSinkronSegera();
      handlers?.onMessage(message);
    },
    onOpened: (message) => {
      picuSinkronSegera();
      handlers?.onOpened(message);
    },
  });
  try {
    await listening;
  } catch (error) {
    listening = undefined;
    throw error;
  }
}

function setStatus(next: PushStatus): void {
  status = next;
  for (const listener of statusListeners) listener(next);
}
