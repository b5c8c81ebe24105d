import type { Tables } from '@/db/rows';
import { createListeners } from '@/lib/listeners';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { recordOf } from '@/lib/parse-object';
import { picuSinkronSegera } from '@/lib/sync-request';
import {
  inAppBrowser,
  openOutsideWindow,
  type BrowserWindow,
  type OutsideWindow,
} from '@/platform/in-app-browser';
import { isOnline } from '@/platform/lifecycle';
import { askServer } from '@/services/central/ask-server';
import { sambunganPusat } from '@/services/central/server-connection';
import {
  DASHBOARD_START,
  dashboardLoginUrl,
  pathOfLoadedPage,
  validDashboardPath,
} from './dashboard-address';
import { handleDashboardDownload, parseDashboardDownload } from './dashboard-downloads';
import { awaitReportToken, canHoldReportToken, hapusTokenLaporan } from './token-laporan.service';

export type DashboardOutcome =
  | 'terbuka'
  | 'galat'
  | 'offline'
  | 'tidak_tersambung'
  | 'perlu_pin'
  /** The browser lets the app open no window. */
  | 'diblokir';
export type DashboardReadiness = 'siap' | 'offline' | 'tidak_tersambung' | 'galat';

type TicketResult =
  | { ok: true; tiket: string; base: string }
  | { ok: false; sebab: 'tidak_tersambung' | 'perlu_pin' | 'galat' };

const CLOSE_LABEL = 'Kembali ke kasir';
const OPENING = 'Membuka dashboard…';
const PROBE_MS = 5000;
const TICKET_MS = 15_000;
/** A page that was open longer ago than this isn't what its user is about any more. */
const REOPEN_WITHIN_MS = 720 * 60_000;

/** The dashboard in front of the app, with whom it was opened for and the page that he is on. */
let open: { window: BrowserWindow | null; userId: string } | null = null;
let keptPath = DASHBOARD_START;
/** What the lock has closed. */
let locked: { userId: string; path: string; time: number } | null = null;
const activity = createListeners('[dashboard] yang menyusul sebuah tanda aktif gagal');

/** Opens the business's dashboard, already signed in. Never fails. Must be begun by the tap that asks for it. */
export async function openDashboard(
  userId: string,
  path = DASHBOARD_START,
  isStillWanted: () => boolean = () => true,
): Promise<DashboardOutcome> {
  // The ticket may take longer than a browser remembers the tap. Without a token the PIN is asked for first.
  const isOutside = !inAppBrowser.tersedia && canHoldReportToken(userId);
  const outside = isOutside ? openOutsideWindow(OPENING) : null;
  if (isOutside && !outside) return 'diblokir';
  const outcome = await leadToDashboard(userId, path, isStillWanted, outside);
  if (outcome !== 'terbuka') outside?.close();
  return outcome;
}

async function leadToDashboard(
  userId: string,
  path: string,
  isStillWanted: () => boolean,
  outside: OutsideWindow | null,
): Promise<DashboardOutcome> {
  const readiness = await dashboardReadiness();
  if (readiness !== 'siap') return readiness;
  const ticket = await requestDashboardTicket(userId);
  if (!ticket.ok) return ticket.sebab === 'tidak_tersambung' ? 'offline' : ticket.sebab;
  if (!isStillWanted()) return 'galat';
  const url = dashboardLoginUrl(ticket.base, ticket.tiket, path);
  const isOpen = outside ? outside.leadTo(url) : await openDashboardBrowser(url, userId, path);
  return isOpen ? 'terbuka' : 'galat';
}

/** Whether the server can be reached now; a tablet that works offline by choice may ask too. */
export async function dashboardReadiness(): Promise<DashboardReadiness> {
  const server = await sambunganPusat(true).catch(() => undefined);
  // Whether the tablet is linked couldn't be read: then another try helps, and connecting it anew doesn't.
  if (server === undefined) return 'galat';
  if (!server) return 'tidak_tersambung';
  if (!isOnline()) return 'offline';
  const answer = await askServer({
    path: '/api/v1/mobile/versi-terbaru',
    as: { base: server.base },
    limitMs: PROBE_MS,
  });
  // Any answer at all says that somebody is there.
  return answer.status === undefined ? 'offline' : 'siap';
}

/** Whether it stands in a window of the browser, without a button that leads back. */
export function opensBesideApp(): boolean {
  return !inAppBrowser.tersedia;
}

export async function requestDashboardTicket(userId: string): Promise<TicketResult> {
  const server = await sambunganPusat(true).catch(() => null);
  if (!server) return { ok: false, sebab: 'tidak_tersambung' };
  const token = await awaitReportToken(userId);
  if (!token) return { ok: false, sebab: 'perlu_pin' };
  const answer = await askServer({
    path: '/api/v1/mobile/sync/dasbor/tiket',
    method: 'POST',
    body: { token_laporan: token },
    as: 'linked',
    limitMs: TICKET_MS,
  });
  if (answer.status === undefined) return { ok: false, sebab: 'tidak_tersambung' };
  if (answer.kind === 'refused' && answer.status === 403 && answer.reply.message === 'token_laporan') {
    hapusTokenLaporan(token);
    return { ok: false, sebab: 'perlu_pin' };
  }
  const tiket = answer.kind === 'done' ? recordOf(answer.data).tiket : null;
  const isTicket = typeof tiket === 'string' && /^[0-9a-f]{64}$/.test(tiket);
  return isTicket ? { ok: true, tiket, base: server.base } : { ok: false, sebab: 'galat' };
}

/** One at a time: an earlier one is closed. */
export async function openDashboardBrowser(url: string, userId: string, path: string): Promise<boolean> {
  if (!inAppBrowser.tersedia) return false;
  resetDashboardBrowser();
  const dashboard: { window: BrowserWindow | null; userId: string } = { window: null, userId };
  open = dashboard;
  keptPath = validDashboardPath(path) ? path : DASHBOARD_START;
  const { origin } = new URL(url);
  let loaded = new URL(url);
  // A browser that was closed or replaced may still speak: nobody listens to it any more.
  const isCurrent = () => open === dashboard;
  try {
    dashboard.window = await inAppBrowser.open(url, CLOSE_LABEL, {
      onLoaded(address) {
        if (!isCurrent() || !URL.canParse(address)) return;
        loaded = new URL(address);
        if (loaded.origin === origin) keptPath = pathOfLoadedPage(loaded) ?? keptPath;
      },
      onMessage(message) {
        if (!isCurrent() || loaded.origin !== origin) return;
        if (followActivity(message)) return;
        const download = parseDashboardDownload(message);
        if (download) void handleDashboardDownload(download, { run: runInPage });
      },
      onOtherScheme(address) {
        if (/^whatsapp:\/\/send\/?\?/i.test(address)) void inAppBrowser.openOutside(address);
      },
      onClosed() {
        if (isCurrent()) open = null;
        // What was changed there comes to the tablet at once.
        picuSinkronSegera();
      },
    });
  } catch (error) {
    console.warn('[dashboard] tidak bisa dibuka', error);
    if (isCurrent()) open = null;
    return false;
  }
  // The lock may have come while it was opening.
  if (!isCurrent()) void dashboard.window.close().catch(() => undefined);
  return isCurrent();

  async function runInPage(script: string): Promise<void> {
    if (isCurrent()) await dashboard.window?.run(script);
  }
}

/** Whoever signs in or out leaves no dashboard behind, neither open nor remembered. */
export function resetDashboardBrowser(): void {
  locked = null;
  closeDashboardBrowser();
}

/** The dashboard never stays in front of the lock screen; its user finds it again. */
export function rememberDashboardOnLock(userId: string, time = Date.now()): void {
  locked = open?.userId === userId ? { userId, path: keptPath, time } : null;
  closeDashboardBrowser();
}

export function hasDashboardToReopen(userId: string): boolean {
  return locked?.userId === userId;
}

/** Nothing when there was none, or when it isn't wanted any more. */
export async function reopenDashboardAfterUnlock(
  { id, role }: Pick<Tables['users'], 'id' | 'role'>,
  gotToken: Promise<boolean>,
  isStillWanted: () => boolean,
  opener: typeof openDashboard = openDashboard,
): Promise<DashboardOutcome | undefined> {
  const path = takeKeptPath(id);
  if (!path || !isOwnerOrManager(role)) return undefined;
  if (!(await gotToken.catch(() => false)) || !isStillWanted()) return undefined;
  return opener(id, path, isStillWanted);
}

/** Hears that somebody uses the dashboard's page. Returns the way to stop. */
export const onDashboardActivity = activity.add;

/** Whether the message told of activity. */
function followActivity(message: unknown): boolean {
  const { tipe, v, jalur } = recordOf(message);
  if (tipe !== 'sorvena-aktif' || v !== 1) return false;
  if (validDashboardPath(jalur)) keptPath = jalur;
  activity.tell();
  return true;
}

function takeKeptPath(userId: string, now = Date.now()): string | null {
  const kept = locked;
  locked = null;
  const isTheirs = kept?.userId === userId && now >= kept.time && now - kept.time <= REOPEN_WITHIN_MS;
  return isTheirs ? kept.path : null;
}

function closeDashboardBrowser(): void {
  const closing = open;
  open = null;
  void closing?.window?.close().catch(() => undefined);
}
